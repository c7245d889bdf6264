import { Api, type JsExtMap, type JsGroup } from '../../api'
import { type GroupRule, ruleOf } from '../../api/group-rules'
import { mustBeOnline } from '../account/online'

/** Groups whose main view is a message list; the others show the view of their feature. */
export const isChatType = (type: string | undefined): boolean =>
  type === undefined || type === 'group' || type === 'channel' || type === 'other'

/** Other groups lie below it, each with members of its own. */
export const holdsGroups = (type: string): boolean => type === 'network' || type === 'organ'

type WithSettings = { ext?: JsExtMap | null } | null | undefined

/**
 * One setting of a group. What the group doesn't hold is the fallback, whose type also says how to read the stored value: 64-bit numbers
 * arrive as decimal text. What somebody may do says `allows`.
 */
export function setting(group: WithSettings, key: string): string | undefined
export function setting<Value extends string | number>(group: WithSettings, key: string, fallback: Value): Value
export function setting(group: WithSettings, key: string, fallback?: string | number) {
  const value = group?.ext?.[key]
  if (value === undefined || value === null || typeof value === 'object') return fallback
  if (typeof fallback === 'number') return Number.isNaN(Number(value)) ? fallback : Number(value)
  return String(value)
}

export const allows = (group: WithSettings, rule: GroupRule): boolean => ruleOf(rule, setting(group, rule))

/** Writes a setting, or removes it for `null`. Resolves once the group has changed. Settings don't wait for a connection. */
export async function changeSetting(gid: number, key: string, value: string | boolean | bigint | number | null): Promise<void> {
  mustBeOnline()
  if (value === null) return Api.removeGroupExt(gid, key)
  if (typeof value === 'boolean') return Api.addGroupExt(gid, Api.createExtBool(key, String(value) as 'true' | 'false'))
  if (typeof value === 'string') return Api.addGroupExt(gid, Api.createExtString(key, value))
  return Api.addGroupExt(gid, Api.createExtLong(key, String(value)))
}

/** The own user's standing in a group. Large groups don't list their members, so the group's own flags decide where they can. */
export const isMember = (group: JsGroup | null | undefined): boolean => !!group?.isMember
export const isGroupAdmin = (group: JsGroup | null | undefined): boolean => !!group?.canEditAdmins
/** For whom an own answer in a group of answers is, besides the administrators. One of their own would go to everybody otherwise. */
export const answerReceiver = (gid: number): number | null => (isGroupAdmin(Api.getGroup(gid)) ? Api.getUid() : null)
export const isGuest = (group: JsGroup | null | undefined): boolean =>
  !!group && group.members.some(({ isGuest, peerInfo }) => isGuest && peerInfo.peer.id === Api.getUid())
