/*
 * Shows the members of a group in one scrolling list, under the caller's header and a sticky bar
 * for folding, searching and inviting. The search text goes to useMembers; the people it returns
 * are put in order with what useOnline knows, and the result feeds the rows. Rows only report that
 * they were opened or that their menu is wanted. The list itself navigates and holds the single
 * command menu, whose commands come from memberCommands for the member in question.
 */
import { type ReactNode, useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup, JsGroupMember } from '../../../api'
import { openModal } from '../../../app/modals'
import { setting } from '../../../app/peers/group'
import { usePresence } from '../../../app/peers/live'
import { capital, localizeDigits } from '../../../app/texts'
import { Button } from '../../kit/components/Button'
import { CommandMenu, type MenuAnchor } from '../../kit/components/CommandMenu'
import { cx } from '../../kit/components/cx'
import { PersonMark, useShared } from '../../kit/components/fields/PersonMark'
import { Heard } from '../../kit/components/Heard'
import { IconButton } from '../../kit/components/IconButton'
import { PeerAvatar } from '../../kit/components/PeerAvatar'
import { SearchBar } from '../../kit/components/SearchBar'
import { Spinner } from '../../kit/components/Spinner'
import { VirtualList } from '../../kit/components/VirtualList'
import { useNavigateKeepSearch } from '../../kit/hooks/router'
import { AddPersonIcon, ChevronDownIcon, EyeIcon, MoreVerticalIcon, SearchIcon, StarFilledIcon } from '../../kit/icons'
import { EmojiText } from '../../kit/text/EmojiText'
import { useKitTexts } from '../../kit/texts'
import { memberCommands } from './member-commands'
import { onlineFirst, useMembers, useOnline } from './members'

/** Who belongs to a group, those who are online first. `header` stands above and scrolls along. */
export function GroupMembersList({ group, header, onClose }: { group: JsGroup; header: ReactNode; onClose: () => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const [isExpanded, setExpanded] = useState(true)
  // Null means that the search field is closed, an empty text that it is open with nothing typed.
  // useMembers gets an empty text in both cases, so opening the field alone doesn't change who is
  // listed.
  const [search, setSearch] = useState<string | null>(null)
  const { members, isLoading, isFailed, more } = useMembers(group, search ?? '')
  // `map` makes a new array on each render; the memo keeps the one given to useOnline the same
  // until the members change.
  const uids = useMemo(() => members.map(({ peerInfo }) => peerInfo.peer.id), [members])
  const online = useOnline(uids)
  // Sorted again when members arrive or somebody comes or goes, so rows can change places while
  // the list is open.
  const sorted = useMemo(() => onlineFirst(members, online), [members, online])
  // Compares the titles of the members loaded so far. A namesake further down marks both rows only
  // once he is loaded.
  const isShared = useShared(useMemo(() => sorted.map(({ peerInfo }) => peerInfo.title), [sorted]))
  // Sits just above the sticky bar and scrolls with the content. The bar can't serve as the target
  // itself, since while it sticks to the top it is already in view.
  const start = useRef<HTMLDivElement>(null)
  // One menu serves all rows, and null means closed. It keeps the member as he was when it was
  // opened, while its commands are worked out on each render with the current group.
  const [menu, setMenu] = useState<{ member: JsGroupMember; anchor: MenuAnchor } | null>(null)
  const go = useNavigateKeepSearch()

  // A menu in which nothing can be chosen isn't offered: so it is for the owner, and for oneself.
  const hasMenu = (member: JsGroupMember) => memberCommands(group, member).some(({ isDisabled }) => !isDisabled)
  // Folding empties the items and keeps the list, because the bar that unfolds it again is part of
  // the list's header. Without onEndReached a folded list, whose end is always in sight, doesn't
  // ask for more members.
  return (
    <>
      <VirtualList
        items={isExpanded ? sorted : []}
        keyOf={({ peerInfo }) => peerInfo.peer.id}
        rowHeight={60}
        aria-label={text('modals.dialogInfo.group.searchMembersPlaceHolder')}
        onEndReached={isExpanded ? more : undefined}
        testId="group-members"
        header={
          <>
            {header}
            <div ref={start} className="h-2 bg-background-backgroundLight" />
            <div className="sticky top-0 z-10 flex min-h-14 items-center gap-1 bg-background-backgroundPaper px-3 py-1.5">
              {search === null ? (
                <button
                  type="button"
                  aria-expanded={isExpanded}
                  onClick={() => setExpanded(!isExpanded)}
                  className="flex min-h-10 min-w-0 flex-1 items-center gap-2 rounded-lg px-3 text-start font-medium text-sm text-typo-primary"
                >
                  <span className="truncate">{intl.formatMessage({ id: 'members' }, { numMembers: Number(group.membersCount) })}</span>
                  <ChevronDownIcon color="secondary" className={cx('w-5 transition-transform', isExpanded && 'rotate-180')} />
                </button>
              ) : (
                <SearchBar
                  value={search}
                  onChange={setSearch}
                  placeholder={text('modals.dialogInfo.group.searchMembersPlaceHolder')}
                  autoFocus
                  isBusy={isLoading}
                  className="flex-1"
                  testId="groupInfo-searchMembers"
                />
              )}
              <IconButton
                aria-label={text('search.placeholder')}
                aria-pressed={search !== null}
                color={search === null ? 'secondary' : 'primary'}
                onPress={() => {
                  // Results would stay hidden in a folded list, so the search button unfolds it,
                  // on closing the search as well.
                  setExpanded(true)
                  // The same button opens and closes. Closing drops what was typed, and the
                  // unfiltered members come back. `search` below still has the value of this
                  // render, so null there means that the field has just been opened. While it is
                  // open the footer is at least 70vh high, which leaves room to scroll the bar to
                  // the top even with few results.
                  setSearch(search === null ? '' : null)
                  // What is found shows below the field, not below the edge of the dialog.
                  if (search === null) start.current?.scrollIntoView({ behavior: 'smooth' })
                }}
              >
                <SearchIcon />
              </IconButton>
              <IconButton
                aria-label={text('button.addMembers')}
                color="secondary"
                data-testid="groupInfo-addMember"
                onPress={() => openModal('inviteUser', { gid: group.id })}
              >
                <AddPersonIcon />
              </IconButton>
            </div>
          </>
        }
        footer={
          isExpanded && (
            <div className={cx('flex min-h-4 flex-col items-center text-sm text-typo-secondary', search !== null && 'min-h-[70vh]')}>
              {isFailed ? (
                <Button onPress={more}>{text('button.retry')}</Button>
              ) : isLoading ? (
                <Spinner label={text('modals.dialogInfo.group.members.loading')} className="my-4" />
              ) : (
                sorted.length === 0 &&
                search && (
                  <p className="py-8">
                    <Heard>{capital(text('modals.userSelection.nothingToShow'))}</Heard>
                  </p>
                )
              )}
            </div>
          )
        }
      >
        {(member) => (
          <GroupMemberRow
            group={group}
            member={member}
            isShared={isShared(member.peerInfo.title)}
            onOpen={() => {
              // The dialog is told to close before the chat opens. A member with the key "u12"
              // leads to /im/u12.
              onClose()
              go(`/im/${member.peerInfo.peer.key}`)
            }}
            onMenu={hasMenu(member) ? (anchor) => setMenu({ member, anchor }) : null}
          />
        )}
      </VirtualList>
      <CommandMenu
        anchor={menu?.anchor ?? null}
        commands={menu ? memberCommands(group, menu.member) : []}
        onClose={() => setMenu(null)}
        placement="bottom end"
      />
    </>
  )
}

/**
 * Draws one member and keeps no state of its own. Opening and the menu are separate buttons side
 * by side, since a button may not contain another. What the row shows beyond the name depends on
 * the group: its type decides on the position, and canViewAdmins on the star.
 */
function GroupMemberRow({
  group,
  member: { peerInfo, isAdmin, isGuest },
  isShared,
  onOpen,
  onMenu,
}: {
  group: JsGroup
  member: JsGroupMember
  /** Another member has the same name. */
  isShared: boolean
  onOpen: () => void
  /**
   * Takes either a point or an element as the anchor. Null when no command could be chosen; the
   * row then has no menu button.
   */
  onMenu: ((anchor: MenuAnchor) => void) | null
}) {
  const kit = useKitTexts()
  const intl = useIntl()
  const { peer, title, avatar, placeholder } = peerInfo
  // May be undefined. The line under the name is then empty, but its minimum height keeps the name
  // where it is.
  const presence = usePresence(peer)
  // Positions are settings of the network itself, one for each member: the one with id 12 has
  // "meta-member-pos_12". For other types this is false and nothing is drawn.
  const position = group.type === 'network' && setting(group, `meta-member-pos_${peer.id}`)
  // Only colours the star, primary for the owner and grey for other administrators. Whether there
  // is a star depends on isAdmin and canViewAdmins, so an owner without isAdmin gets none.
  const isOwner = peer.id === group.ownerId
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the menu also has a button
    <div
      onContextMenu={(event) => {
        // Runs even when onMenu is null, so the browser's own menu stays away from every row. A
        // right click opens the menu at the pointer, the button at itself.
        event.preventDefault()
        onMenu?.({ x: event.clientX, y: event.clientY })
      }}
      className="mx-3 flex h-full items-center rounded-xl pe-1 transition-colors hover:bg-background-backgroundLight"
    >
      <button
        type="button"
        data-testid="group-member"
        onClick={onOpen}
        className="flex h-full min-w-0 flex-1 items-center gap-3 rounded-xl px-3 text-start"
      >
        <PeerAvatar size="sm" src={avatar} name={title} placeholder={placeholder ?? undefined} />
        <span className="flex min-w-0 flex-1 flex-col">
          <span className="flex items-baseline gap-2">
            <bdi className="truncate text-sm text-typo-primary">
              <EmojiText text={title} />
            </bdi>
            {isShared && <PersonMark peerKey={peer.key} isShared className="min-w-12 truncate text-typo-secondary text-xs" />}
            {position && <span className="truncate text-typo-secondary text-xs">{position}</span>}
          </span>
          <span className={cx('min-h-4 truncate text-xs', presence?.isOnline ? 'text-primary' : 'text-typo-secondary')}>
            {localizeDigits(presence?.message ?? '')}
          </span>
        </span>
        {isAdmin && group.canViewAdmins && (
          <StarFilledIcon
            color={isOwner ? 'primary' : 'disabled'}
            className="w-5 shrink-0"
            aria-label={intl.formatMessage({ id: 'groupRoles.admin' })}
          />
        )}
        {isGuest && (
          <EyeIcon
            color="disabled"
            className="w-5 shrink-0"
            aria-label={intl.formatMessage({ id: 'modals.meeting.meetingMemberTypes.GUEST' })}
          />
        )}
      </button>
      {onMenu ? (
        <IconButton size="small" color="secondary" aria-label={kit('more')} aria-haspopup="menu" onPress={(event) => onMenu(event.target)}>
          <MoreVerticalIcon fontSize="small" />
        </IconButton>
      ) : (
        // The marks of all members stand below each other.
        group.canEditAdmins && <span className="w-9 shrink-0" />
      )}
    </div>
  )
}
