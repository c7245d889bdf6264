/*
 * Takes the service's updates as raw JSON and hands each to the part of the interface that it
 * concerns. A pattern over the text decides first whether an update is parsed at all; what does
 * not match goes on as text to the live updates. Brand configs, preferences and group settings end
 * at their own handlers. The rest is tried as a change of messages, and what is none is taken as a
 * date up to which messages were read or received. No state is kept here.
 */
import { Api } from '../../api'
import { parseJson } from '../../api/exact-json'
import { UpdateHeaderKey, withHeader } from '../../api/headers'
import { loadPreferences } from '../account/preferences'
import { hearLiveUpdate, serviceNow } from '../account/service-time'
import { hearEdit } from '../features/items'
import { hearSettings } from '../features/settings'
import { setBrandConfigs } from '../frame/brand-configs'
import type { EngineContent, Long } from '../messages/content'
import type { EngineExt, EngineReaction } from '../messages/message'
import { type EnginePeer, toUiPeer } from '../peers/peer'
import { type MessageUpdate, onMessageUpdate, setReadDates } from './events'

/** The updates on which the interface acts itself. */
const OURS = withHeader([
  UpdateHeaderKey.MESSAGE_SEEN_BY_ME,
  UpdateHeaderKey.MESSAGE_READ,
  UpdateHeaderKey.MESSAGE_SEEN,
  UpdateHeaderKey.MESSAGE_READ_BY_ME,
  UpdateHeaderKey.MESSAGE_RECEIVED,
  UpdateHeaderKey.MESSAGE_ARCHIVE,
  UpdateHeaderKey.PARAMETER_CHANGED,
  UpdateHeaderKey.MESSAGE_CONTENT_CHANGED,
  UpdateHeaderKey.MESSAGE_EXT_CHANGED,
  UpdateHeaderKey.REACTIONS_UPDATE,
  UpdateHeaderKey.MESSAGE_UNARCHIVE,
  UpdateHeaderKey.BRAND_CONFIG,
  UpdateHeaderKey.GROUP_EXT_CHANGED,
])

interface Update {
  headerKey: number
  updateDate: Long
  groupId: number
  peer: EnginePeer
  rid: Long
  rids: readonly Long[]
  startDate: Long
  unreadCounter: number | null
  message: EngineContent
  /** Missing for what this very device wrote. */
  modifierUserId?: number | null
  reactions: readonly EngineReaction[]
  ext: EngineExt | null
  jsConfig: unknown
}

/** Takes one update of the service, before the engine itself applies it. */
export function onUpdate(json: string): void {
  // Most are typing and presence.
  if (!OURS.test(json)) {
    hearLiveUpdate(json)
    return
  }
  const update = parseJson(json) as unknown as Update
  if (update.headerKey === UpdateHeaderKey.BRAND_CONFIG) {
    // The configs are JSON inside the JSON, so they are parsed a second time. Anything but a
    // string, also a missing one, passes on as an empty object.
    setBrandConfigs((typeof update.jsConfig === 'string' ? parseJson(update.jsConfig) : {}) as Record<string, unknown>)
    return
  }
  if (update.headerKey === UpdateHeaderKey.PARAMETER_CHANGED) {
    // The engine takes it over within this very step.
    queueMicrotask(loadPreferences)
    return
  }
  if (update.headerKey === UpdateHeaderKey.GROUP_EXT_CHANGED) {
    hearSettings(update.groupId)
    return
  }
  // Null means that no case below knows the header. A header added to OURS without a case there or
  // a branch above therefore ends in readDates, as a receive date.
  const change = toMessageUpdate(update)
  if (change) onMessageUpdate(change)
  else setReadDates(toUiPeer(update.peer), readDates(update))
}

function toMessageUpdate(update: Update): MessageUpdate | null {
  const peer = toUiPeer(update.peer)
  const rid = String(update.rid)
  // Updates about a single message may have no list; it is then empty.
  const rids = (update.rids ?? []).map(String)
  switch (update.headerKey) {
    case UpdateHeaderKey.MESSAGE_CONTENT_CHANGED: {
      // The edit is heard with null for an own one, while the change handed on names the own user
      // instead.
      const by = update.modifierUserId ?? null
      hearEdit(peer, rid, update.message, { by, date: Number(update.updateDate) })
      return {
        content: 'edit',
        peer,
        rid,
        message: update.message,
        date: Number(update.updateDate) || serviceNow(),
        by: by ?? Api.getUid(),
      }
    }
    case UpdateHeaderKey.MESSAGE_SEEN:
      return { content: 'update', peer, rids, fields: { isSeen: true } }
    case UpdateHeaderKey.MESSAGE_SEEN_BY_ME:
      return { content: 'update', peer, rids, fields: { isSeenByMe: true } }
    case UpdateHeaderKey.REACTIONS_UPDATE:
      return { content: 'update', peer, rids: [rid], fields: { reactions: update.reactions ?? [] } }
    case UpdateHeaderKey.MESSAGE_EXT_CHANGED:
      return { content: 'update', peer, rids: [rid], fields: { ext: update.ext } }
    case UpdateHeaderKey.MESSAGE_ARCHIVE:
      return { content: 'archive', peer, rids, isArchived: true }
    case UpdateHeaderKey.MESSAGE_UNARCHIVE:
      return { content: 'archive', peer, rids, isArchived: false }
    default:
      return null
  }
}

/**
 * Dates are divided by 1000 here: a startDate of 5000 reads as 5. A missing counter counts as
 * nothing unread.
 */
function readDates({ headerKey, startDate, unreadCounter }: Update) {
  const until = Number(startDate) / 1000
  if (headerKey === UpdateHeaderKey.MESSAGE_READ_BY_ME) return { readByMeDate: until, unreadCount: unreadCounter ?? 0 }
  // What was read has also been received.
  return headerKey === UpdateHeaderKey.MESSAGE_READ ? { readDate: until, receiveDate: until } : { receiveDate: until }
}
