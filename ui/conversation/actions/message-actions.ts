import { Api, type JsGroup, type JsStickerPack } from '../../../api'
import { writeJson } from '../../../api/exact-json'
import { mayChangeAnswers } from '../../../api/group-rules'
import type { Chat } from '../../../app/chat/chat'
import { copyText } from '../../../app/clipboard'
import { featureOf } from '../../../app/features/registry'
import { isDesktop } from '../../../app/host'
import { isOnItsWay, type UiMessage } from '../../../app/messages/message'
import { isPart } from '../../../app/messages/talk'
import { openModal, type SelectedMessage } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { request } from '../../../app/own-requests'
import { setting } from '../../../app/peers/group'
import { isGroupPeer, type UiPeer } from '../../../app/peers/peer'
import { formatText } from '../../../app/texts'
import type { MenuCommand } from '../../kit/components/CommandMenu'
import { inTurns } from '../../kit/page/copying'
import { callable } from '../content/cards/people-and-places'
import { summarize } from '../content/summary'
import { writerOf } from '../list/spoken'
import { download } from '../media/downloads'
import { captionOf, isBare } from '../row/look'

export interface MessagePlace {
  message: UiMessage
  /** The conversation or discussion that shows it. */
  chat: Pick<Chat, 'target' | 'messages' | 'clearSelected' | 'openReply' | 'startEdit'>
  group: JsGroup | null
  /** The own user may write there. */
  canWrite: boolean
  /** Text of the link that was clicked. */
  link?: string | undefined
  /** Those of the own user. */
  stickerPacks?: readonly JsStickerPack[]
}

const PIN_IN = ['group', 'workgroup', 'channel']

/** In a form a file that was sent with an answer stands as the answer does. */
const isSettled = ({ ext, state }: UiMessage, group: JsGroup | null): boolean =>
  group?.type === 'form' && isPart(ext) && state !== 'error' && !group.canEditAdmins && !mayChangeAnswers(setting(group, 'meta-settings'))

/** A text, a long post, or something with a caption. What was forwarded stays as its author wrote it. */
export const canEdit = ({ sender, quote, content, state }: UiMessage): boolean =>
  sender.peer.id === Api.getUid() &&
  state !== 'error' &&
  !quote?.isForward &&
  (content.content === 'text' || content.content === 'longpost' || 'caption' in content)

/** In a group a message is deleted for everybody: by its writer or who runs the group. The tasks of a workgroup belong to all its members. */
export function canDelete(message: UiMessage, peer: UiPeer): boolean {
  const { sender, content } = message
  if (!isGroupPeer(peer)) return true
  const group = Api.getGroup(peer.id)
  // Who has changed what in an item stands there as long as the item does.
  if (content.content === 'servicegroupact') return Boolean(group?.canEditAdmins)
  if (sender.peer.id === Api.getUid()) return !isSettled(message, group)
  const isShared = group?.type === 'workgroup' && content.content === 'json' && content.dataType === 'task'
  return isShared || Boolean(group?.canEditAdmins)
}

/** What its "Copy" takes: the words, or the numbers and addresses of a contact. */
const wordsOf = ({ content }: UiMessage): string =>
  content.content === 'text'
    ? content.text
    : content.content === 'contact'
      ? [...content.phones.map(callable), ...content.emails].join('\n')
      : captionOf(content)

/** In the order of the conversation. What has no words is named. */
const textOfAll = (selected: readonly SelectedMessage[], group: JsGroup | null): string =>
  inTurns(
    selected
      .map(({ message }) => message)
      .sort((one, other) => one.sortDate - other.sortDate)
      .map((message) => ({ writer: writerOf(message, group), words: wordsOf(message) || summarize(message.content, formatText) })),
  )

const failed = (error: unknown) => {
  console.error('A message action was refused', error)
  tell('message.notSent')
}

/** Everything that can be done with a message, in the order of its menu. */
export function messageActions({
  message,
  chat,
  group,
  canWrite,
  link,
  stickerPacks,
}: MessagePlace): (MenuCommand | false | null | undefined)[] {
  const target = chat.target()
  if (!target) return []
  const { peer, parentId } = target
  const { content, reactions } = message
  const isGroup = isGroupPeer(peer)
  const remove: MenuCommand | false = canDelete(message, peer) && {
    textId: 'message.delete',
    icon: 'Delete',
    isDanger: true,
    startsGroup: true,
    testId: 'message-delete',
    run: () => {
      chat.clearSelected()
      openModal('deleteMessage', { peer, message })
    },
  }
  if (content.content === 'service' || content.content === 'servicegroupact') return [remove]

  const itemEditor = content.content === 'json' ? featureOf(group?.type)?.editors?.[content.dataType]?.dialog : undefined
  // One that was refused is on this device alone: it can be copied, sent on or deleted.
  const isSent = message.state !== 'error'
  const isFixed = isSettled(message, group)
  const { selected } = chat.messages.getState()
  // Then the menu of any message is about all of them.
  const hasSeveral = selected.length > 1
  const words = wordsOf(message)
  const pinned = String(group?.ext?.['meta-pinned-message'] ?? '')
  const isPinned = pinned.includes(message.rid)
  const canPin = isSent && !parentId && isGroup && Boolean(group?.canEditAdmins) && PIN_IN.includes(group?.type ?? '')
  return [
    canWrite &&
      isSent && {
        textId: 'message.reply',
        icon: 'Reply',
        testId: 'message-reply',
        run: () => {
          chat.clearSelected()
          chat.openReply(message)
        },
      },
    canWrite &&
      !isFixed &&
      canEdit(message) && {
        textId: 'message.edit',
        icon: 'Edit',
        testId: 'message-edit',
        run: () => {
          chat.clearSelected()
          if (content.content === 'longpost') openModal('longPost', { target, edited: { rid: message.rid, post: content } })
          else chat.startEdit(message)
        },
      },
    canWrite &&
      itemEditor &&
      // Payments and working hours are changed by those who may delete them. Elsewhere editors open for others, too, to be read.
      (group?.type !== 'workgroup' || canDelete(message, peer)) && {
        textId: 'message.edit',
        icon: 'Edit',
        testId: 'message-edit',
        run: () => openModal(itemEditor, { peer, rid: message.rid }),
      },
    (hasSeveral || words !== '') && {
      textId: 'contextmenu.messageItem.copy',
      icon: 'Copy',
      run() {
        // Of a contact, the number that was pressed.
        void copyText(hasSeveral ? textOfAll(selected, group) : (content.content === 'contact' && link) || words)
        if (hasSeveral) chat.clearSelected()
      },
    },
    content.content !== 'contact' &&
      words !== '' &&
      link !== undefined && { textId: 'contextmenu.messageItem.copyLink', icon: 'Link', run: () => void copyText(link) },
    content.content === 'photo' &&
      content.fileUrl !== '' && {
        textId: 'image.save',
        icon: 'Download',
        run: () => download(content, true),
      },
    content.content === 'document' &&
      content.fileUrl !== '' &&
      isDesktop() && {
        textId: 'image.save',
        icon: 'Download',
        run: () => download(content, true),
      },
    canPin && {
      textId: isPinned ? 'contextmenu.messageItem.unpinMessage' : 'contextmenu.messageItem.pinMessage',
      icon: isPinned ? 'PinOff' : 'Pin',
      testId: 'message-pin',
      run: () => {
        const pin = writeJson({ rid: BigInt(message.rid), date: BigInt(message.sortKey) })
        void (isPinned ? request('unpinMessage', [peer]) : request('pinMessage', [peer, pin])).catch(failed)
      },
    },
    // Everybody sees the colour, so it's for whoever may change the message.
    isSent &&
      !isFixed &&
      !isBare(message) &&
      (message.sender.peer.id === Api.getUid() || (isGroup && group?.canEditAdmins)) && {
        textId: 'contextmenu.messageItem.colorSelect',
        icon: 'Palette',
        testId: 'message-color-select',
        run: () => openModal('messageColorSelect', { peer, message }),
      },
    !isOnItsWay(message) && {
      textId: 'message.forward',
      icon: 'Forward',
      testId: 'message-forward',
      run: () => {
        openModal('forward', { selectedMessages: hasSeveral ? selected : [{ message, peer }] })
        chat.clearSelected()
      },
    },
    reactions.length > 0 && { textId: 'message.reactions', icon: 'Smiley', run: () => openModal('reactions', { reactions }) },
    content.content === 'sticker' &&
      content.packId !== null &&
      content.packAccessHash !== null && {
        textId: stickerPacks?.some(({ id }) => id === content.packId)
          ? 'modals.stickerPacksModal.title'
          : 'contextmenu.messageItem.addStickerPack',
        icon: 'Stickers',
        run: () => openModal('stickerPacks', { packId: content.packId!, packAccessHash: content.packAccessHash! }),
      },
    remove,
  ]
}
