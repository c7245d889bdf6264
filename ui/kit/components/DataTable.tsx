/*
 * Draws rows from a description of their columns: a head of titles, and below it a virtual list
 * or, without rows, an empty screen. The head and each row are separate grids that share one
 * column template, which keeps the cells under their titles. The caller owns the order: a press on
 * a title only reports the wanted one through `onSort`, and the rows are shown as they come.
 */
import type { ReactNode, Ref } from 'react'
import { ArrowDownIcon, ArrowUpIcon } from '../icons'
import { useKitTexts } from '../texts'
import { cx } from './cx'
import { EmptyScreen } from './EmptyScreen'
import { VirtualList, type VirtualListHandle } from './VirtualList'

export interface Column<Row> {
  /**
   * Has to be unique in the table: it is the key of title and cell, and `sort.column` is compared
   * with it.
   */
  id: string
  title: ReactNode
  /** As a column of a grid: "2fr", "8rem". */
  width?: string
  /** Numbers stand on the right in every language, as their digits run: tens below tens. */
  isNumber?: boolean
  /**
   * Takes effect only where the table has an `onSort`; otherwise the title is plain text.
   */
  isSortable?: boolean
  render: (row: Row) => ReactNode
}

export interface DataTableProps<Row> {
  columns: readonly Column<Row>[]
  rows: readonly Row[]
  keyOf: (row: Row) => string | number
  onOpen?: (row: Row) => void
  /**
   * Only marks the title with an arrow; the rows must arrive in this order already.
   */
  sort?: { column: string; isDescending: boolean }
  onSort?: (sort: { column: string; isDescending: boolean }) => void
  rowHeight?: number
  /**
   * Matters only while there are no rows: the empty screen then gets no text. Rows already there
   * stay as they are.
   */
  isBusy?: boolean
  emptyText?: ReactNode
  onEndReached?: () => void
  /** The least width in px, at the usual size of letters; narrower windows scroll the table sideways. */
  minWidth?: number
  className?: string
  'aria-label'?: string
  /**
   * Reaches the list, so it holds nothing while the table has no rows.
   */
  ref?: Ref<VirtualListHandle>
}

/** A table of any length: its head stays, and only the rows in sight are drawn. */
export function DataTable<Row>({
  columns,
  rows,
  keyOf,
  onOpen,
  sort,
  onSort,
  rowHeight = 48,
  isBusy,
  emptyText,
  onEndReached,
  minWidth = 560,
  className,
  ref,
  ...rest
}: DataTableProps<Row>) {
  const text = useKitTexts()
  // "2fr", no width and "8rem" give "minmax(0, 2fr) minmax(0, 1fr) 8rem". A bare fr column never
  // gets narrower than its content, so a long text would widen it in one row only, and the columns
  // would no longer line up.
  const grid = { gridTemplateColumns: columns.map(({ width = '1fr' }) => (width.endsWith('fr') ? `minmax(0, ${width})` : width)).join(' ') }
  const cell = (column: Column<Row>) => cx('min-w-0 truncate', column.isNumber && 'text-end tabular-nums rtl:text-start')
  return (
    <div className={cx('flex min-h-0 flex-1 flex-col overflow-x-auto', className)}>
      <div className="flex min-h-0 flex-1 flex-col" style={{ minWidth: `${minWidth / 16}rem` }}>
        {/* The rows always have a bar beside them, drawn or not: so the titles know where their columns stand. */}
        <div
          data-cells=""
          className="grid h-10 shrink-0 items-center gap-4 border-dividerBorder border-b ps-4 pe-[calc(1rem+var(--scrollbar-width,0px))] font-medium text-typo-secondary text-xs"
          style={grid}
        >
          {columns.map((column) => {
            // False for all columns without a `sort`. An unsorted title still gets an arrow, but
            // an invisible one, so its room is kept and the title doesn't move when sorting
            // begins.
            const isSorted = sort?.column === column.id
            const Arrow = sort?.isDescending ? ArrowDownIcon : ArrowUpIcon
            if (!column.isSortable || !onSort)
              return (
                <span key={column.id} className={cell(column)}>
                  {column.title}
                </span>
              )
            // A press on the sorted column turns its order round; on another it begins ascending.
            // With "name" ascending, "name" asks for descending, and "size" for "size" ascending.
            return (
              <button
                key={column.id}
                type="button"
                aria-pressed={isSorted}
                onClick={() => onSort({ column: column.id, isDescending: isSorted && !sort.isDescending })}
                className={cx(
                  'flex min-w-0 items-center gap-1 hover:text-typo-primary',
                  column.isNumber && 'flex-row-reverse rtl:flex-row',
                )}
              >
                <span className="truncate">{column.title}</span>
                <Arrow className={cx('w-4', !isSorted && 'invisible')} />
              </button>
            )
          })}
        </div>
        {rows.length === 0 ? (
          <EmptyScreen isBusy={isBusy} text={isBusy ? undefined : (emptyText ?? text('nothingFound'))} />
        ) : (
          <VirtualList
            ref={ref}
            items={rows}
            keyOf={keyOf}
            rowHeight={rowHeight}
            onEndReached={onEndReached}
            className="overflow-y-scroll"
            aria-label={rest['aria-label']}
          >
            {(row) => {
              const cells = columns.map((column) => (
                <span key={column.id} className={cell(column)}>
                  {column.render(row)}
                </span>
              ))
              // Firefox marks no words on a button by itself.
              const look =
                'grid h-full w-full items-center gap-4 border-divider border-b px-4 select-text text-start text-sm text-typo-primary'
              // With `onOpen` the whole row is one button, so `render` shouldn't return buttons or
              // links of its own there.
              return onOpen ? (
                <button
                  type="button"
                  data-cells=""
                  onClick={() => onOpen(row)}
                  className={cx(look, 'hover:bg-background-backgroundLight')}
                  style={grid}
                >
                  {cells}
                </button>
              ) : (
                <div data-cells="" className={look} style={grid}>
                  {cells}
                </div>
              )
            }}
          </VirtualList>
        )}
      </div>
    </div>
  )
}
