/*
 * Draws the fieldset in which a task is tied to another one, with the details of that tie below.
 * It keeps no state of its own: what it shows is read from `form`, and each change goes back
 * through `set`. The choice of the related task leads the rest: the detail fields are drawn only
 * while `relatedTaskId` is set, and taking it away clears them too.
 */
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { useName } from '../../../ui/elements/use-name'
import { CountField } from '../../../ui/kit/components/fields/NumberField'
import { Select } from '../../../ui/kit/components/fields/Select'
import { TaskRelationshipType, withDescendants } from '../dependencies'
import { type CompiledTask, isConfidentialProjectGroup } from '../model'
import type { TaskForm } from '../task-fields'

const TEXTS = 'modal.editTask.relationships.'
const NONE = ''

/**
 * The select lists them in this order; `TEXTS` goes before each `textId` to make the full message
 * id.
 */
const TYPES = [
  { id: TaskRelationshipType.START_START, textId: 'startStart' },
  { id: TaskRelationshipType.END_END, textId: 'endEnd' },
  { id: TaskRelationshipType.START_END, textId: 'startEnd' },
] as const
/**
 * The place in this list is the number kept as `timeRelationshipType`: 0 for `offsetNegative`, 1
 * for `offsetPositive`. Changing the order would turn round the offsets of tasks already stored.
 */
const DIRECTIONS = ['offsetNegative', 'offsetPositive'] as const

/** The task that this one follows, and how. */
export function TaskRelationshipsPanel({
  group,
  form,
  set,
  taskId,
  tasks,
  disabled,
}: {
  group: JsGroup
  form: TaskForm
  set: <Name extends keyof TaskForm>(name: Name, value: TaskForm[Name]) => void
  taskId: string | undefined
  tasks: readonly CompiledTask[]
  disabled: boolean
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id: TEXTS + id })
  const named = useName()
  // Following a task that itself hangs on this one would close a circle, so those aren't offered.
  // Without a `taskId` nothing can hang on it yet, and every task stays in the choice.
  const excluded = taskId ? withDescendants(taskId, tasks) : new Set<string>()
  // Two people may have let two tasks follow each other at once: the chosen one stands there, so that it can be taken away.
  const candidates = tasks.filter(({ rid }) => !excluded.has(rid) || rid === form.relatedTaskId)
  const parent = form.relatedTaskId
  const options = [{ id: NONE, label: text('noParent') }, ...candidates.map(({ rid, title }) => ({ id: rid, label: title }))]
  // Hidden from this person, or still to come with the archive.
  if (parent && !candidates.some(({ rid }) => rid === parent))
    options.push({ id: parent, label: isConfidentialProjectGroup(group) ? named('confidential') : '…' })
  // A type chosen earlier survives a change of the related task; without one, START_START is
  // written, so that the form holds what the select below already shows. Taking the task away sets
  // all four details to null, or an offset would outlive the tie it belonged to.
  const choose = (parent: string | null) => {
    set('relatedTaskId', parent || null)
    if (parent) set('relationshipType', form.relationshipType ?? TaskRelationshipType.START_START)
    else
      for (const name of ['relationshipType', 'timeRelationshipType', 'timeRelationshipDuration', 'approximateTime'] as const)
        set(name, null)
  }
  const days = (name: 'timeRelationshipDuration' | 'approximateTime', textId: string) => (
    <CountField label={text(textId)} value={form[name]} onChange={(days) => set(name, days)} maxDigits={5} disabled={disabled} />
  )
  return (
    <fieldset className="rounded-xl border border-dividerBorder px-4 pt-2">
      <legend className="px-1 text-typo-secondary text-xs">{text('title')}</legend>
      <Select
        label={text('relatedTask')}
        value={parent ?? NONE}
        onChange={choose}
        disabled={disabled}
        options={options}
        testId="task-parent"
      />
      {parent && (
        <div className="grid grid-cols-1 gap-x-3 tablet:grid-cols-2">
          <Select<number>
            label={text('relationshipType')}
            value={form.relationshipType ?? TaskRelationshipType.START_START}
            onChange={(type) => set('relationshipType', type)}
            disabled={disabled}
            options={TYPES.map(({ id, textId }) => ({ id, label: text(textId) }))}
          />
          {days('approximateTime', 'taskApproximateTime')}
          <Select<number>
            label={text('timeRelationshipType')}
            value={form.timeRelationshipType ?? 0}
            onChange={(type) => set('timeRelationshipType', type)}
            disabled={disabled}
            options={DIRECTIONS.map((textId, id) => ({ id, label: text(textId) }))}
          />
          {days('timeRelationshipDuration', 'timeRelationshipDuration')}
        </div>
      )}
    </fieldset>
  )
}
