import { type ReactNode, useEffect, useState } from 'react'
import { FormattedMessage, useIntl } from 'react-intl'
import { useLocation, useNavigate } from 'react-router'
import { Api, type JsGroup, type JsUser } from '../../../api'
import { mustBeOnline } from '../../../app/account/online'
import type { ChatTarget } from '../../../app/chat/chat'
import { deleteChat } from '../../../app/chat/conversation'
import { useConversation } from '../../../app/chat/dialogs'
import { isBlank } from '../../../app/chat/message-list'
import { copyText } from '../../../app/clipboard'
import { ask } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { useGroup, useUser } from '../../../app/peers/live'
import { isGroupPeer, type UiPeer } from '../../../app/peers/peer'
import { useSelected } from '../../../app/state'
import { useChat } from '../../conversation/chat-context'
import { useSaving } from '../../elements/use-saving'
import { flagsIn, usePermissions } from '../../groups/manage/permissions'
import { useTypeText } from '../../groups/type-text'
import { Button, type ButtonProps } from '../../kit/components/Button'
import { useIsTouch } from '../../kit/hooks/layout'
import { ComposeBox } from './ComposeBox'
import { Field } from './Field'
import { type Foot, footOf } from './foot'
import { SelectionBar } from './SelectionBar'

/** Where somebody may have been in the middle of a sentence when the group was deleted, or he was put out of it or only reads there now. */
const SHUT_OUT: readonly Foot[] = ['notMember', 'deleteChat', 'readOnly', 'notifications']
/** Members and rights of a group may come a moment after it. */
const SURE_AFTER = 1000

interface ComposeSectionProps {
  target: ChatTarget
  /** No header stands above that could show what can be done with selected messages: a discussion, or a conversation in a dialog. */
  hasSelectionBar?: boolean
}

/** The foot of a conversation or discussion: where one writes, or why one doesn't. */
export function ComposeSection({ target, hasSelectionBar = Boolean(target.parentId) }: ComposeSectionProps) {
  const { peer, parentId } = target
  const chat = useChat()
  const isGroup = isGroupPeer(peer)
  const user = useUser(isGroup ? null : peer.id)
  const group = useGroup(isGroup ? peer.id : null)
  const isEmpty = useSelected(chat.messages, isBlank)
  const hasSelection = useSelected(chat.messages, ({ selected }) => selected.length > 0)
  const info = isGroup ? group : user
  const foot = footOf(info, { isThread: Boolean(parentId), isEmpty, hasSelection })
  const isShutOut = foot !== null && SHUT_OUT.includes(foot)
  useEffect(() => {
    if (!isShutOut) return
    const timer = setTimeout(chat.gatherWritten, SURE_AFTER)
    return () => clearTimeout(timer)
  }, [isShutOut, chat])
  if (!info || !foot || foot === 'empty') return null
  const isSelecting = hasSelection && hasSelectionBar
  return (
    <footer className="relative z-10 shrink-0 border-dividerBorder border-t bg-background-backgroundPaper" data-testid="compose-section">
      {isSelecting && <SelectionBar isChannel={group?.type === 'channel'} />}
      {foot === 'composer' && group && mayBeHidden(group) && <Readers gid={group.id} />}
      {foot === 'composer' ? (
        // What is written there stays while messages are selected. Each place has a field of its own, and so its own undo.
        <ComposeBox
          key={`${peer.key} ${parentId ?? ''} ${target.receiverId ?? ''}`}
          target={target}
          canSendFile={group?.canSendFile ?? true}
          isHidden={isSelecting}
        />
      ) : (
        !isSelecting && (
          <>
            <div className="flex min-h-22 items-center justify-center px-4 text-sm text-typo-secondary">
              <Instead foot={foot} peer={peer} info={info} />
            </div>
            {isShutOut && <Unsent />}
          </>
        )
      )}
    </footer>
  )
}

/** Whether the members of a group may be kept from reading each other. Who leads it is known with its details. */
const mayBeHidden = ({ type, ownerId, canEditAdmins }: JsGroup): boolean =>
  Boolean(ownerId) && !canEditAdmins && flagsIn(type).includes('showMessagesToMembers')

/** Whoever writes where members don't read each other isn't read by them later either. */
function Readers({ gid }: { gid: number }) {
  const { data } = usePermissions(gid)
  if (data?.showMessagesToMembers !== false) return null
  return (
    <p className="px-4 pt-2 text-typo-secondary text-xs" data-testid="only-admins-read">
      <FormattedMessage id="compose.onlyAdminsRead" />
    </p>
  )
}

/** Words that can't be sent any more. They stay where they were typed, and so does the keyboard: whoever types on does nothing else by it. */
function Unsent() {
  const intl = useIntl()
  const isTouch = useIsTouch()
  const words = useSelected(useChat().compose, ({ text, editText, editMessage }) => (editMessage ? editText : text))
  if (!words) return null
  const copy = async () => (await copyText(words)) && tell('contextmenu.projectList.copied')
  return (
    <div className="flex items-end gap-1 border-dividerBorder border-t ps-4 pe-2 py-1.5">
      <Field value={words} readOnly autoFocus={!isTouch} aria-label={intl.formatMessage({ id: 'message.notSent' })} />
      <Button variant="tonal" onPress={() => void copy()} className="my-1">
        <FormattedMessage id="contextmenu.messageItem.copy" />
      </Button>
    </div>
  )
}

function Instead({ foot, peer, info }: { foot: Exclude<Foot, 'composer' | 'empty'>; peer: UiPeer; info: JsUser | JsGroup }): ReactNode {
  const chat = useChat()
  const typeText = useTypeText()
  const navigate = useNavigate()
  const { pathname } = useLocation()
  switch (foot) {
    case 'unblock':
      return (
        <FootButton
          textId="compose.unblock"
          run={() => {
            mustBeOnline()
            return Api.unblockUser(peer.id)
          }}
        />
      )
    case 'start':
      return <FootButton textId="compose.start" run={() => chat.sendCommand('/start')} />
    case 'deleteChat': {
      const question = isGroupPeer(peer) ? { id: 'modal.confirm.group.delete', values: { name: info.name } } : 'modals.confirm.deleteChat'
      const remove = async () => {
        mustBeOnline()
        if (!(await ask(question))) return
        await deleteChat(peer)
        void navigate('/im', { replace: true })
      }
      return (
        <div className="flex flex-wrap items-center justify-center gap-4 py-3">
          {'ownerId' in info && typeText('compose.groupDeleted', info.type)}
          <FootButton textId="compose.deleteChat" run={remove} />
        </div>
      )
    }
    case 'notifications':
      return <NotificationsButton peer={peer} />
    case 'join':
      return (
        <FootButton
          textId="showcase.join"
          refusalId="join.failed"
          run={async () => {
            mustBeOnline()
            await Api.joinGroup(info.id)
            navigate(`${pathname.replace(/\/[ug]-?\d.*$/, '')}/g${info.id}`)
          }}
        />
      )
    case 'notMember':
      return <FormattedMessage id="compose.notGroupMember" />
    case 'readOnly':
      return <FormattedMessage id="compose.readOnly" />
  }
}

function FootButton({
  textId,
  refusalId,
  run,
  ...look
}: { textId: string; refusalId?: string; run: () => unknown } & Pick<ButtonProps, 'variant'>) {
  const intl = useIntl()
  const { isBusy, save } = useSaving(() => {}, refusalId)
  return (
    <Button variant="contained" size="large" isBusy={isBusy} onPress={() => void save(async () => run())} {...look}>
      {intl.formatMessage({ id: textId })}
    </Button>
  )
}

function NotificationsButton({ peer }: { peer: UiPeer }) {
  const inList = useConversation(peer)?.isNotificationsEnabled
  // A conversation outside the list has nobody who tells of the change.
  const [chosen, setChosen] = useState<boolean>()
  const isEnabled = inList ?? chosen ?? Api.isNotificationsEnabled(peer)
  return (
    <FootButton
      variant="tonal"
      textId={`preferences.notifications.notification.${isEnabled ? 'mute' : 'unmute'}`}
      run={() => {
        Api.changeNotificationsEnabled(peer, !isEnabled)
        setChosen(!isEnabled)
      }}
    />
  )
}
