/*
 * The building blocks from which the pages about people and groups are put together: a header,
 * sections, facts, rows of commands and the switch for notifications. Most of them draw only what
 * they are handed. The header remembers whether the large picture is open, and the notifications
 * row reads and changes the setting of a conversation itself.
 */
import { type ReactNode, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type GroupTypeName } from '../../../api'
import { useConversation } from '../../../app/chat/dialogs'
import type { UiPeer } from '../../../app/peers/peer'
import { capital } from '../../../app/texts'
import { PictureView } from '../../elements/avatar/PictureView'
import type { MenuCommand } from '../../kit/components/CommandMenu'
import { CountBadge } from '../../kit/components/CountBadge'
import { cx } from '../../kit/components/cx'
import { SwitchField } from '../../kit/components/fields/choices'
import { GroupTypeIcon, PeerAvatar, type PeerAvatarProps } from '../../kit/components/PeerAvatar'
import { NotificationsIcon, SuccessIcon } from '../../kit/icons'
import { Icon, type IconName } from '../../kit/icons/Icon'
import { EmojiText } from '../../kit/text/EmojiText'

/** Rows that belong together, set off from those above. An empty one takes no room. */
export const Section = ({ children, className }: { children: ReactNode; className?: string }) => (
  <section className={cx('border-background-backgroundLight border-t-8 px-3 py-2 empty:hidden', className)}>{children}</section>
)

/** Picture, name and a line below: who or what this is about. */
export function InfoHeader({
  name,
  line,
  type,
  isVerified,
  bigAvatar,
  action,
  ...avatar
}: Pick<PeerAvatarProps, 'src' | 'placeholder' | 'uid'> & {
  /**
   * Serves as the heading, as the label of the button around the picture and as the name in the
   * large view.
   */
  name: string
  /**
   * The space for it is kept even when it is empty, so the header does not change its height when
   * a presence arrives.
   */
  line?: ReactNode
  /** The kind of group. */
  type?: GroupTypeName
  /**
   * Adds the tick behind the name; undefined counts as no.
   */
  isVerified?: boolean
  /**
   * With an address the avatar becomes a button that opens the large view. With null or an empty
   * text it is a plain picture and the viewer is not mounted.
   */
  bigAvatar?: string | null
  /**
   * Stands at the end of the header, after the name, and keeps out of the truncated text.
   */
  action?: ReactNode
}) {
  // Concerns the large view alone, and is set back when that is closed.
  const [isShown, setShown] = useState(false)
  // What is not named in the parameters, namely src, placeholder and uid, goes on to the avatar.
  // The element is made once and used with or without the button.
  const picture = <PeerAvatar size="xl" name={name} {...avatar} />
  return (
    <header className="flex items-center gap-4 px-6 pt-3 pb-5">
      {bigAvatar ? (
        <button type="button" aria-label={name} onClick={() => setShown(true)} className="shrink-0 cursor-zoom-in rounded-full">
          {picture}
        </button>
      ) : (
        picture
      )}
      <div className="flex min-w-0 flex-1 flex-col gap-0.5">
        <div className="flex items-center gap-1.5">
          {type && <GroupTypeIcon type={type} className="w-5 shrink-0 [--icon-color:var(--color-text-secondary)]" />}
          <h3
            dir="auto"
            className="line-clamp-2 font-medium text-lg text-typo-primary leading-6 [overflow-wrap:anywhere]"
            data-testid="info-name"
          >
            <EmojiText text={name} />
          </h3>
          {isVerified && <SuccessIcon color="primary" className="w-4.5 shrink-0" />}
        </div>
        <span className="min-h-5 truncate text-sm text-typo-secondary">{line}</span>
      </div>
      {action}
      {bigAvatar && <PictureView src={bigAvatar} name={name} isOpen={isShown} onClose={() => setShown(false)} />}
    </header>
  )
}

/** Something to know: a value over what it means. Its text can be selected. */
export const Fact = ({ icon, caption, children }: { icon: IconName; caption: string; children: ReactNode }) => (
  <div className="flex gap-4 px-3 py-2.5">
    <Icon name={icon} color="secondary" className="mt-0.5 w-5.5 shrink-0" />
    <div className="min-w-0 flex-1">
      <div className="select-text whitespace-pre-line break-words text-sm text-typo-primary leading-6">
        <bdi>{children}</bdi>
      </div>
      <div className="text-typo-secondary text-xs">{caption}</div>
    </div>
  </div>
)

/** Commands as rows to press, as a menu shows them in a smaller space. */
export function CommandRows({ commands }: { commands: readonly (MenuCommand | false | null | undefined)[] }) {
  const intl = useIntl()
  // Callers write conditions straight into the list, such as 'isAdmin && {...}', so false, null
  // and undefined are dropped first. If nothing remains, no row is rendered, and a Section around
  // it hides itself.
  return commands
    .filter((command) => Boolean(command))
    .map((one) => {
      // The filter removes the empty entries but does not narrow the type, hence the cast.
      const command = one as MenuCommand
      // A finished text goes before a text id. The name is also the React key, so two commands in
      // one list must not read the same.
      const name = command.text ?? intl.formatMessage({ id: command.textId })
      return (
        <button
          key={name}
          type="button"
          disabled={command.isDisabled}
          data-testid={command.testId}
          onClick={(event) => command.run(event.currentTarget)}
          className={cx(
            'flex min-h-11 w-full items-center gap-4 rounded-lg px-3 py-2 text-start text-sm transition-colors hover:bg-background-backgroundLight disabled:opacity-45',
            command.isDanger
              ? 'text-error [--icon-color:var(--color-error)]'
              : 'text-typo-primary [--icon-color:var(--color-text-secondary)]',
          )}
        >
          {command.picture ?? <Icon name={command.icon ?? ''} className="w-5.5 shrink-0" />}
          <span className="min-w-0 flex-1">{capital(name)}</span>
          {command.badge ? <CountBadge count={command.badge} max={99} /> : null}
        </button>
      )
    })
}

/** Whether new messages of this conversation make themselves heard. */
export function NotificationsRow({ peer }: { peer: UiPeer }) {
  // Another device may change it meanwhile, which only the list tells.
  const inList = useConversation(peer)?.isNotificationsEnabled
  // Asked once, when the row is mounted, and later changed only by the switch. It counts while the
  // list has no value for this conversation; because of the ??, a false from the list still wins
  // over a true in here.
  const [chosen, setChosen] = useState(() => Api.isNotificationsEnabled(peer))
  return (
    <div className="flex items-center gap-4 px-3">
      <NotificationsIcon color="secondary" className="w-5.5 shrink-0" />
      <SwitchField
        className="flex-1"
        labelId="notifications"
        value={inList ?? chosen}
        onChange={(next) => {
          // The setting itself is changed first, then the local copy. For a conversation that is
          // not in the list, the switch would not move without that copy.
          Api.changeNotificationsEnabled(peer, next)
          setChosen(next)
        }}
        testId="info-notifications"
      />
    </div>
  )
}
