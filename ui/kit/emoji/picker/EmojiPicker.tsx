/*
 * Shows the emoji catalogue as a scrolling grid under a strip of category buttons. The outer
 * component takes the catalogue from memory or loads it, with a busy screen and a retry in
 * between, and only then mounts the grid. The grid cuts each category into a title row and rows of
 * cells, as many as its measured width holds, and gives them to a virtual list as one flat array.
 * The start heights summed from those same rows drive both the jump to a category and the mark on
 * the active one.
 */
import { type KeyboardEvent, memo, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { FormattedMessage, useIntl } from 'react-intl'
import { UiStore } from '../../../../app/frame/ui'
import { useSelected } from '../../../../app/state'
import type { Emoji, EmojiCategory, EmojiData } from '../../../../emoji-data/expand'
import { cx } from '../../components/cx'
import { EmptyScreen } from '../../components/EmptyScreen'
import { VirtualList, type VirtualListHandle } from '../../components/VirtualList'
import { textScale } from '../../hooks/layout'
import * as icons from '../../icons'
import { useKitTexts } from '../../texts'
import { loadCatalogue, loadedCatalogue } from '../catalogue'
import { EmojiButton, pressInPlace } from '../EmojiButton'
import { scrollToPlace } from './scroll'

/**
 * Keyed by category id. `recent` is not in the loaded data; Catalogue puts that section in front
 * itself. An id without an entry here would leave the header button with no component to draw.
 */
const ICONS = {
  recent: icons.ClockIcon,
  people: icons.SmileyIcon,
  nature: icons.NatureIcon,
  foods: icons.FoodIcon,
  activity: icons.ActivityIcon,
  places: icons.TravelIcon,
  objects: icons.ObjectsIcon,
  symbols: icons.SymbolsIcon,
  flags: icons.FlagIcon,
}

/**
 * Pixels at text scale 1. Sums over them must be multiplied by `textScale()`, as the column count
 * and `tops` are.
 */
const CELL = 36
const GAP = 4
const TITLE = 32

export interface EmojiPickerProps {
  onSelect: (native: string, id: string) => void
  className?: string
}

/** The catalogue by category, after the emoji that the person used last. */
export function EmojiPicker({ onSelect, className }: EmojiPickerProps) {
  const text = useKitTexts()
  // Passed as an initialiser, so it runs on the first render only: a catalogue that is already
  // loaded shows without the busy screen.
  const [data, setData] = useState(loadedCatalogue)
  const [hasFailed, setFailed] = useState(false)
  useEffect(() => {
    // A failure stops the effect until the retry button clears `hasFailed`. That runs it again,
    // and `loadCatalogue` starts afresh because it drops its promise when the import fails.
    if (data || hasFailed) return
    loadCatalogue().then(setData, (error) => {
      console.warn('The emoji could not be loaded', error)
      setFailed(true)
    })
  }, [data, hasFailed])
  if (data) return <Catalogue data={data} onSelect={onSelect} className={className} />
  if (!hasFailed) return <EmptyScreen isBusy className={className} />
  return (
    <EmptyScreen
      className={className}
      title={text('failed')}
      action={
        <button type="button" className="text-primary" {...pressInPlace(() => setFailed(false))}>
          {text('retry')}
        </button>
      }
    />
  )
}

/** A category's name, or a row of its emoji. */
type Row = { id: string; title: string } | { id: string; emojis: readonly Emoji[] }

/**
 * 32 for a title, 40 for a row of cells, before scaling. The list and `tops` both rely on it, so a
 * change in what a row draws must be matched here.
 */
const heightOf = (row: Row) => ('title' in row ? TITLE : CELL + GAP)

function rowsOf({ id, name, emojis }: EmojiCategory, data: EmojiData, perRow: number): Row[] {
  // Ids that the catalogue does not know are dropped before the cut, so they leave no holes in a
  // row.
  const known = emojis.map((one) => data.emojis.get(one)).filter((emoji) => emoji !== undefined)
  const rows: Row[] = [{ id, title: name }]
  // With 20 known emoji and 8 per row this adds `-0`, `-8` and `-16` to the id, the last row
  // holding 4. The offset keeps the keys unique within a category.
  for (let from = 0; from < known.length; from += perRow) rows.push({ id: `${id}-${from}`, emojis: known.slice(from, from + perRow) })
  return rows
}

function Catalogue({ data, onSelect, className }: EmojiPickerProps & { data: EmojiData }) {
  const intl = useIntl()
  const text = useKitTexts()
  // Taken once: the first section must not grow under the pointer while emoji are chosen.
  const recent = useSelected(UiStore, (ui) => ui.recentEmojis)
  const [first] = useState(recent)
  const categories = useMemo<EmojiCategory[]>(
    () => [...(first.length > 0 ? [{ id: 'recent', name: 'recent', emojis: first }] : []), ...data.categories],
    [data, first],
  )
  const area = useRef<HTMLDivElement>(null)
  const list = useRef<VirtualListHandle>(null)
  const [perRow, setPerRow] = useState(8)
  // Index into `categories`. Scrolling sets it to the last category that starts no lower than one
  // title height below the top edge; with starts 0 and 152, a scroll of 120 already picks the
  // second.
  const [active, setActive] = useState(0)
  useLayoutEffect(() => {
    const element = area.current!
    // At scale 1 a width of 400 gives 372 / 38, so 9 columns. There are never fewer than 4, which
    // also keeps the step in `rowsOf` above zero before the area has a width.
    const measure = () => setPerRow(Math.max(4, Math.floor((element.clientWidth - 28) / (textScale() * CELL + 2))))
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  const { rows, tops } = useMemo(() => {
    const parts = categories.map((category) => rowsOf(category, data, perRow))
    let top = 0
    // `tops[i]` is where category i begins in the scrolled content, in scaled pixels. At scale 1 a
    // first category of 20 emoji in rows of 8 takes 32 + 3 × 40, so the second begins at 152.
    const tops = parts.map((part) => {
      const start = top
      for (const row of part) top += textScale() * heightOf(row)
      return start
    })
    return { rows: parts.flat(), tops }
  }, [categories, data, perRow])

  return (
    <div className={cx('EmojiPicker flex min-h-0 flex-col', className)}>
      <div className="EmojiPicker-header no-scrollbar flex h-12 shrink-0 items-center justify-between overflow-x-auto border-dividerBorder border-b px-2">
        {categories.map(({ id, name }, index) => {
          const Drawing = ICONS[id as keyof typeof ICONS]
          return (
            <button
              key={id}
              type="button"
              aria-label={intl.formatMessage({ id: `emoji.categories.${name.toLowerCase()}` })}
              aria-current={index === active}
              className="symbol-set-button flex size-9 shrink-0 items-center justify-center rounded-lg hover:bg-background-backgroundLight"
              {...pressInPlace(() => scrollToPlace(list.current!.element!, tops[index]!))}
            >
              <Drawing color={index === active ? 'primary' : 'secondary'} className="w-5.5" />
            </button>
          )
        })}
      </div>
      {/* One stop for the Tab key; the arrow keys move between the emoji. */}
      <div
        ref={area}
        role="toolbar"
        aria-label={text('emoji')}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: its buttons take the focus from here
        tabIndex={0}
        onKeyDownCapture={moveFocus}
        className="EmojiPicker-main flex min-h-0 flex-1 outline-offset-[-2px]"
      >
        <VirtualList
          ref={list}
          items={rows}
          keyOf={({ id }) => id}
          rowHeight={heightOf}
          // Each emoji is a picture to load: only a few rows ahead.
          margin={2 * CELL}
          onScroll={(top) =>
            setActive(
              Math.max(
                0,
                tops.findLastIndex((start) => start <= top + TITLE),
              ),
            )
          }
        >
          {(row) =>
            'title' in row ? (
              <h3
                dir="auto"
                data-testid={`emoji-category-${row.id}`}
                className="flex h-full items-center px-3 font-medium text-typo-secondary text-xs"
              >
                <FormattedMessage id={`emoji.categories.${row.title.toLowerCase()}`} />
              </h3>
            ) : (
              <EmojiRow emojis={row.emojis} perRow={perRow} onSelect={onSelect} />
            )
          }
        </VirtualList>
      </div>
    </div>
  )
}

/**
 * The rows are memoised in Catalogue, so a change of the active category while scrolling leaves
 * this untouched, provided the caller's `onSelect` stays the same function. The columns are fixed
 * by `perRow`, not by the number of emoji, so a short last row still lines up with those above.
 */
const EmojiRow = memo(function EmojiRow({
  emojis,
  perRow,
  onSelect,
}: {
  emojis: readonly Emoji[]
  perRow: number
  onSelect: EmojiPickerProps['onSelect']
}) {
  return (
    <div className="grid justify-between px-2" style={{ gridTemplateColumns: `repeat(${perRow}, ${CELL / 16}rem)` }}>
      {emojis.map((emoji) => (
        <EmojiButton key={emoji.id} emoji={emoji} onClick={onSelect} tabIndex={-1} />
      ))}
    </div>
  )
})

/** Arrow keys go from cell to cell; up and down keep to the column. */
function moveFocus(event: KeyboardEvent<HTMLDivElement>) {
  if (!event.key.startsWith('Arrow')) return
  // Without this the arrow would also scroll the list under the moving focus.
  event.preventDefault()
  event.stopPropagation()
  // Only cells that are in the document at this moment, in reading order; the virtual list need
  // not have all rows there.
  const cells = [...event.currentTarget.querySelectorAll<HTMLElement>('.EmojiButton')]
  const index = cells.indexOf(document.activeElement as HTMLElement)
  const isForward =
    event.key === 'ArrowDown' || event.key === (getComputedStyle(event.currentTarget).direction === 'rtl' ? 'ArrowLeft' : 'ArrowRight')
  const current = cells[index]
  // When the toolbar itself has the focus the index is -1, and the first cell takes it.
  if (!current) return cells[0]?.focus()
  if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') return cells[index + (isForward ? 1 : -1)]?.focus()
  // A line is the parent of its cells, so title rows are skipped and up or down crosses from one
  // category into the next.
  const lines = [...new Set(cells.map((cell) => cell.parentElement!))]
  const column = [...current.parentElement!.children].indexOf(current)
  const line = lines[lines.indexOf(current.parentElement!) + (isForward ? 1 : -1)]
  // From column 6 into a line of 4 cells the focus lands on the last one, index 3. Past the first
  // or last line there is no target and the focus stays.
  const target = line?.children[Math.min(column, line.children.length - 1)]
  if (target instanceof HTMLElement) target.focus()
}
