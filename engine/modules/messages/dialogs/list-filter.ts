/*
 * Builds the predicates by which display lists choose conversations, messages and search results.
 * Each builder takes a description of the filter and returns a function that is asked about one
 * item at a time. For conversations the whole list is passed along too, because HOME has to look
 * up a parent, and SHARE asks the group's own record about rights. Apart from ALL, which decides
 * alone, the conditions add up: the first that fails hides the dialog.
 */
import type { Dialog } from '../../../model/dialog'
import type { GroupType } from '../../../model/enums'
import type { Message } from '../../../model/message'
import { isGroup, uniqueId } from '../../../model/peer'
import type { PeerSearchItem } from '../../../model/search-items'
import type { DisplayListFilter } from '../../../runtime/storage/display-list'
import type { Modules } from '../../container/modules'
import { parentOf } from './grouping'

export interface DialogListFilter {
  /** ALL shows every kind that has a place; HOME hides groups whose parent is in the list; SHARE shows where the own user may write. */
  readonly mode: 'ALL' | 'NONE' | 'HOME' | 'PRIVATE' | 'UNREAD' | 'SHARE'
  /**
   * Naming ORGAN or SIGNAL here is what lets them through; a MAILBOX still needs `includeSpecial`
   * as well.
   */
  readonly groupType?: GroupType | undefined
  /**
   * Matches direct children only, not those further down.
   */
  readonly parentId?: number | undefined
  /** Unique ids of peers. */
  readonly excluded?: ReadonlySet<bigint> | undefined
  /** Mailboxes, showcases and notes too. */
  readonly includeSpecial?: boolean
}

const SPECIAL = new Set<GroupType>(['MAILBOX', 'SHOWCASE', 'NOTE'])
/** Shown only where they are asked for by name. */
const ASKED_FOR = new Set<GroupType>(['ORGAN', 'SIGNAL'])

export function dialogFilter(modules: Modules, filter: DialogListFilter): DisplayListFilter<Dialog> {
  const { mode, groupType, parentId, excluded, includeSpecial = false } = filter
  return (dialog, all) => {
    const type = dialog.groupType
    // Returns before the other conditions, so `groupType`, `parentId` and `excluded` have no
    // effect with ALL.
    if (mode === 'ALL') return !isGroup(dialog.peer) || (type !== 'OTHER' && type !== 'SIGNAL')
    if (mode === 'PRIVATE' && isGroup(dialog.peer)) return false
    if (mode === 'UNREAD' && dialog.unreadCount === 0) return false
    // A network stays even when its parent is listed, since grouping doesn't let the parent show
    // its message or count its unread.
    if (mode === 'HOME' && type !== 'NETWORK' && parentOf(dialog, all)) return false
    if (mode === 'SHARE' && isGroup(dialog.peer) && !maySendTo(modules, dialog)) return false
    if (groupType !== undefined && groupType !== type) return false
    if (parentId !== undefined && parentId !== dialog.parentId) return false
    if (excluded?.has(uniqueId(dialog.peer))) return false
    if (isGroup(dialog.peer) && type === 'OTHER') return false
    if (ASKED_FOR.has(type) && groupType !== type) return false
    return includeSpecial || !SPECIAL.has(type)
  }
}

export interface MessageListFilter {
  /** DOCUMENT shows files, MEDIA what is looked at. */
  readonly mode: 'NONE' | 'DOCUMENT' | 'MEDIA'
  readonly parentId?: bigint | undefined
}

const MEDIA: readonly string[] = ['photo', 'video']
/**
 * Kinds that don't count as files even if their content has a `mimeType`.
 */
const NO_DOCUMENT: readonly string[] = [...MEDIA, 'voice']

export const messageFilter =
  ({ mode, parentId }: MessageListFilter): DisplayListFilter<Message> =>
  ({ content, ...message }) => {
    if (parentId !== undefined && parentId !== message.parentId) return false
    if (mode === 'DOCUMENT') return 'mimeType' in content && !NO_DOCUMENT.includes(content.kind)
    return mode !== 'MEDIA' || MEDIA.includes(content.kind)
  }

/** PRIVATE shows people only. */
export const searchFilter =
  (mode: 'NONE' | 'PRIVATE'): DisplayListFilter<PeerSearchItem> =>
  ({ peer }) =>
    mode !== 'PRIVATE' || !isGroup(peer)

function maySendTo({ groups, auth }: Modules, { peer, groupType }: Dialog): boolean {
  const group = groups.get(peer.peerId)
  // A group that isn't known gives no right to write, and a guest is refused whatever the other
  // rights say.
  if (!group || group.members.some(({ uid, isGuest }) => isGuest && uid === auth.myUid)) return false
  if (groupType === 'CHANNEL') return group.canEditAdmins
  // Kinds not named here, such as PROJECT, are refused even where `canSendMessage` is set.
  return groupType === 'WORKGROUP' || (groupType === 'GROUP' && (group.canEditAdmins || group.canSendMessage))
}
