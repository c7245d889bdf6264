/*
 * Shows a row of selects in which each level offers the children of the choice above it, and reads
 * a stored chain back as names. The answer is a JSON list of ids from the top level down, and
 * useCascade gives both components their rows. A new choice keeps the levels above it, drops those
 * below and goes out through `onChange`; the field holds no answer itself.
 */
import { Fragment, useEffect } from 'react'
import { FormattedMessage, useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { FieldFrame, useField } from '../../kit/components/fields/field'
import { Select } from '../../kit/components/fields/Select'
import { Spinner } from '../../kit/components/Spinner'
import { type CascadeRow, useCascade } from './cascade'
import { type FormElement, readCascadeLevels, readList } from './element'
import type { AnswerProps } from './FormField'
import { GoneOption } from './GoneOption'

type Id = string | number

/**
 * Compared as text, because the same id may be a number on one side and a string on the other.
 */
const nameOf = (rows: readonly CascadeRow[], id: Id) => rows.find((row) => String(row.id) === String(id))?.name

const readIds = (value: unknown): Id[] => readList(value) as Id[]

/** A chain of choices from a list that the form's author publishes. */
export function CascadeField({
  element,
  value,
  onChange,
  onLack,
  ...props
}: AnswerProps & { onLack?: ((isLacking: boolean) => void) | undefined }) {
  const intl = useIntl()
  const { childrenOf, all, isLoading, problem } = useCascade(element)
  // A problem with the list takes the place of the form's own error, and is shown without waiting
  // for `showError`.
  const { frame } = useField({
    ...props,
    value,
    error: problem ? intl.formatMessage({ id: `form.errors.cascade.${problem}` }) : props.error,
    showError: props.showError || problem !== null,
  })
  const chosen = readIds(value)
  const levels = readCascadeLevels(element)
  // The top level takes the rows under null, and a lower one offers nothing until the level above
  // it is chosen. With [3] chosen, level 1 offers the children of 3 and level 2 is empty.
  const optionsOf = (level: number) =>
    level > 0 && chosen[level - 1] === undefined ? [] : childrenOf(level === 0 ? null : chosen[level - 1]!)
  // A branch without children ends the chain.
  const lacksOne = Boolean(props.required) && levels.some((_, level) => optionsOf(level).length > 0 && chosen[level] === undefined)
  // biome-ignore lint/correctness/useExhaustiveDependencies: told when it changes, whoever listens
  useEffect(() => onLack?.(lacksOne), [lacksOne])
  return (
    <FieldFrame {...frame}>
      <div className="grid gap-x-3 rounded-xl border border-dividerBorder px-4 pt-4 tablet:grid-cols-2">
        {levels.map(({ name }, level) => {
          const options = optionsOf(level)
          // Nothing counts as gone while `all` is empty, or each stored choice would look deleted
          // during loading. Only this level's options are searched, so a row that now lies under
          // another parent is gone here too.
          const isGone = chosen[level] !== undefined && all.length > 0 && !options.some(({ id }) => String(id) === String(chosen[level]))
          // Goes in as an option so that the select has a label for the value it still holds.
          const gone = isGone ? [{ id: String(chosen[level]), label: capital(intl.formatMessage({ id: 'form.optionGone' })) }] : []
          return (
            <Select
              key={level}
              label={name}
              value={chosen[level] === undefined ? null : String(chosen[level])}
              onChange={(id) => {
                // The option for a gone choice has no row, so picking it changes nothing.
                const row = options.find((one) => String(one.id) === id)
                // With [3, 8, 21] chosen, picking 9 on level 1 gives [3,9]: what was chosen under
                // 8 doesn't belong under 9. The id is taken from the row, which keeps a number a
                // number.
                if (row) onChange(JSON.stringify([...chosen.slice(0, level), row.id]))
              }}
              options={[...options.map((row) => ({ id: String(row.id), label: row.name })), ...gone]}
              isBusy={isLoading}
              emptyText={intl.formatMessage({ id: 'form.noOption' })}
              disabled={props.disabled || isLoading || problem !== null || (level > 0 && chosen[level - 1] === undefined)}
              error={
                props.required && options.length > 0 && chosen[level] === undefined
                  ? intl.formatMessage({ id: 'formValidation.isRequired' })
                  : null
              }
              showError={props.showError ?? false}
              testId={`${props.testId}-${level}`}
            />
          )
        })}
      </div>
    </FieldFrame>
  )
}

export function CascadeNames({ element, value }: { element: FormElement; value: string }) {
  const { all, isLoading, problem } = useCascade(element)
  if (isLoading) return <Spinner className="size-4" />
  const chosen = readIds(value)
  // Without the list nobody knows its names. What was chosen isn't gone.
  if (all.length === 0 && chosen.length > 0) return problem ? <FormattedMessage id={`form.errors.cascade.${problem}`} /> : '…'
  // One missing id doesn't hide the others: if 8 is gone from [3, 8], the name of 3 still stands
  // before the notice.
  const names = chosen.map((id) => nameOf(all, id) ?? <GoneOption />)
  // For the first name the separator is `false`, which React doesn't draw.
  return names.length > 0 ? names.flatMap((name, at) => [at > 0 && ' - ', <Fragment key={at}>{name}</Fragment>]) : '-'
}
