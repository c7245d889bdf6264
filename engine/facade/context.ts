import { deletedUser } from '../model/user'
import type { Modules } from '../modules/container/modules'
import type { PlainContext } from '../plain/context'
import { asError, logWarning } from '../runtime/log'
import { UserOutPeer } from '../schema'
import type { Texts } from './text'

const GATHER_MS = 100
const ASK_AGAIN_MS = 60_000

/** What the converters to the interface's objects know of this engine. Only for use once somebody is logged in. */
export function createContext(modules: Modules, texts: Texts): PlainContext & { readonly texts: Texts } {
  const load = userLoader(modules)
  return {
    get ownUid() {
      return modules.auth.myUid
    },
    user(uid) {
      const user = modules.users.get(uid)
      if (!user) {
        if (uid > 0) load(uid)
        return undefined
      }
      if (user.isDeleted) {
        return { user: deletedUser(user, texts.getText('users.deleted') ?? ''), isContact: false, presence: { state: 0, lastSeen: 0 } }
      }
      // Most uses ask for the name alone, which needs no view model.
      return {
        user,
        get isContact() {
          return modules.users.model(uid).isContact.get()
        },
        get presence() {
          return modules.users.model(uid).presence.get()
        },
      }
    },
    group(gid) {
      const group = modules.groups.get(gid)
      if (!group) return undefined
      return {
        group,
        get onlineCount() {
          return modules.groups.model(gid).onlineCount.get()
        },
      }
    },
    fileUrl: ({ fileLocation: { fileId, accessHash } }) => modules.files.urls.get(fileId, accessHash),
    isNotificationsEnabled: (peer) => modules.settings.isNotificationsEnabled(peer),
    compareNames: modules.compareNames,
    texts,
  }
}

/** Somebody is shown whom this client hasn't met, such as the author of a forwarded message. */
function userLoader(modules: Modules): (uid: number) => void {
  const asked = new Set<number>()
  let waiting: number[] = []
  const flush = async () => {
    const uids = waiting
    waiting = []
    try {
      await modules.updates.loadMissingPeers(
        uids.map((uid) => UserOutPeer({ uid, accessHash: 0n })),
        [],
      )
    } catch (failure) {
      logWarning('Users', `Unknown people did not load: ${asError(failure).message}`)
      modules.system.after(ASK_AGAIN_MS, () => {
        for (const uid of uids) asked.delete(uid)
      })
    }
  }
  return (uid) => {
    if (asked.has(uid)) return
    asked.add(uid)
    if (waiting.push(uid) === 1) modules.system.after(GATHER_MS, () => void flush())
  }
}
