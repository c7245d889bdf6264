/*
 * Turns decoded updates into changes of the stored data. `readUpdate` decodes a box, and the
 * result goes to `applyUpdate` when its place in the sequence counts or to `applyWeakUpdate` when
 * it doesn't. A loaded difference goes through `applyCombinedUpdates`, which condenses it first
 * and then hands the single updates to `applyUpdate`. Users and groups should be stored before the
 * updates that name them; the last two functions see to that.
 */
import { peerFromApi } from '../../model/peer'
import { unzipAnswer } from '../../runtime/gzip'
import { logDebug, logError } from '../../runtime/log'
import { GetReferencedEntitites, type Group, type GroupOutPeer, type User, type UserOutPeer } from '../../schema'
import { parseUpdateByHeader } from '../../schema/codec'
import { parseBrandConfig } from '../auth/brand-config'
import type { Modules } from '../container/modules'
import { type Update, updateLine } from '../container/update'
import { combineUpdates } from './combine'

const TAG = 'SequenceHandlerActor'
const GROUPS_A_REQUEST = 100

/** Null when the update is damaged or of a later version. */
export function readUpdate(box: { readonly updateHeader: number; readonly update: Uint8Array; readonly date: number }): Update | null {
  try {
    // The table of updates made the type `Update` too.
    return { ...(parseUpdateByHeader(box.updateHeader, box.update).value as Update), updateDate: box.date }
  } catch (failure) {
    logError(TAG, failure)
    // `SequenceActor` moves on past a null, so an unreadable update counts as done instead of
    // blocking everything after it.
    return null
  }
}

/** Ends when the module that takes the update has applied it. */
export async function applyUpdate(modules: Modules, update: Update): Promise<void> {
  logDebug(TAG, `Processing update: ${updateLine(update)}`)
  const { contacts, groups, listeners, messages, settings, stickers, typing, users } = modules
  listeners.notifyUpdate(update)
  if (update.$ === 'Message') typing.onMessageReceived(peerFromApi(update.peer), update.senderUid)
  // When parsing yields nothing, the present config stays in force.
  if (update.$ === 'BrandConfigsChanged') modules.brandConfig = parseBrandConfig(update.jsConfig) ?? modules.brandConfig
  // The modules are asked in this order, and the first to return something truthy has taken the
  // update; those after it aren't asked. An update that none of them takes ends normally. A
  // rejection goes on to the caller, which decides whether to load the update again.
  for (const module of [messages, users, groups, contacts, stickers, settings]) {
    const applied = module.applyUpdate(update)
    if (!applied) continue
    await applied
    break
  }
  logDebug(TAG, `Ended processing update: ${updateLine(update)}`)
}

/** Typing, presence, calls: nothing depends on their order, and late ones are worthless. */
export function applyWeakUpdate(modules: Modules, update: Update, date: number): void {
  logDebug(TAG, `Processing weak update: ${updateLine(update)}`)
  modules.listeners.notifyUpdate(update)
  const { typing, presence, eventBus, calls } = modules
  try {
    for (const module of [typing, presence, eventBus, calls]) if (module.applyWeakUpdate(update, date)) return
  } catch (failure) {
    // Only logged, so the caller goes on as if the update had been applied.
    logError(TAG, failure)
  }
}

/** Applies what was missed. `onFailure` decides whether one failed step ends it, by throwing, or is passed over. */
export async function applyCombinedUpdates(
  modules: Modules,
  missed: readonly Update[],
  onFailure: (failure: unknown) => void,
): Promise<void> {
  const { messages } = modules
  if (missed.length > 0) logDebug(TAG, `Difference updates:${missed.map((update) => `\n| ${updateLine(update)}`).join('')}`)
  messages.differenceStarts()
  try {
    for (const step of combineUpdates(missed, modules.auth.myUid)) {
      try {
        if ('update' in step) await applyUpdate(modules, step.update)
        else await messages.applyNewMessages(step.peer, step.messages)
      } catch (failure) {
        // If this throws, the remaining steps are dropped, yet `differenceEnds` still runs; if it
        // returns, the loop goes on with the next step.
        onFailure(failure)
      }
    }
  } finally {
    messages.differenceEnds()
  }
}

export async function storeUsersAndGroups(modules: Modules, users: readonly User[], groups: readonly Group[]): Promise<void> {
  if (users.length > 0) modules.users.storeUsers(users)
  if (groups.length > 0) modules.groups.storeGroups(groups)
}

export async function loadMissingPeers(
  modules: Modules,
  userPeers: readonly UserOutPeer[],
  groupPeers: readonly GroupOutPeer[],
): Promise<void> {
  const load = async (users: readonly UserOutPeer[], groups: readonly GroupOutPeer[]) => {
    const answer = await modules.api.request(GetReferencedEntitites({ users, groups, zip: true }))
    const { users: found, groups: foundGroups } = unzipAnswer(GetReferencedEntitites.answer, answer)
    await storeUsersAndGroups(modules, found, foundGroups)
  }
  const users = userPeers.filter(({ uid }) => !modules.users.get(uid))
  const groups = modules.groups.findMissingGroups(groupPeers)
  if (users.length + groups.length === 0) return
  // Up to the limit, users and groups share one request; above it the users go first, in a request
  // of their own.
  if (groups.length <= GROUPS_A_REQUEST) return load(users, groups)
  if (users.length > 0) await load(users, [])
  // With 3 users and 250 groups missing that makes four requests: the users, then groups 0 to 99,
  // 100 to 199 and 200 to 249. Each answer is stored before the next request, so a failure keeps
  // what came earlier.
  for (let at = 0; at < groups.length; at += GROUPS_A_REQUEST) await load([], groups.slice(at, at + GROUPS_A_REQUEST))
}
