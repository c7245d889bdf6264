/*
 * Edits a table answer, which is stored as JSON text of rows, each a list of tagged cells.
 * `TableField` shows the rows through `TableView` and opens `FormTableModal` for one row at a
 * time. The modal keeps its own values, turns them into cells on saving and hands the finished row
 * back, and only then is the whole table written through `onChange`. Because the form can change
 * while a row is open, refs hold the latest rows and columns, and typed text that loses its column
 * or table is reported.
 */
import { useContext, useEffect, useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { holdFile } from '../../../app/features/held-files'
import { tellDeleted } from '../../../app/refusals'
import { equal } from '../../../app/state'
import { Button } from '../../kit/components/Button'
import { cx } from '../../kit/components/cx'
import { DialogContext, useKept } from '../../kit/components/fields/draft'
import { FieldFrame, useField } from '../../kit/components/fields/field'
import { IconButton } from '../../kit/components/IconButton'
import { LongList } from '../../kit/components/LongList'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { AddIcon, DeleteIcon, EditIcon } from '../../kit/icons'
import { useSaving } from '../use-saving'
import { AnswerText } from './AnswerText'
import { filledIn } from './answer-words'
import {
  type Cell,
  FILE_TYPES,
  type FieldValue,
  type FormElement,
  parseStoredValue,
  readElements,
  readRows,
  toStoredValue,
} from './element'
import { type AnswerProps, FormField } from './FormField'
import { fatesIn } from './fates'
import { useGoneFields } from './gone-fields'
import { useFormPlace } from './place'
import { problemOf } from './rules'

/**
 * Cells are found by tag and not by position. A row may lack cells for some columns and hold cells
 * for columns that no longer exist.
 */
type Row = readonly Cell[]

/** Rows of the same columns, each filled in a dialog of its own. */
export function TableField({ element, value, onChange, ...props }: AnswerProps) {
  const intl = useIntl()
  const { frame, leave } = useField({ ...props, value })
  const rows = readRows(value)
  // Parsed again only when the schema text changes, so the memoized work in the modal that depends
  // on `columns` isn't redone at each render.
  const columns = useMemo(() => readElements(element.schema), [element.schema])
  // Null means no dialog, an empty object a new row, and an object with `row` an existing one to
  // edit.
  const [editing, setEditing] = useKept<{ row?: Row } | null>(`row ${element.tag}`, null)
  const [removed, setRemoved] = useState<{ row: Row; at: number } | null>(null)
  const save = (next: readonly Row[]) => onChange(JSON.stringify(next))
  const latest = useRef({ rows, save })
  // Renewed at each render, because `onSave` may run long after the render that created it, and
  // would otherwise write back an outdated list.
  latest.current = { rows, save }
  return (
    <FieldFrame {...frame}>
      <TableView
        columns={columns}
        rows={rows}
        actions={(index) => (
          <span className="flex justify-end">
            <IconButton
              size="small"
              aria-label={intl.formatMessage({ id: 'button.edit' })}
              disabled={props.disabled}
              onPress={() => setEditing({ row: rows[index]! })}
            >
              <EditIcon fontSize="small" color="secondary" />
            </IconButton>
            <IconButton
              size="small"
              aria-label={intl.formatMessage({ id: 'button.delete' })}
              disabled={props.disabled}
              onPress={() => {
                // Only the last deleted row can be brought back, as a second deletion overwrites
                // this one.
                setRemoved({ row: rows[index]!, at: index })
                save(rows.toSpliced(index, 1))
              }}
            >
              <DeleteIcon fontSize="small" color="error" />
            </IconButton>
          </span>
        )}
      />
      <div className="mt-3 flex flex-wrap justify-center gap-2">
        <Button
          variant="outlined"
          startIcon={<AddIcon className="w-5" />}
          disabled={props.disabled || columns.length === 0}
          onPress={() => setEditing({})}
          data-testid={props.testId}
        >
          {intl.formatMessage({ id: 'form.addNewRow' })}
        </Button>
        {removed && !props.disabled && (
          <Button
            onPress={() => {
              // The row returns to its old index: deleting B from [A, B, C] leaves [A, C], and
              // inserting at 1 restores the order. If the table has become shorter than that
              // index, the row goes to the end.
              save(rows.toSpliced(removed.at, 0, removed.row))
              setRemoved(null)
            }}
            data-testid="form-table-undo"
          >
            {intl.formatMessage({ id: 'form.undoRemovedRow' })}
          </Button>
        )}
      </div>
      {editing && (
        <FormTableModal
          name={`cells ${element.tag}`}
          title={props.label ?? ''}
          columns={columns}
          row={editing.row ?? null}
          onClose={() => {
            leave()
            setEditing(null)
          }}
          onSave={(row) => {
            // Others may have added and removed rows meanwhile, also while its files were sent.
            const { rows, save } = latest.current
            // The row is looked up by content, since its index may have shifted: if B is edited in
            // [A, B] and X is put in front meanwhile, B is replaced at index 2. A new row, or one
            // that was changed or removed meanwhile, isn't found and is appended. Of several equal
            // rows, the first is replaced.
            const place = rows.findIndex((one) => equal(one, editing.row))
            save(place < 0 ? [...rows, row] : rows.toSpliced(place, 1, row))
          }}
        />
      )}
    </FieldFrame>
  )
}

/** Stays in sight where the table is wider than its place, and shows that there is more. */
const STICKY = 'sticky end-0 shadow-[0_0_6px_rgb(0_0_0/0.12)]'

/** The rows of a table as they stand. */
export function TableView({
  columns,
  rows,
  actions,
}: {
  columns: readonly FormElement[]
  rows: readonly Row[]
  actions?: (index: number) => React.ReactNode
}) {
  // A table is as long as its cells, not as its rows.
  const most = Math.ceil(Math.min(500, 2500 / columns.length))
  // Up to five columns allow the full 500 rows at a time, while ten allow 250. No columns also
  // give 500, since 2500 / 0 is Infinity.
  return (
    <LongList items={rows} first={most} more={most}>
      {(shown) => (
        <div className="overflow-x-auto rounded-xl border border-dividerBorder">
          <table className="w-full text-start text-sm text-typo-primary">
            <thead>
              <tr className="bg-background-backgroundLight text-typo-secondary text-xs">
                {columns.map(({ tag, title }) => (
                  <th key={tag} className="whitespace-nowrap px-3 py-2.5 text-start font-medium">
                    {title}
                  </th>
                ))}
                {actions && <th className={cx('w-20 bg-background-backgroundLight', STICKY)} />}
              </tr>
            </thead>
            <tbody>
              {shown.map((row, index) => (
                <tr key={index} className="border-dividerBorder border-t">
                  {columns.map((column) => (
                    <td key={column.tag} className="px-3 py-2">
                      {/* Words and pictures keep their size, however many columns there are. */}
                      <div className="min-w-24 [&_li]:size-16 [&_ul]:flex [&_ul]:flex-wrap">
                        <AnswerText element={column} value={row.find(({ tag }) => tag === column.tag)?.value ?? ''} />
                      </div>
                    </td>
                  ))}
                  {actions && <td className={cx('bg-background-backgroundPaper px-1', STICKY)}>{actions(index)}</td>}
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )}
    </LongList>
  )
}

/**
 * Files of a row get their ids when the row is done, so that its cells can name them. Whoever saves the table sends them (`sendHeldFiles`). A
 * single one stands in its cell as its bare id.
 */
async function toCell({ tag, type }: FormElement, value: FieldValue): Promise<Cell> {
  if (!FILE_TYPES.includes(type) || !Array.isArray(value)) return { tag, value: toStoredValue(value, type) }
  const name = async (file: File) => {
    const { rid, kept } = holdFile(file)
    // The id is handed out only once the file has been kept. If that fails, the whole row fails to
    // save, so no cell names a file that isn't there.
    await kept
    return rid
  }
  // Answers that aren't `File` objects are ids already and pass through. The order of the files is
  // preserved, whichever is kept first.
  const rids = await Promise.all(value.map((answer) => (answer instanceof File ? name(answer) : answer)))
  return { tag, value: rids.length === 1 ? String(rids[0]) : toStoredValue(rids, type) }
}

/** A table may be taken away while somebody fills in a row of it: what was typed is shown once more. Whoever closes the row calls what this gives. */
function useGoneTable(columns: readonly FormElement[], typed: Readonly<Record<string, FieldValue>>): () => void {
  const dialog = useContext(DialogContext)
  // The cleanup below belongs to an earlier render, so it reads the last columns and typed values
  // from here.
  const latest = useRef({ columns, typed })
  latest.current = { columns, typed }
  const isLeft = useRef(false)
  useEffect(
    () => () => {
      const { columns, typed } = latest.current
      // Runs when the row disappears. Nothing is told if the row was closed on purpose, or if the
      // dialog around it is absent or no longer live.
      if (!isLeft.current && dialog?.isLive?.()) tellDeleted(filledIn(columns, typed))
    },
    [dialog],
  )
  return () => {
    // A ref takes effect at once, where state would wait for another render and come too late for
    // the cleanup.
    isLeft.current = true
  }
}

function FormTableModal({
  name,
  title,
  columns,
  row,
  onClose: close,
  onSave,
}: {
  /** Under which it is kept. */
  name: string
  title: string
  columns: readonly FormElement[]
  /** Null for a new one. */
  row: Row | null
  onClose: () => void
  onSave: (row: Row) => void
}) {
  // The starting values, fixed for as long as the row is open. They are what later values are
  // compared with to find unsaved changes, typed answers and untouched cells, so they mustn't
  // follow changes in `columns`.
  const [first] = useState<Record<string, FieldValue>>(() =>
    Object.fromEntries(
      columns.map((column) => {
        // A row from before there was this column says nothing there.
        const value = row ? row.find(({ tag }) => tag === column.tag)?.value : column.defaultValue
        return [column.tag, parseStoredValue(value, column)]
      }),
    ),
  )
  const [values, setValues] = useKept(name, first)
  const [isTried, setTried] = useState(false)
  const { isForeign = false } = useFormPlace()
  const fateOf = useMemo(() => fatesIn(columns), [columns])
  // Only columns whose fate is "asked" can block saving. For an existing row its starting values
  // are passed along as what was there before; for a new one that is null.
  const isAsked = (column: FormElement) => fateOf(column, { answers: values, before: row && first, isForeign }) === 'asked'
  // Defaults and stored values that nobody altered don't count as typed, so they aren't reported
  // when their column goes.
  const typed = useMemo(
    () => Object.fromEntries(Object.entries(values).filter(([tag, value]) => !equal(value, first[tag]))),
    [values, first],
  )
  useGoneFields(columns, typed)
  const leave = useGoneTable(columns, typed)
  const onClose = () => {
    // Must come before `close`, because closing removes this component and its cleanup would then
    // report the values as lost. Saving ends here too, through `useSaving`.
    leave()
    close()
  }
  const { isBusy, save } = useSaving(onClose)
  const saveRow = async () => {
    const cells = columns.map(async (column): Promise<readonly Cell[]> => {
      const value = values[column.tag]
      // For a new row this is undefined, so its defaults are written as cells even if nobody
      // touched them.
      const held = row?.filter(({ tag }) => tag === column.tag)
      // What nobody has touched stays as it was written, also where the column was of another type then.
      if (held?.length && equal(value, first[column.tag])) return held
      // An empty text, an empty list or null leaves no cell at all, so clearing an answer removes
      // its cell from the row.
      return value?.length ? [await toCell(column, value)] : []
    })
    // Cells of columns that are gone stay as they are.
    const others = (row ?? []).filter(({ tag }) => !columns.some((column) => column.tag === tag))
    // Waits for all cells, including files still being kept, before the table changes. The cells
    // follow the order of the columns, and those of columns that are gone come last.
    onSave([...(await Promise.all(cells)).flat(), ...others])
  }
  const submit = () => {
    // Set before the check, so that when a problem stops the save, the fields show what is wrong.
    setTried(true)
    if (!columns.some((column) => isAsked(column) && problemOf(column, values[column.tag] ?? null))) void save(saveRow)
  }
  return (
    <ModalFrame
      onClose={onClose}
      hasChanges={!equal(values, first)}
      isPart
      width="xs"
      title={title}
      onSubmit={submit}
      submitTextId="button.save"
      isBusy={isBusy}
      testId="form-table-row"
    >
      {columns.map((column, index) => (
        <FormField
          key={column.tag}
          element={column}
          value={values[column.tag] ?? null}
          onChange={(value) => setValues((before) => ({ ...before, [column.tag]: value }))}
          showError={isTried}
          isAsked={isAsked(column)}
          autoFocus={index === 0}
          disabled={isBusy}
        />
      ))}
    </ModalFrame>
  )
}
