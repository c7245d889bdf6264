/*
 * Draws one row of a showcase page, as visitors see it or with the controls to edit it. `RowView`
 * looks up the row's items, decides whether the row appears at all, and passes them on by type: a
 * list becomes entries for persons and groups, a slider becomes slides, and other types become one
 * line of cells. Each slide is drawn by the same `Cells` as a plain row, so both follow the same
 * rules for width and visibility. What is drawn comes from the `showcase` and `row` passed in;
 * edits are sent off through the functions of the showcase module and not kept here.
 */
import { useIntl } from 'react-intl'
import { useLocation, useNavigate } from 'react-router'
import { Api } from '../../api'
import { usePending } from '../../app/bridge/pending'
import { attempt } from '../../app/features/items'
import { ask, openModal } from '../../app/modals'
import { capital } from '../../app/texts'
import { Button } from '../../ui/kit/components/Button'
import { cx } from '../../ui/kit/components/cx'
import { IconButton } from '../../ui/kit/components/IconButton'
import { PeerAvatar } from '../../ui/kit/components/PeerAvatar'
import { useEntity } from '../../ui/kit/hooks/entities'
import { AddIcon, DeleteIcon, EditIcon, EyeIcon, EyeOffIcon } from '../../ui/kit/icons'
import { cutOff } from '../../ui/kit/text/cut-off'
import { EmojiText } from '../../ui/kit/text/EmojiText'
import { isVisible, ShowcaseRowType, slidesOf, splitGridType } from './rules'
import { ShowcaseImageItem } from './ShowcaseImageItem'
import { Strip } from './Strip'
import { addCells, besideIt, itemsOf, type Row, type RowItem, removeItems, removeRow, type Showcase, showcaseItems } from './showcase'
import { useOpenPeer } from './use-item-action'

/**
 * `row` has to belong to `showcase`, since its items are looked up there by the row's `rid`.
 */
interface RowProps {
  showcase: Showcase
  row: Row
  isEditing: boolean
}

/** One row of a page, by its type. */
export function RowView({ showcase, row, isEditing }: RowProps) {
  // Kept whole for sliders and cells, which match an item to its cell by position. Were hidden
  // ones filtered out first, the third picture of a row would slip into the place of a hidden
  // second.
  const items = itemsOf(showcase, row.rid)
  // A place without a picture is one that nobody has filled yet.
  const hasContent = (item: RowItem) => isEditing || (row.type === ShowcaseRowType.LIST ? item.uid : item.image_id)
  // Decides whether the row is worth drawing, and is the content of a list, where positions don't
  // matter.
  const visible = items.filter((item) => hasContent(item) && isVisible(item, showcase.isAdmin || isEditing, showcase.roles))
  // Visitors get neither a row that is switched off nor a title with nothing below it. Whoever
  // edits sees both, or he could not switch the row on or fill it.
  if (!isEditing && (!row.is_enabled || visible.length === 0)) return null
  return (
    <section className={cx('flex flex-col gap-3', isEditing && !row.is_enabled && 'opacity-75')} data-testid="showcase-row">
      {isEditing ? <EditBar showcase={showcase} row={row} isEditing /> : <Title row={row} />}
      {row.type === ShowcaseRowType.LIST ? (
        <ListRow label={row.title} items={visible} />
      ) : row.type === ShowcaseRowType.SLIDER ? (
        <Slides showcase={showcase} row={row} items={items} isEditing={isEditing} />
      ) : (
        <Cells showcase={showcase} gridType={row.grid_type} items={items} isEditing={isEditing} />
      )}
    </section>
  )
}

function Title({ row }: { row: Row }) {
  const intl = useIntl()
  const navigate = useNavigate()
  const { pathname } = useLocation()
  const isList = row.type === ShowcaseRowType.LIST
  // A list keeps its header even without title and description, because the button that opens the
  // whole list stands in it.
  if (!row.title && !row.desc && !isList) return null
  return (
    <header className="flex items-end justify-between gap-3">
      <div className="min-w-0">
        <h2 className="font-semibold text-base text-typo-primary leading-7">
          <bdi>
            <EmojiText text={row.title} />
          </bdi>
        </h2>
        {row.desc && (
          <p className="text-sm text-typo-secondary leading-6">
            <bdi>
              <EmojiText text={row.desc} />
            </bdi>
          </p>
        )}
      </div>
      {isList && (
        <Button size="small" onPress={() => void navigate(`/im/showcase/list/${row.rid}${besideIt(pathname)}`)} data-testid="showcase-all">
          {intl.formatMessage({ id: 'showcase.sectionAll' })}
        </Button>
      )}
    </header>
  )
}

/** Title, whether others see the row, and the way to take it away. */
function EditBar({ showcase, row }: RowProps) {
  const intl = useIntl()
  // A change waits as long as there is no connection; it can be changed again meanwhile.
  const isLocked = usePending(row.rid) === 'delete'
  return (
    <header className="flex items-center gap-1">
      <button
        type="button"
        disabled={isLocked}
        onClick={() => openModal('showcaseEditRow', { gid: showcase.group.id, rowId: row.rid })}
        data-testid="showcase-editTitleButton"
        className="me-auto flex min-w-0 cursor-pointer items-center gap-2 rounded-lg px-2 py-1.5 text-start font-semibold text-base text-typo-primary hover:bg-background-backgroundDark"
      >
        <bdi className={cx(cutOff(row.title), !row.title && 'font-normal text-typo-secondary')}>
          {row.title ? <EmojiText text={row.title} /> : capital(intl.formatMessage({ id: 'showcase.placeHolderTitle' }))}
        </bdi>
        <EditIcon color="secondary" className="w-4.5 shrink-0" />
      </button>
      <label className="relative flex size-10 cursor-pointer items-center justify-center rounded-full hover:bg-background-backgroundDark">
        <input
          type="checkbox"
          aria-label={row.title || intl.formatMessage({ id: 'showcase.title' })}
          checked={row.is_enabled}
          disabled={isLocked}
          onChange={() => attempt(showcaseItems.change(showcase.peer, 'admin_row', row.rid, { is_enabled: !row.is_enabled }))}
          data-testid="ShowcaseDeleteAndUpdateWrapper-checkbox"
          className="peer sr-only"
        />
        <span className="absolute inset-0 rounded-full peer-focus-visible:outline-2 peer-focus-visible:outline-primary" />
        {row.is_enabled ? <EyeIcon color="primary" fontSize="small" /> : <EyeOffIcon color="secondary" fontSize="small" />}
      </label>
      <IconButton
        aria-label={intl.formatMessage({ id: 'common.delete' })}
        disabled={isLocked}
        onPress={() => removeRow(showcase, row)}
        data-testid="ShowcaseDeleteAndUpdateWrapper-deleteButton"
      >
        <DeleteIcon color="secondary" fontSize="small" />
      </IconButton>
    </header>
  )
}

/**
 * Rows of these grid types are centred and at most 500px wide; others take the full width.
 */
const NARROW = ['ONE', 'HALF', 'THREE_BY_FOUR']

/** Pictures side by side, the first on the left in every language: whoever laid them out saw them so. */
function Cells({
  showcase,
  gridType,
  items,
  isEditing,
}: {
  showcase: Showcase
  gridType: string
  /**
   * The first item belongs to the first cell, and so on. There may be fewer items than cells.
   */
  items: readonly RowItem[]
  isEditing: boolean
}) {
  const cells = splitGridType(gridType)
  // A `TWO` is wider only beside a cell of another kind. With one such neighbour it gets 2 of 3
  // shares of the width left by the gap; two `TWO` cells get 1 share each, so half.
  const isMixed = new Set(cells).size > 1
  return (
    <div dir="ltr" className={cx('flex w-full gap-3', NARROW.includes(gridType) && 'mx-auto max-w-[500px]')}>
      {cells.map((cell, index) => {
        // Undefined where the items run out before the cells do.
        const item = items[index]
        // Only the picture is left out when this fails. The surrounding div stays, so that the
        // neighbours keep their width and place.
        const isShown = item && (isEditing || item.image_id) && isVisible(item, showcase.isAdmin || isEditing, showcase.roles)
        return (
          <div key={index} className="min-w-0" style={{ flex: `${isMixed && cell === 'TWO' ? 2 : 1} 1 0` }}>
            {isShown && <ShowcaseImageItem showcase={showcase} item={item} cell={cell} isEditing={isEditing} />}
          </div>
        )
      })}
    </div>
  )
}

/** Slides to swipe through; while the page is edited they stand below each other. */
function Slides({ showcase, row, items, isEditing }: RowProps & { items: readonly RowItem[] }) {
  const intl = useIntl()
  // Each slide needs at least one item, since the `rid` of its first one serves as key.
  const slides = slidesOf(items, row.grid_type, isEditing)
  // One picture that may be seen is enough to keep a slide; `Cells` then leaves the places of the
  // others blank. This is asked only outside editing, so a picture is required here.
  const isShown = (slide: readonly RowItem[]) => slide.some((item) => item.image_id && isVisible(item, showcase.isAdmin, showcase.roles))
  // A slide can be deleted while there are others, or when it has fewer items than its grid has
  // cells. With a grid of two cells, a lone slide of two items has no delete button, but a lone
  // slide of one item does. The last complete slide thus goes only with the whole row, from the
  // bar above. Items are removed only after the question was answered with yes.
  if (isEditing)
    return (
      <div className="flex flex-col gap-3">
        {slides.map((slide) => (
          <div key={slide[0]!.rid} className="flex items-center gap-1" data-testid="showcase-slide">
            <Cells showcase={showcase} gridType={row.grid_type} items={slide} isEditing />
            {(slides.length > 1 || slide.length < splitGridType(row.grid_type).length) && (
              <IconButton
                aria-label={intl.formatMessage({ id: 'common.delete' })}
                onPress={async () =>
                  (await ask('modals.confirm.deleteSliderItem')) &&
                  removeItems(
                    showcase,
                    slide.map(({ rid }) => rid),
                  )
                }
              >
                <DeleteIcon color="secondary" fontSize="small" />
              </IconButton>
            )}
          </div>
        ))}
        <Button
          variant="tonal"
          startIcon={<AddIcon className="w-5" />}
          onPress={() => addCells(showcase.peer, row.rid, row.grid_type)}
          data-testid="showcase-add-slide"
        >
          {intl.formatMessage({ id: 'modals.showcaseSliderItemAddOrUpdate.modalTitle.add' })}
        </Button>
      </div>
    )
  // Filtering comes first, so that `shown` counts only the slides that are really there. A single
  // one takes the full width; from two on each takes 92%, which leaves room for the edge of the
  // next.
  return (
    <Strip label={row.title || intl.formatMessage({ id: 'showcase.title' })}>
      {slides.filter(isShown).map((slide, _, shown) => (
        <div key={slide[0]!.rid} className={cx('shrink-0 snap-center', shown.length > 1 ? 'w-[92%]' : 'w-full')}>
          <Cells showcase={showcase} gridType={row.grid_type} items={slide} isEditing={false} />
        </div>
      ))}
    </Strip>
  )
}

/**
 * The longest list that is not endless: three entries are passed to `Strip` as a plain row, four
 * as an endless one.
 */
const FEW = 3

/**
 * Expects items already filtered by `RowView`. An entry whose person or group isn't known still
 * counts towards `FEW`, though it draws nothing.
 */
const ListRow = ({ label, items }: { label: string; items: readonly RowItem[] }) => (
  <Strip label={label} isEndless={items.length > FEW}>
    {items.map((item) => (
      <PeerEntry key={item.rid} item={item} className="w-28 snap-start flex-col text-center" />
    ))}
  </Strip>
)

/** Somebody or some group that a list names. */
export function PeerEntry({ item, className }: { item: RowItem; className?: string }) {
  const openPeer = useOpenPeer()
  // The id alone doesn't tell whom an item means; the type that comes with it decides which of the
  // two lookups below counts. A place that nobody has filled has no `uid` and is read as '0'.
  const { id, type } = Api.getPeerFromUniqueId(item.uid || '0')
  const isGroup = type === 'group'
  // A person and a group may have the same number.
  const { data: user } = useEntity(id, 'user', !isGroup && id !== 0)
  // Both lookups are called on every render, as hooks must be, and the last argument says which
  // one applies.
  const { data: group } = useEntity(id, 'group', isGroup)
  const name = isGroup ? group?.name : user?.completeName
  const shown = isGroup ? group : user
  // Locked by the item's own id, so one entry waiting for its removal doesn't block the others.
  const isLocked = usePending(item.rid) === 'delete'
  // Draws nothing as long as the person or group, or its name, is missing. This has to stay below
  // the hooks, whose number and order may not change between renders.
  if (!name || !shown) return null
  return (
    <button
      type="button"
      disabled={isLocked}
      onClick={() => attempt(openPeer(item.uid))}
      data-testid="showcase-listItem"
      className={cx(
        'flex shrink-0 cursor-pointer items-center gap-2.5 rounded-2xl p-2.5 transition-colors hover:bg-background-backgroundDark disabled:opacity-50',
        className,
      )}
    >
      <PeerAvatar size="lg" src={shown.avatar} name={name} placeholder={shown.placeholder} {...(isGroup && { isGroup, gid: id })} />
      <span className="line-clamp-2 max-w-full text-sm text-typo-primary leading-5 [overflow-wrap:anywhere]" dir="auto">
        <EmojiText text={name} />
      </span>
    </button>
  )
}
