/*
 * Turns the tasks of a group into the rows of an export, with the headers as the first row.
 * `columnsOf` decides the columns and their order once for a call, and two functions read them in
 * different shapes. `toLines` presses a task into one row and joins lists within a cell, while
 * `toBlocks` spreads lists downwards and lets single values span the rows. A cell may be a plain
 * value, a list or a promise, so both wait for all cells before they lay out a row.
 */
import type { JsGroup } from '../../../api'
import { chosenName } from '../../../app/peers/people'
import { dayHere, formatText } from '../../../app/texts'
import { cellOf } from '../../../ui/elements/form/answer-cell'
import { dateCell, numberCell } from '../../../ui/elements/spreadsheet/cells'
import type { MergedCell, SheetCell } from '../../../ui/elements/spreadsheet/spreadsheet'
import { type ChecklistItem, type CompiledTask, customFields, readChecklist, readCustomValues, shownStatus, specialFields } from '../model'
import { date, TASK_ROWS } from '../task-fields'

// A project as a table: a column for each thing that its tasks hold.

type Text = SheetCell | undefined

interface Column {
  header: string
  /** Several entries stand below each other in a workbook, and one after the other in a text file. */
  cell(task: CompiledTask, place: number): Text | readonly string[] | Promise<SheetCell>
}

/** Fills three columns of a workbook, and one of a text file. */
interface ChecklistColumn {
  header: string
  /**
   * In the same order as the three lists that `toBlocks` makes of the items, or titles and ticks
   * would stand below the wrong header.
   */
  headers: readonly [title: string, checked: string, unchecked: string]
  items(task: CompiledTask): readonly ChecklistItem[]
}

const heading = (name: string) => formatText(`entities.project.exportHeaders.${name}`)

/** Of what is chosen as a day, the time of day says nothing. */
const day = (time: string | undefined): string => (time ? dateCell(dayHere(Number(time))) : '')

/**
 * Per cent with two decimals, as text: 1 of 3 items checked gives "33.33". Without items it stays
 * blank, since dividing by zero would write "NaN".
 */
function checklistProgress(task: CompiledTask): string {
  const items = readChecklist(task.checklist)
  return items.length > 0 ? ((100 * items.filter(({ checked }) => checked).length) / items.length).toFixed(2) : ''
}

const optionHeading = (name: string) => heading(`advancedOptions.${name}`)

const checklistColumns = (): (Column | ChecklistColumn)[] => [
  { header: optionHeading('checkListProgress'), cell: checklistProgress },
  {
    header: optionHeading('checkList'),
    headers: [optionHeading('checklist.title'), optionHeading('checklist.checked'), optionHeading('checklist.unchecked')],
    items: ({ checklist }) => readChecklist(checklist),
  },
]

/**
 * Fixed columns come first, then the optional ones in the order of `TASK_ROWS`, then people,
 * labels and the group's own fields.
 */
function columnsOf(group: JsGroup): (Column | ChecklistColumn)[] {
  const options = specialFields(group)
  const optional = TASK_ROWS.flatMap(([name, { is, option }]): (Column | ChecklistColumn)[] => {
    // A row that hangs on no option is left out here, and so is one whose option this group
    // doesn't have.
    if (!option || !options.has(option)) return []
    if (name === 'checklist') return checklistColumns()
    const cell = (task: CompiledTask) => {
      // The cast covers differently typed properties. What isn't a string passes through
      // untouched, so a missing value ends up blank and a list stays a list.
      const value = task[name] as Text
      if (typeof value !== 'string') return value
      // Compared by identity with the imported `date`, so any other kind of row with a string
      // value is written as a number.
      return is === date ? day(value) : numberCell(value)
    }
    return [{ header: optionHeading(name), cell }]
  })
  return [
    { header: heading('row'), cell: (_, place) => place },
    { header: heading('list'), cell: ({ listName }) => listName ?? formatText('entities.project.temporary') },
    { header: heading('status'), cell: (task) => formatText(`modal.editTask.statuses.${shownStatus(task)}`) },
    { header: heading('task'), cell: ({ title }) => title },
    { header: heading('description'), cell: ({ description }) => description },
    { header: heading('creationDate'), cell: ({ date }) => dateCell(date, ' HH:mm:ss') },
    ...optional,
    { header: heading('assignee'), cell: ({ memberIds }) => memberIds.map(chosenName) },
    { header: heading('labels'), cell: ({ tags }) => tags.map(({ title }) => title) },
    ...customFields(group).flatMap((field) => {
      // Values are stored by tag, so a field without one has nothing to look up. Spreading it
      // again with `tag` keeps the narrowed type inside the closure.
      const { tag, title } = field
      if (!tag) return []
      return [{ header: title, cell: (task: CompiledTask) => cellOf({ ...field, tag }, readCustomValues(task.customFields)[tag] ?? '') }]
    }),
  ]
}

/** One row a task. */
export async function toLines(tasks: readonly CompiledTask[], group: JsGroup): Promise<SheetCell[][]> {
  const columns = columnsOf(group)
  const join = (entries: readonly string[]) => entries.join(' | ')
  const lineOf = (task: CompiledTask, index: number) =>
    Promise.all(
      columns.map(async (column) => {
        // Two items become "Milk ✓ | Bread ✕" in a single cell.
        if ('items' in column) return join(column.items(task).map(({ title, checked }) => `${title} ${checked ? '✓' : '✕'}`))
        // Places count from 1. An undefined cell becomes an empty string, so that the row keeps
        // its length.
        const cell = (await column.cell(task, index + 1)) ?? ''
        return typeof cell === 'object' ? join(cell) : cell
      }),
    )
  return [columns.map(({ header }) => header), ...(await Promise.all(tasks.map(lineOf)))]
}

/** As many rows a task as its longest list has entries. All else reaches over them. */
export async function toBlocks(tasks: readonly CompiledTask[], group: JsGroup): Promise<(SheetCell | MergedCell | null)[][]> {
  const columns = columnsOf(group)
  const blockOf = async (task: CompiledTask, index: number) => {
    // Plain values and promises may be mixed here, and the order of the columns is kept whichever
    // finishes first.
    const cells = await Promise.all(
      columns.flatMap((column): ReturnType<Column['cell']>[] => {
        if (!('items' in column)) return [column.cell(task, index + 1)]
        const items = column.items(task)
        return [
          items.map(({ title }) => title),
          items.map(({ checked }) => (checked ? '✓' : '')),
          items.map(({ checked }) => (checked ? '' : '✕')),
        ]
      }),
    )
    // With three labels and two assignees a task takes 3 rows. The 1 keeps a row for a task whose
    // lists are all empty.
    const rows = Math.max(1, ...cells.map((cell) => (typeof cell === 'object' ? cell.length : 1)))
    return Array.from({ length: rows }, (_, row) =>
      cells.map((cell) => {
        // Lists fill from the top and are padded with blanks. A single value stands in the first
        // row with the number of rows it spans, and null marks the places it covers below.
        if (typeof cell === 'object') return cell[row] ?? ''
        return row === 0 ? { value: cell ?? '', rows } : null
      }),
    )
  }
  const blocks = await Promise.all(tasks.map(blockOf))
  return [columns.flatMap((column) => ('items' in column ? column.headers : [column.header])), ...blocks.flat()]
}
