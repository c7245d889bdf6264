/*
 * Draws the showcase of the current group: a page with its rows, or a single list in full when the
 * address names one. The group is found first, then its data is loaded, and what the device
 * already holds is shown while the rest arrives. Rights and the editing switch are worked out per
 * page, and they decide which controls the bar and the rows offer. Moving between pages goes
 * through the address, while the data stays in the showcase object that is handed down.
 */
import { useEffect, useRef } from 'react'
import { useIntl } from 'react-intl'
import { useLocation } from 'react-router'
import { Api, type JsGroup } from '../../api'
import { useConversation } from '../../app/chat/dialogs'
import { loadWhole, useLoadStatus } from '../../app/history/load-status'
import { openModal } from '../../app/modals'
import { useGroup } from '../../app/peers/live'
import { groupPeer } from '../../app/peers/peer'
import { capital } from '../../app/texts'
import { cx } from '../../ui/kit/components/cx'
import { EmptyScreen, ProgressLine } from '../../ui/kit/components/EmptyScreen'
import { IconButton } from '../../ui/kit/components/IconButton'
import { PeerAvatar } from '../../ui/kit/components/PeerAvatar'
import { Skeleton } from '../../ui/kit/components/Skeleton'
import { AddIcon, ArrowBackIcon, CheckIcon, EditIcon, MoreVerticalIcon, StarIcon } from '../../ui/kit/icons'
import { EmojiText } from '../../ui/kit/text/EmojiText'
import { useKitTexts } from '../../ui/kit/texts'
import { openMenu } from '../../ui/main/menus/menu'
import { dialogCommands } from '../../ui/main/sidebar/dialog-commands'
import { PeerEntry, RowView } from './RowView'
import { isVisible, rootOf } from './rules'
import {
  addPage,
  itemsOf,
  openPage,
  type Row,
  rowsOf,
  type Showcase,
  setEditing,
  useIsEditing,
  usePageAddress,
  useShowcase,
  useShowcaseGroup,
} from './showcase'

/** The storefront of the organisation. */
export default function ShowcasePage() {
  const group = useShowcaseGroup()
  // The key remounts everything below when the group changes, so nothing remembered for one
  // showcase carries over to another.
  return group ? <Loaded key={group.id} group={group} /> : <Nothing />
}

/** A link may lead to another showcase than the one that is shown. */
function Other({ shown }: { shown: JsGroup }) {
  const intl = useIntl()
  const { state } = useLocation()
  // The navigation state is untyped and may be missing; null then stands for no wanted group.
  const wanted = useGroup((state as { showcase?: number } | null)?.showcase ?? null)
  // Silent when the wanted group can't be found, and when it is the one on screen.
  if (!wanted || wanted.id === shown.id) return null
  return (
    <p role="status" className="border-dividerBorder border-b px-6 py-3 text-center text-sm text-typo-secondary leading-6">
      {intl.formatMessage({ id: 'showcase.other' }, { shown: shown.name, wanted: wanted.name })}
    </p>
  )
}

/**
 * Serves two cases: there is no showcase at all, or the open page has nothing to show. In the
 * second it stands below the bar.
 */
function Nothing() {
  const intl = useIntl()
  return (
    <div className="flex h-full flex-col" data-testid="showcase-empty">
      <EmptyScreen
        picture={<StarIcon className="w-16" />}
        title={capital(intl.formatMessage({ id: 'showcase.title' }))}
        text={intl.formatMessage({ id: 'mediaGird.nothingToShow' })}
      />
    </div>
  )
}

function Loaded({ group }: { group: JsGroup }) {
  const showcase = useShowcase(group)
  const load = useLoadStatus(groupPeer(group.id))
  const { pathname } = useLocation()
  // "/showcase/list/12" and "/showcase/list/12/" give "12", and a minus sign is allowed.
  // "/showcase/list/12a" gives undefined, because the number must be followed by a slash or the
  // end.
  const listId = /\/showcase\/list\/(-?\d+)(?:\/|$)/.exec(pathname)?.[1]
  useEffect(() => {
    // Its settings, and what the own user may do here, may not have come yet.
    Api.onUserVisible(groupPeer(group.id))
  }, [group.id])
  useEffect(() => {
    // A failure is only logged, and the screen goes on with what the device holds.
    loadWhole(groupPeer(group.id)).catch((error) => console.warn('The showcase could not be loaded', error))
  }, [group.id])
  // What the device holds is there at once; without an answer of the service nobody knows whether there is nothing.
  if (!showcase || (showcase.pages.length === 0 && load?.isLoading)) return <LoadingScreen progress={load?.loadProgress ?? 0} />
  // An id that matches no row, for instance of a deleted list, falls through to the ordinary page.
  const list = listId && showcase.rows.find(({ rid }) => rid === listId)
  return list ? <WholeList showcase={showcase} row={list} /> : <OpenPage showcase={showcase} isComplete={!!load?.loadComplete} />
}

const LoadingScreen = ({ progress }: { progress: number }) => (
  <div className="mx-auto flex h-full max-w-[650px] flex-col gap-4 overflow-hidden p-4 pt-20" data-testid="showcase-loadingScreen">
    {progress > 0 && <ProgressLine value={progress} />}
    <Skeleton className="aspect-2/1 rounded-2xl" />
    <div className="flex gap-3">
      <Skeleton className="aspect-square flex-1 rounded-2xl" />
      <Skeleton className="aspect-square flex-1 rounded-2xl" />
    </div>
    <Skeleton className="aspect-3/1 rounded-2xl" />
  </div>
)

/**
 * The header shared by pages and full lists. Without onBack there is no back button; children are
 * pushed to the far end by the title's margin.
 */
function Bar({ title, onBack, children }: { title: React.ReactNode; onBack?: (() => void) | undefined; children?: React.ReactNode }) {
  const intl = useIntl()
  return (
    <header className="flex h-16 shrink-0 items-center gap-1 border-dividerBorder border-b bg-background-backgroundPaper ps-3 pe-2">
      {onBack && (
        <IconButton
          edge="start"
          aria-label={intl.formatMessage({ id: 'showcase.sectionBack' })}
          onPress={onBack}
          data-testid="showcase-back"
        >
          <ArrowBackIcon />
        </IconButton>
      )}
      <h1 className="me-auto min-w-0 truncate font-semibold text-base text-typo-primary">{capital(title)}</h1>
      {children}
    </header>
  )
}

/**
 * Works without a page too: there are then no rows, and an administrator can create the first page
 * by starting to edit. isComplete tells a showcase that is really empty from one that has not been
 * loaded fully.
 */
function OpenPage({ showcase, isComplete }: { showcase: Showcase; isComplete: boolean }) {
  const intl = useIntl()
  const { pageId, goUp } = usePageAddress()
  const wantsEditing = useIsEditing()
  const page = openPage(showcase, pageId)
  const { peer, group, isAdmin, roles } = showcase
  // The item that opens this page; its edit_role_ids decide who besides administrators may edit
  // here. The root has no parent and therefore no owner, which leaves it to administrators.
  const owner = page?.parent_id ? showcase.items.find(({ rid }) => rid === page.parent_id) : undefined
  // Some look after a single page without leading the whole showcase.
  const canEdit = isAdmin || (group.canSendMessage && !!owner && roles.some(({ id }) => owner.edit_role_ids.includes(id)))
  // The wish to edit is kept outside this component, so it may still be on when a page opens that
  // the user may not edit. Such a page is drawn in its normal form.
  const isEditing = canEdit && wantsEditing
  const rows = page ? rowsOf(showcase, page) : []
  // A ref rather than state, because it has to hold at once: a second press may come before the
  // new page has arrived and before anything is drawn again. It is reset as soon as a page exists,
  // so a first page can be created again if that one is deleted.
  const isAwaited = useRef(false)
  if (page) isAwaited.current = false
  const toggle = () => {
    // The first page comes with the first edit, once it is sure that there is none; pressed twice, it is still one.
    if (!page && isComplete && !isAwaited.current) {
      isAwaited.current = true
      // No parent makes it the root, and the title starts out empty.
      addPage(peer, null, '')
    }
    // Flips what is shown, not the stored wish, and does so without waiting for a page that was
    // just requested.
    setEditing(!isEditing)
  }
  // Climbs from the page to the item that opens it, then to that item's row and on to the page
  // holding the row. If that page is "7" and not the root, the way leads to "7"; for the root, or
  // when the item or row is gone, it is null.
  const back = () => {
    const parentRow = showcase.rows.find(({ rid }) => rid === owner?.row_id)
    goUp(parentRow && parentRow.showcase_id !== rootOf(showcase.pages)?.rid ? parentRow.showcase_id : null)
  }
  // A row counts if it is enabled and has at least one item. While editing, the page is never
  // treated as empty, or the button that adds a section could not be reached.
  const isEmpty = !isEditing && !rows.some((row) => row.is_enabled && itemsOf(showcase, row.rid).length > 0)
  return (
    <div className="flex h-full flex-col" data-testid="subsystem-showcase">
      <Bar
        title={
          isAdmin && !page?.parent_id ? (
            <GroupTitle group={group} />
          ) : page?.title ? (
            <EmojiText text={page.title} />
          ) : (
            intl.formatMessage({ id: 'showcase.title' })
          )
        }
        onBack={page?.parent_id ? back : undefined}
      >
        {canEdit && (page || isComplete) && (
          <IconButton
            aria-label={intl.formatMessage({ id: isEditing ? 'button.save' : 'common.edit' })}
            aria-pressed={isEditing}
            onPress={toggle}
            data-testid="showcaseEditButton"
          >
            {isEditing ? <CheckIcon color="primary" /> : <EditIcon color="secondary" />}
          </IconButton>
        )}
        {isAdmin && <GroupMenu group={group} />}
      </Bar>
      <Other shown={group} />
      {isEmpty ? (
        <Nothing />
      ) : (
        <div className="min-h-0 flex-1 overflow-y-auto">
          <div className={cx('mx-auto flex max-w-[650px] flex-col px-4 py-6', isEditing ? 'gap-8' : 'gap-7')}>
            {rows.map((row) => (
              <RowView key={row.rid} showcase={showcase} row={row} isEditing={isEditing} />
            ))}
            {isEditing && page && (
              <button
                type="button"
                aria-label={intl.formatMessage({ id: 'modals.showcaseAddSection.modalTitle' })}
                onClick={() => openModal('showcaseAddSection', { gid: group.id, pageId: page.rid })}
                data-testid="showcaseAddSection-addButton"
                className="flex h-28 cursor-pointer items-center justify-center gap-2 rounded-2xl border-2 border-field border-dashed font-medium text-primary text-sm transition-colors [--icon-color:var(--color-primary)] hover:bg-background-backgroundLight"
              >
                <AddIcon />
                {intl.formatMessage({ id: 'modals.showcaseAddSection.modalTitle' })}
              </button>
            )}
          </div>
        </div>
      )}
    </div>
  )
}

/** The showcase's group stands in no list: here its leaders come to its members, invitations, name and picture. */
function GroupTitle({ group }: { group: JsGroup }) {
  const intl = useIntl()
  return (
    <button
      type="button"
      onClick={() => openModal('dialogInfo', { info: group, peer: groupPeer(group.id) })}
      data-testid="showcase-group"
      className="flex max-w-full items-center gap-3 rounded-lg px-1 py-1 text-start"
    >
      <PeerAvatar size="sm" src={group.avatar} name={group.name} placeholder={group.placeholder} isGroup gid={group.id} />
      <span className="min-w-0">
        <span className="block truncate">{capital(intl.formatMessage({ id: 'showcase.title' }))}</span>
        <bdi className="block truncate font-normal text-typo-secondary text-xs leading-5">
          <EmojiText text={group.name} />
        </bdi>
      </span>
    </button>
  )
}

function GroupMenu({ group }: { group: JsGroup }) {
  const text = useKitTexts()
  // Until the conversation is known there is nothing to build commands from, and the button is
  // left out. The commands are made at the press, from the dialog as last drawn.
  const dialog = useConversation(groupPeer(group.id))
  return (
    dialog && (
      <IconButton
        aria-label={text('more')}
        aria-haspopup="menu"
        onPress={({ target }) => openMenu(target, dialogCommands(dialog))}
        data-testid="showcase-menu"
      >
        <MoreVerticalIcon />
      </IconButton>
    )
  )
}

/** Every entry of a list, one below the other. */
function WholeList({ showcase, row }: { showcase: Showcase; row: Row }) {
  const { goUp } = usePageAddress()
  // Administrators see all entries; others see those without roles and those that share a role
  // with them. An entry for role "3" is hidden from somebody who has just role "5".
  const items = itemsOf(showcase, row.rid).filter((item) => isVisible(item, showcase.isAdmin, showcase.roles))
  return (
    <div className="flex h-full flex-col" data-testid="showcase-fullPageListNavigation">
      <Bar title={<EmojiText text={row.title} />} onBack={() => goUp(null)} />
      <div className="min-h-0 flex-1 overflow-y-auto">
        <div className="mx-auto flex max-w-[640px] flex-col gap-1 p-3">
          {items.map((item) => (
            <PeerEntry key={item.rid} item={item} className="w-full text-start" />
          ))}
        </div>
      </div>
    </div>
  )
}
