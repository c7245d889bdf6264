import { useMemo } from 'react'
import { amended, type Change, lostWords, type Whole } from '../../app/features/settings'
import { useKept } from '../kit/components/fields/draft'

/**
 * What somebody changes in a setting that holds more than one thing, such as the questions of an exam. It shows what others save meanwhile,
 * also where he had decided something else: that is his to decide again.
 */
export function useChanges<Value>(stored: Value, whole: Pick<Whole<Value>, 'field' | 'said'>) {
  const [changes, setChanges] = useKept<readonly Change<Value>[]>('changes', [])
  const value = useMemo(() => amended(whole.field, stored, changes), [whole, stored, changes])
  const hasChanges = useMemo(
    () => whole.field.diff(stored, value) !== undefined || lostWords(whole, changes, value).length > 0,
    [whole, stored, value, changes],
  )
  /** `from`: what he saw, where that is older than the value. */
  const change = (to: Value, from = value) =>
    setChanges((before) => {
      const last = before.at(-1)
      return last && whole.field.diff(last.to, from) === undefined
        ? [...before.slice(0, -1), { from: last.from, to }]
        : [...before, { from, to }]
    })
  return { value, change, changes, hasChanges }
}

/** The rows with a new or changed one, and the same as whoever changed it saw them, for `change`. */
export function withRow<Row>(rows: readonly Row[], key: keyof Row, row: Row, seen?: Row): [to: readonly Row[], from: readonly Row[]] {
  const from = rows.map((one) => (one[key] === seen?.[key] ? seen : one))
  const isThere = from.some((one) => one[key] === row[key])
  return [isThere ? from.map((one) => (one[key] === row[key] ? row : one)) : [...from, row], from]
}
