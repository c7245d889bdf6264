import { type ReactNode, Suspense, use, useRef } from 'react'
import { type IntlShape, useIntl } from 'react-intl'
import { useLocation } from 'react-router'
import { Api, type JsDialog, type JsGroup, type JsUser } from '../../../api'
import { getConversation } from '../../../app/chat/dialogs'
import { openModal } from '../../../app/modals'
import { isGuest } from '../../../app/peers/group'
import { useGroup, usePresence, useTyping, useUser } from '../../../app/peers/live'
import { isGroupPeer, type UiPeer } from '../../../app/peers/peer'
import { isNetworkRoute, isOrganRoute } from '../../../app/peers/routes'
import { useSelected } from '../../../app/state'
import { commaText, localizeDigits } from '../../../app/texts'
import type { MenuCommand } from '../../kit/components/CommandMenu'
import { CountBadge } from '../../kit/components/CountBadge'
import { cx } from '../../kit/components/cx'
import { ErrorBoundary } from '../../kit/components/ErrorBoundary'
import { useHeard } from '../../kit/components/Heard'
import { IconButton } from '../../kit/components/IconButton'
import { GroupTypeIcon, PeerAvatar } from '../../kit/components/PeerAvatar'
import { getVerifiedInfo } from '../../kit/hooks/entities'
import { MoreVerticalIcon, SuccessIcon } from '../../kit/icons'
import { Icon } from '../../kit/icons/Icon'
import { cutOff } from '../../kit/text/cut-off'
import { EmojiText } from '../../kit/text/EmojiText'
import { useKitTexts } from '../../kit/texts'
import { openMenu } from '../../main/menus/menu'
import { dialogCommands } from '../../main/sidebar/dialog-commands'
import { useChat } from '../chat-context'
import { type FeatureViewProps, hasScreen, loadScreen } from '../page/feature-screen'
import { searchCommand } from '../search/search'
import { BackButton, EmptyHeader, HEADER, useIsNarrow } from './BackButton'
import { SelectionFace } from './SelectionFace'

type Commands = readonly (MenuCommand | false | null | undefined)[]

const nameOf = ({ text, textId }: MenuCommand, intl: IntlShape): string => text ?? intl.formatMessage({ id: textId })

/** How much waits behind these commands. */
const waitingBehind = (commands: Commands): number => commands.reduce((sum, command) => sum + (command ? (command.badge ?? 0) : 0), 0)

/** Who one talks to, and what can be done here. While messages are selected, what can be done with those. */
export function DialogHeader({ peer }: { peer: UiPeer }) {
  const isGroup = isGroupPeer(peer)
  const user = useUser(isGroup ? null : peer.id)
  const group = useGroup(isGroup ? peer.id : null)
  const chat = useChat()
  const selected = useSelected(chat.messages, (state) => state.selected.length)
  useSelectionHeard(selected)
  const info = isGroup ? group : user
  if (!info) return <EmptyHeader />
  if (selected > 0) return <SelectionFace type={group?.type} />
  const buttons = (commands: Commands) => <Buttons peer={peer} info={info} commands={commands} />
  const feature = group && hasScreen(group.type) && { peer, group, isAdmin: group.canEditAdmins, isGuest: isGuest(group) }
  // Each type of group has hooks of its own.
  return (
    <header className={`${HEADER} gap-1 ps-2 pe-2 tablet:ps-3`} data-testid="dialog-header">
      <BackButton />
      <Who peer={peer} info={info}>
        {feature && (
          <ErrorBoundary fallback={() => null}>
            <Suspense>
              <WaitingInside key={feature.group.type} {...feature} />
            </Suspense>
          </ErrorBoundary>
        )}
      </Who>
      {feature ? (
        <ErrorBoundary fallback={() => buttons([])}>
          <Suspense fallback={buttons([])}>
            <FeatureButtons key={feature.group.type} {...feature} draw={buttons} />
          </Suspense>
        </ErrorBoundary>
      ) : (
        buttons([searchCommand])
      )}
    </header>
  )
}

/** Says how many messages are selected, also when the last one no longer is. */
function useSelectionHeard(count: number): void {
  const intl = useIntl()
  const hadAny = useRef(false)
  hadAny.current ||= count > 0
  useHeard(hadAny.current && intl.formatMessage({ id: 'message.selectedCount' }, { count }))
}

function Who({ peer, info, children }: { peer: UiPeer; info: JsUser | JsGroup; children?: ReactNode }) {
  const intl = useIntl()
  const text = useKitTexts()
  const { pathname } = useLocation()
  const isOwn = !isGroupPeer(peer) && peer.id === Api.getUid()
  const name = 'completeName' in info ? info.completeName : info.name
  const title = isOwn ? intl.formatMessage({ id: 'menu.savedMessages' }) : name
  const isVerified = 'verifiedInfo' in info ? getVerifiedInfo(info).showTick : info.isVerified
  const parent = useGroup('parentId' in info ? info.parentId : null)
  // Inside its network nobody needs to be told where a group belongs.
  const badge = parent && !isNetworkRoute(pathname) && !isOrganRoute(pathname) ? parent : null
  return (
    <h1 className="min-w-0 flex-1">
      <button
        type="button"
        disabled={isOrganRoute(pathname)}
        onClick={() => openModal('dialogInfo', { info, peer })}
        className="flex w-full min-w-0 items-center gap-3 rounded-lg px-1 py-1 text-start"
      >
        <PeerAvatar
          size="sm"
          src={info.avatar}
          name={name}
          placeholder={info.placeholder}
          {...(badge && {
            shouldShowMiniAvatar: true,
            badgeProps: { position: 'bottom-right', src: badge.avatar, name: badge.name, placeholder: badge.placeholder, gid: badge.id },
          })}
          {...(!isGroupPeer(peer) && { uid: peer.id })}
        />
        <span className="min-w-0 flex-1">
          <span className="flex items-center gap-1">
            {'type' in info && <GroupTypeIcon type={info.type} className="w-4 shrink-0 [--icon-color:var(--color-text-secondary)]" />}
            <bdi className={cx(cutOff(title), 'font-medium text-base text-typo-primary leading-6')} data-testid="dialog-title">
              <EmojiText text={title} />
            </bdi>
            {isVerified && <SuccessIcon color="primary" className="w-4" aria-label={text('verified')} />}
            {children}
          </span>
          {!isOwn && <Status peer={peer} />}
        </span>
      </button>
    </h1>
  )
}

/** Who is typing, or else when somebody was here last. */
function Status({ peer }: { peer: UiPeer }) {
  const typing = useTyping(peer)
  const presence = usePresence(peer)
  // While it isn't known yet, it has its room, so that the name stays where it is.
  if (!typing && presence?.message === '') return null
  return (
    <span className="flex h-5 items-center text-[0.8125rem] text-typo-secondary leading-5" data-testid="dialog-status">
      {typing ? (
        <span className="flex min-w-0 items-center gap-1 text-primary">
          <span className="truncate">{typing}</span>
          {[0, 1, 2].map((dot) => (
            <span key={dot} className="size-1 animate-pulse rounded-full bg-current" style={{ animationDelay: `${dot * 200}ms` }} />
          ))}
        </span>
      ) : (
        <span className={`truncate ${presence?.isOnline && !isGroupPeer(peer) ? 'text-primary' : ''}`}>
          {localizeDigits(presence?.message ?? '')}
        </span>
      )}
    </span>
  )
}

function FeatureButtons({ draw, ...props }: FeatureViewProps & { draw: (commands: Commands) => ReactNode }) {
  const { useCommands = () => [] } = use(loadScreen(props.group.type))
  return draw(useCommands(props))
}

/** What the information behind the name leads to, such as submissions that nobody has opened. */
function WaitingInside(props: FeatureViewProps) {
  const intl = useIntl()
  const { useInfoCommands = () => [] } = use(loadScreen(props.group.type))
  const commands = useInfoCommands(props)
  const told = commands.map((command) => !!command && !!command.badge && `${nameOf(command, intl)}: ${localizeDigits(command.badge)}`)
  return <CountBadge count={waitingBehind(commands)} max={99} label={commaText(told)} />
}

/** One list of commands: buttons where there is room, else the first entries of the menu. */
function Buttons({ peer, info, commands }: { peer: UiPeer; info: JsUser | JsGroup; commands: Commands }) {
  const text = useKitTexts()
  const intl = useIntl()
  const isNarrow = useIsNarrow()
  const { pathname } = useLocation()
  if (isOrganRoute(pathname)) return null
  const own = commands.filter((command) => Boolean(command)) as MenuCommand[]
  const more = (): Commands => {
    const general = dialogCommands(
      getConversation(peer.key) ??
        // A person never written to, or a channel before joining, has no row in the list. The menu reads no more of one than this.
        ({
          peer: { peer, title: 'completeName' in info ? info.completeName : info.name },
          type: 'type' in info ? info.type : null,
          isNotificationsEnabled: Api.isNotificationsEnabled(peer),
        } as JsDialog),
    )
    // A project's quick view is offered for oneself; the one for all has the same name, and stays in the list's menu.
    const names = own.flatMap(({ textId }) => textId ?? [])
    const others = general.filter((command) => command && !names.includes(command.textId ?? ''))
    return isNarrow ? [...own, ...others] : others
  }
  return (
    <>
      {!isNarrow &&
        own.map((command) => {
          const name = nameOf(command, intl)
          return (
            <IconButton
              key={name}
              aria-label={commaText([name, !!command.badge && localizeDigits(command.badge)])}
              className="relative"
              disabled={command.isDisabled}
              color={command.isOn ? 'primary' : 'secondary'}
              aria-pressed={command.isOn}
              data-testid={command.testId}
              onPress={(event) => command.run(event.target)}
            >
              {command.picture ?? <Icon name={command.icon ?? ''} />}
              <Waiting count={command.badge ?? 0} />
            </IconButton>
          )
        })}
      {(!('type' in info) || info.type !== 'mailbox') && (
        <IconButton
          aria-label={text('more')}
          aria-haspopup="menu"
          color="secondary"
          className="relative"
          data-testid="dialog-more"
          onPress={(event) => openMenu(event.target, more())}
        >
          <MoreVerticalIcon />
          {isNarrow && <Waiting count={waitingBehind(own)} />}
        </IconButton>
      )}
    </>
  )
}

/** At the corner of a button: how much waits behind it. */
const Waiting = ({ count }: { count: number }) => (
  <CountBadge
    count={count}
    max={99}
    className="absolute end-0 top-0 h-4.5 min-w-4.5 px-1 text-[0.6875rem] leading-none ring-2 ring-background-backgroundPaper"
  />
)
