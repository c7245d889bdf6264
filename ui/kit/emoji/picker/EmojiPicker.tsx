import { type KeyboardEvent, memo, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { FormattedMessage, useIntl } from 'react-intl'
import { useAppState } from '../../../../app/state'
import type { EmojiCategory, EmojiData } from '../../../../emoji-data/expand'
import '../../../../app/frame/ui'
import { cx } from '../../components/cx'
import { EmptyScreen } from '../../components/EmptyScreen'
import * as icons from '../../icons'
import { useKitTexts } from '../../texts'
import { loadCatalogue, loadedCatalogue } from '../catalogue'
import { EmojiButton, pressInPlace } from '../EmojiButton'
import { scrollToPlace } from './scroll'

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

const CELL = 36
const GAP = 4
const TITLE = 32

export interface EmojiPickerProps {
  onSelect: (native: string, id: string) => void
  className?: string
}

/** The catalogue by category, the person's own most recent emoji first. */
export function EmojiPicker({ onSelect, className }: EmojiPickerProps) {
  const text = useKitTexts()
  const [data, setData] = useState(loadedCatalogue)
  const [hasFailed, setFailed] = useState(false)
  useEffect(() => {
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

function Catalogue({ data, onSelect, className }: EmojiPickerProps & { data: EmojiData }) {
  const intl = useIntl()
  const text = useKitTexts()
  // Taken once: the first section must not grow under the pointer while emoji are chosen.
  const recent = useAppState(({ ui }) => ui.recentEmojis)
  const [first] = useState(recent)
  const sections = useMemo<EmojiCategory[]>(
    () => [...(first.length > 0 ? [{ id: 'recent', name: 'recent', emojis: [...first].reverse() }] : []), ...data.categories],
    [data, first],
  )
  const area = useRef<HTMLDivElement>(null)
  const [perRow, setPerRow] = useState(8)
  const [active, setActive] = useState(0)
  useLayoutEffect(() => {
    const element = area.current!
    const measure = () => setPerRow(Math.max(4, Math.floor((element.clientWidth - 16 + GAP) / (CELL + GAP))))
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [])
  const heights = sections.map(({ emojis }) => TITLE + Math.ceil(emojis.length / perRow) * (CELL + GAP))
  const topOf = (index: number) => heights.slice(0, index).reduce((sum, height) => sum + height, 0)
  const onScroll = () => {
    const place = area.current!.scrollTop + TITLE
    const next = heights.findIndex((_, index) => topOf(index + 1) > place)
    if (next >= 0) setActive(next)
  }
  return (
    <div className={cx('EmojiPicker flex min-h-0 flex-col', className)}>
      <div className="EmojiPicker-header no-scrollbar flex h-12 shrink-0 items-center justify-between overflow-x-auto border-dividerBorder border-b px-2">
        {sections.map(({ id, name }, index) => {
          const Drawing = ICONS[id as keyof typeof ICONS]
          return (
            <button
              key={id}
              type="button"
              aria-label={intl.formatMessage({ id: `emoji.categories.${name.toLowerCase()}` })}
              aria-current={index === active}
              className="symbol-set-button flex size-9 shrink-0 items-center justify-center rounded-lg hover:bg-background-backgroundLight"
              {...pressInPlace(() => scrollToPlace(area.current!, topOf(index)))}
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
        onScroll={onScroll}
        onKeyDown={moveFocus}
        className="EmojiPicker-main min-h-0 flex-1 overflow-y-auto px-2 outline-offset-[-2px]"
      >
        {sections.map((section, index) => (
          <section key={section.id} data-testid={`emoji-category-${index}`} style={{ height: heights[index] }}>
            <h3 dir="auto" className="flex items-center px-1 font-medium text-typo-secondary text-xs" style={{ height: TITLE }}>
              <FormattedMessage id={`emoji.categories.${section.name.toLowerCase()}`} />
            </h3>
            {/* Far sections keep their height but draw nothing. */}
            {Math.abs(index - active) <= 1 && <Grid ids={section.emojis} data={data} perRow={perRow} onSelect={onSelect} />}
          </section>
        ))}
      </div>
    </div>
  )
}

const Grid = memo(function Grid({
  ids,
  data,
  perRow,
  onSelect,
}: {
  ids: readonly string[]
  data: EmojiData
  perRow: number
  onSelect: EmojiPickerProps['onSelect']
}) {
  return (
    <div
      className="grid justify-between"
      style={{ gridTemplateColumns: `repeat(${perRow}, ${CELL}px)`, rowGap: GAP }}
      data-per-row={perRow}
    >
      {ids.map((id) => {
        const emoji = data.emojis.get(id)
        return emoji && <EmojiButton key={id} emoji={emoji} onClick={onSelect} tabIndex={-1} />
      })}
    </div>
  )
})

/** Arrow keys go from cell to cell. */
function moveFocus(event: KeyboardEvent<HTMLDivElement>) {
  const cells = [...event.currentTarget.querySelectorAll<HTMLElement>('.EmojiButton')]
  const index = cells.indexOf(document.activeElement as HTMLElement)
  const grid = (cells[Math.max(0, index)]?.parentElement as HTMLElement | null)?.dataset.perRow
  const side = getComputedStyle(event.currentTarget).direction === 'rtl' ? -1 : 1
  const step = { ArrowRight: side, ArrowLeft: -side, ArrowDown: Number(grid), ArrowUp: -Number(grid) }[event.key]
  if (!step) return
  event.preventDefault()
  cells[index < 0 ? 0 : Math.min(cells.length - 1, Math.max(0, index + step))]?.focus()
}
