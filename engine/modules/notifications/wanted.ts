import { parseJson, writeJson } from '../../../api/exact-json'
import { EDIT, peopleOn } from '../../../api/items'
import type { Content } from '../../model/content/content'
import { contentFromApi } from '../../model/content/factory'
import { rawJson } from '../../model/content/json-kinds'
import { asObject, type JsonObject } from '../../model/content/json-values'
import { type ContentSummary, summarize } from '../../model/content/summary'
import type { ContentType } from '../../model/enums'
import type { Peer } from '../../model/peer'
import { asError, logWarning } from '../../runtime/log'
import { JsonMessage } from '../../schema'
import type { Modules } from '../container/modules'
import type { PendingNotification } from './pending-notification'

const categories = { UNKNOWN: 'generic', DESKTOP: 'desktop', TABLET: 'tablet', MOBILE: 'mobile' } as const

/** Whether a new message of this conversation is worth a notification. */
export function isNotificationWanted({ settings, groups, configuration }: Modules, peer: Peer, mentionsMe: boolean): boolean {
  if (!settings.getBool(`category.${categories[configuration.deviceCategory]}.notification.enabled`, true)) return false
  switch (peer.peerType) {
    case 'PRIVATE':
      return settings.isNotificationsEnabled(peer)
    case 'GROUP': {
      if (groups.get(peer.peerId)?.isHidden || !settings.isGroupsNotificationsEnabled()) return false
      // Who is called by name hears it, also in a muted group.
      return mentionsMe || (settings.isNotificationsEnabled(peer) && !settings.isOnlyMentionNotifications())
    }
    default:
      throw new Error('Unknown peer type')
  }
}

/** What was only moved, renamed or joined calls nobody whom it doesn't concern. It counts as unread all the same. */
export const callsPeople = ({ isForMe, summary: { contentType } }: PendingNotification): boolean =>
  isForMe || !contentType.startsWith('SERVICE_') || contentType.startsWith('SERVICE_CALL')

/** Whether the own user is written to, named, asked or given something: that is heard, whatever else rings. */
export function isForMe({ auth }: Modules, peer: Peer, content: Content): boolean {
  if (peer.peerType !== 'GROUP') return true
  try {
    return concerns(auth.myUid, content)
  } catch (failure) {
    // Others wrote it. The message itself must arrive all the same.
    logWarning('Notifications', `Whom an item concerns can't be read: ${asError(failure).message}`)
    return false
  }
}

/** Kinds that name the thing itself, not what somebody did. */
const THINGS: readonly ContentType[] = ['TASK', 'TRANSACTION']

/** What lists and notifications say of a message. What is given to the own user, or changed for him, is named as if it were new. */
export function summaryFor(modules: Modules, peer: Peer, content: Content): ContentSummary {
  const summary = summarize(content)
  if (content.kind !== 'serviceAct' || content.who === modules.auth.myUid || !isForMe(modules, peer, content)) return summary
  const thing = summarize(contentFromApi(JsonMessage({ rawJson: content.after ?? '' })))
  return THINGS.includes(thing.contentType) ? thing : summary
}

function concerns(me: number, content: Content): boolean {
  switch (content.kind) {
    case 'text':
      return content.mentions.includes(me)
    case 'serviceUserInvited':
      return content.addedUid === me
    // Whoever hears of it was brought in with it.
    case 'serviceGroupCreated':
      return true
    case 'serviceAct': {
      const [before, after] = [content.before, content.after].map(dataOf)
      return after !== undefined && peopleIn(after).includes(me) && (!peopleIn(before).includes(me) || isMoreThanMoved(before, after))
    }
    case 'task':
    case 'transaction':
    case 'json':
      return peopleIn(dataOf(rawJson(content))).includes(me)
    default:
      return false
  }
}

/** What an item says, if it names anybody. */
const dataOf = (item: string | undefined): JsonObject | undefined =>
  item && /member_user_ids|supervisor_ids/.test(item) ? asObject(asObject(parseJson(item))?.data) : undefined
const peopleIn = (data: JsonObject | undefined) => (data ? peopleOn(data) : [])

/** Its place among others, the name of the version, and the line for lists, which follows from the rest. */
const PLACE = new Set(['_list_id', '_sort_key', 'sort_key', 'text', EDIT])

const isMoreThanMoved = (before: JsonObject = {}, after: JsonObject): boolean =>
  Object.keys({ ...before, ...after }).some(
    (name) => !PLACE.has(name) && writeJson(before[name] ?? null) !== writeJson(after[name] ?? null),
  )
