/*
 * Changes or removes the own picture and those of groups. All four public methods lead to
 * `change`, which uploads the file if there is one, sends the request and then applies the result
 * as a local update. `running` holds the id of the newest change for each target, and a change
 * that finds another id there leaves the shared state alone. Failures of the upload or the request
 * are logged and don't reach the caller.
 */
import { asError, logWarning } from '../../runtime/log'
import { nextRandomId } from '../../runtime/random'
import * as api from '../../schema'
import * as updates from '../../schema/updates'
import { CoreModule } from '../container/core-module'
import { DEFAULT_OPTIMIZATIONS as optimizations } from '../container/optimizations'
import type { UploadResult } from '../files/upload-manager'
import { entry } from '../values/entry'
import { ValueModel } from '../values/value-model'

/**
 * Shares the number space of the group ids in both maps, so no group may have the id 0.
 */
const ME = 0

/** The own picture, and those of groups. A newer change of the same picture calls off the one under way. */
export class ProfileModule extends CoreModule {
  /** By group, or `ME`. */
  private readonly running = new Map<number, bigint>()
  private readonly changing = new Map<number, ValueModel<boolean>>()

  /** Whether a change of the own picture, or of a group's, is under way. */
  isChanging(gid: number | null): ValueModel<boolean> {
    // Made at the first question and kept, so whoever watches it sees later changes of the same
    // target.
    return entry(this.changing, gid ?? ME, () => new ValueModel(false))
  }

  /** `descriptor`: the picked file's address in `files.local`. */
  changeMyAvatar = (descriptor: string) => this.change(ME, descriptor)
  removeMyAvatar = () => this.change(ME, null)
  changeGroupAvatar = (gid: number, descriptor: string) => this.change(gid, descriptor)
  removeGroupAvatar = (gid: number) => this.change(gid, null)

  /** Ends when the picture has changed here, or stays as it was. */
  private async change(target: number, descriptor: string | null): Promise<void> {
    // The earlier change may be a removal, in which case no upload was requested under its id.
    const before = this.running.get(target)
    if (before !== undefined) this.modules.files.cancelUpload(before)
    const rid = nextRandomId(this.modules.surroundings.random)
    // Must be set before the first wait: from here on the earlier change no longer finds its own
    // id and can't clear the flag set below.
    this.running.set(target, rid)
    this.isChanging(target).change(true)
    try {
      const file = descriptor === null ? null : await this.upload(rid, descriptor)
      // A newer change may have begun during the upload. Without this check the older file would
      // still be sent.
      if (this.running.get(target) !== rid) return
      await (target === ME ? this.setMine(file) : this.setGroup(target, rid, file))
    } catch (failure) {
      logWarning('Profile', `The picture was not changed: ${asError(failure).message}`)
    } finally {
      // Only the newest change cleans up. If A is replaced by B, A leaves the entry and the flag
      // as they are, and `isChanging` stays true until B ends.
      if (this.running.get(target) === rid) {
        this.running.delete(target)
        this.isChanging(target).change(false)
      }
    }
  }

  /** Ends never when it is called off. */
  private upload(rid: bigint, descriptor: string): Promise<api.FileLocation> {
    return new Promise((resolve, reject) => {
      // Any result other than a completed upload rejects, which `change` logs, leaving the picture
      // as it was.
      const send = (result: UploadResult) =>
        result.type === 'UploadCompleted' ? resolve(result.file.fileLocation) : reject(new Error('The picture did not upload'))
      this.modules.files.requestAvatarUpload(rid, descriptor, { send })
    })
  }

  private async setMine(fileLocation: api.FileLocation | null): Promise<void> {
    const uid = this.modules.auth.myUid
    if (fileLocation) {
      const { seq, state, avatar } = await this.request(api.EditAvatar({ fileLocation }))
      await this.modules.updates.applyLocalUpdate(seq, state, updates.UserAvatarChanged({ uid, avatar }))
    } else {
      const { seq, state } = await this.request(api.RemoveAvatar({}))
      // An update without `avatar` stands for the removed picture.
      await this.modules.updates.applyLocalUpdate(seq, state, updates.UserAvatarChanged({ uid }))
    }
  }

  private async setGroup(groupId: number, rid: bigint, fileLocation: api.FileLocation | null): Promise<void> {
    const groupPeer = this.groupOutPeer(groupId)
    if (fileLocation) {
      const { seq, state, avatar } = await this.request(api.EditGroupAvatar({ groupPeer, rid, fileLocation, optimizations }))
      // The answer to an edit can lack a `seq`. There is then no place in the sequence to apply a
      // local update at, and none is made.
      if (seq !== undefined) await this.modules.updates.applyLocalUpdate(seq, state, updates.GroupAvatarChanged({ groupId, avatar }))
    } else {
      const { seq, state } = await this.request(api.RemoveGroupAvatar({ groupPeer, rid, optimizations }))
      await this.modules.updates.applyLocalUpdate(seq, state, updates.GroupAvatarChanged({ groupId }))
    }
  }
}
