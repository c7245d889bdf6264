import { useIntl } from 'react-intl'
import { CountField } from '../../../ui/kit/components/fields/NumberField'
import { Select } from '../../../ui/kit/components/fields/Select'
import { TaskRelationshipType, withDescendants } from '../dependencies'
import type { CompiledTask } from '../model'
import type { TaskForm } from '../task-fields'

const TEXTS = 'modal.editTask.relationships.'
const NONE = ''

const TYPES = [
  { id: TaskRelationshipType.START_START, textId: 'startStart' },
  { id: TaskRelationshipType.END_END, textId: 'endEnd' },
  { id: TaskRelationshipType.START_END, textId: 'startEnd' },
] as const
const DIRECTIONS = ['offsetNegative', 'offsetPositive'] as const

/** The task that this one follows, and how. */
export function TaskRelationshipsPanel({
  form,
  set,
  taskId,
  tasks,
  disabled,
}: {
  form: TaskForm
  set: <Name extends keyof TaskForm>(name: Name, value: TaskForm[Name]) => void
  taskId: string | undefined
  tasks: readonly CompiledTask[]
  disabled: boolean
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id: TEXTS + id })
  const excluded = taskId ? withDescendants(taskId, tasks) : new Set<string>()
  // Two people may have let two tasks follow each other at once: the chosen one stands there, so that it can be taken away.
  const candidates = tasks.filter(({ rid }) => !excluded.has(rid) || rid === form.relatedTaskId)
  const hasParent = candidates.some(({ rid }) => rid === form.relatedTaskId)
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
        value={hasParent ? form.relatedTaskId : NONE}
        onChange={choose}
        disabled={disabled}
        options={[{ id: NONE, label: text('noParent') }, ...candidates.map(({ rid, title }) => ({ id: rid, label: title }))]}
        testId="task-parent"
      />
      {hasParent && (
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
