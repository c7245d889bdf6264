import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { groupPeer } from '../../../app/peers/peer'
import { formatDateByLocale, localizeDigits } from '../../../app/texts'
import { FormField } from '../../../ui/elements/form/FormField'
import { FormPlaceContext } from '../../../ui/elements/form/place'
import { CheckboxField, SliderField, SwitchField } from '../../../ui/kit/components/fields/choices'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { NumberField } from '../../../ui/kit/components/fields/NumberField'
import { MultiSelect, Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { useEntity } from '../../../ui/kit/hooks/entities'
import { StatusIcon, useStatusName } from '../board/TaskStatusChip'
import {
  type CompiledTask,
  type CustomFieldDefinition,
  DAY_ENDS,
  isConfidentialProjectGroup,
  normalizeColor,
  STORED_STATUSES,
  specialFields,
  type TaskRights,
} from '../model'
import type { Project } from '../use-project'
import { Checklist } from './Checklist'
import { datesFromParent, elementOf, type TaskForm } from './form'
import { PeopleField } from './PeopleField'
import { TaskRelationshipsPanel } from './TaskRelationshipsPanel'

const TEXTS = 'modals.task.'

export interface TaskFieldsProps {
  group: JsGroup
  project: Project
  task: CompiledTask | undefined
  rights: TaskRights
  /** Nothing can be changed: the task lies in the archive. */
  isReadOnly: boolean
  form: TaskForm
  set: <Name extends keyof TaskForm>(name: Name, value: TaskForm[Name]) => void
  customFields: readonly CustomFieldDefinition[]
  showError: boolean
  newItem: string
  onNewItem: (text: string) => void
}

/** All that a task of this project can say. */
export function TaskFields({
  group,
  project,
  task,
  rights,
  isReadOnly,
  form,
  set,
  customFields,
  showError,
  newItem,
  onNewItem,
}: TaskFieldsProps) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const statusName = useStatusName()
  const fields = specialFields(group)
  const isFixed = isReadOnly || !rights.canEdit
  const isOwnersOnly = isReadOnly || !rights.isOwner
  const parent = project.tasks.find(({ RANDOM_ID }) => RANDOM_ID === form.RELATED_TASK_ID)
  const dates = datesFromParent(form, parent)
  /** Whoever can only read isn't shown what nobody filled in. */
  const isShown = (...names: (keyof TaskForm)[]) =>
    !isFixed || names.some((name) => form[name] && !(Array.isArray(form[name]) && form[name].length === 0))
  const fromParent = text('modal.editTask.relationships.calculatedFromParent')

  const isAnswered = ({ tag }: CustomFieldDefinition) => !!tag && !!form.CUSTOM_FIELDS[tag]?.length
  const ownFields = isFixed ? customFields.filter(isAnswered) : customFields

  const byChecklist = form.CHECKLIST.length > 0 && fields.has('checklist') && !fields.has('preferedPercent')
  const progress = byChecklist ? (form.CHECKLIST.filter(({ checked }) => checked).length / form.CHECKLIST.length) * 100 : form.PROGRESS
  const amount = (name: 'WEIGHT' | 'BUDGET' | 'ESTIMATED_TIME' | 'SPENT_TIME', textId: string) => (
    <NumberField
      labelId={TEXTS + textId}
      value={form[name]}
      onChange={(typed) => set(name, typed)}
      stored={String(task?.[name] ?? '')}
      decimals={10}
      {...(name === 'BUDGET' && { groupBy: 3 })}
      disabled={isFixed}
    />
  )
  return (
    <div className="flex flex-col">
      {task && <Origin task={task} />}
      <TextField
        labelId={`${TEXTS}title`}
        value={form.TITLE}
        onChange={(title) => set('TITLE', title)}
        error={form.TITLE.trim() ? null : text(`${TEXTS}errors.title`)}
        showError={showError}
        disabled={isOwnersOnly}
        autoFocus={!task}
        testId="taskModalTitleField"
      />
      <div className="grid grid-cols-1 gap-x-3 tablet:grid-cols-2">
        {fields.has('statusShow') && (
          <Select
            labelId={`${TEXTS}status`}
            value={form.STATUS}
            onChange={(status) => status && set('STATUS', status)}
            disabled={isReadOnly || !rights.canChangeStatus || form.ACCEPTED}
            options={STORED_STATUSES.map((id) => ({
              id,
              label: statusName(id),
              picture: <StatusIcon status={id} />,
            }))}
            testId="form-task-status-Select"
          />
        )}
        {fields.has('taskListShow') && (
          <Select
            labelId={`${TEXTS}taskList`}
            value={form.LIST_ID}
            onChange={(list) => list && set('LIST_ID', list)}
            disabled={isFixed}
            options={project.lists
              .filter(({ IS_ARCHIVED }) => !!IS_ARCHIVED === isReadOnly)
              .map(({ RANDOM_ID, TITLE }) => ({ id: RANDOM_ID, label: TITLE || '—' }))}
            testId="task-list-select"
          />
        )}
      </div>
      {task && group.canEditAdmins && (form.STATUS === 'DONE' || form.STATUS === 'REJECTED') && (
        <SwitchField
          labelId={`${TEXTS}accepted`}
          value={form.ACCEPTED}
          onChange={(isOn) => set('ACCEPTED', isOn)}
          disabled={isReadOnly}
          className="mb-3"
          testId="task-accepted"
        />
      )}
      <PeopleField
        group={group}
        labelId={`${TEXTS}assignees`}
        value={form.MEMBER_USER_IDS}
        onChange={(people) => set('MEMBER_USER_IDS', people)}
        disabled={isOwnersOnly}
        testId="task-assignees"
      />
      <div className="grid grid-cols-1 gap-x-3 tablet:grid-cols-2">
        {fields.has('startDate') && (isShown('START_DATE') || dates.start) && (
          <DateField
            labelId={`${TEXTS}startDate`}
            value={dates.start ?? form.START_DATE}
            onChange={(time) => set('START_DATE', time)}
            hour={8}
            disabled={isFixed || dates.fixesStart}
            hint={dates.fixesStart && fromParent}
          />
        )}
        {fields.has('dueDate') && (isShown('DUE_DATE') || dates.due) && (
          <DateField
            labelId={`${TEXTS}dueDate`}
            value={dates.due ?? form.DUE_DATE}
            onChange={(time) => set('DUE_DATE', time)}
            hour={DAY_ENDS}
            disabled={isOwnersOnly || dates.fixesDue}
            hint={dates.fixesDue && fromParent}
            testId="task-due-date"
          />
        )}
      </div>
      {isShown('DESCRIPTION') && (
        <TextField
          labelId={`${TEXTS}description`}
          value={form.DESCRIPTION}
          onChange={(description) => set('DESCRIPTION', description)}
          lines={3}
          disabled={isFixed}
          testId="task-modal-description-field"
        />
      )}
      {fields.has('checklist') && isShown('CHECKLIST') && (
        <Checklist
          labelId={`${TEXTS}checklist`}
          value={form.CHECKLIST}
          onChange={(items) => set('CHECKLIST', items)}
          disabled={isFixed}
          typed={newItem}
          onType={onNewItem}
        />
      )}
      {fields.has('progress') && (!isFixed || progress > 0) && (
        <SliderField
          labelId={`${TEXTS}progress`}
          value={Math.round(progress)}
          onChange={(value) => set('PROGRESS', value)}
          disabled={isFixed || byChecklist}
        />
      )}
      {project.tags.length > 0 && isShown('TAGS') && (
        <MultiSelect
          labelId={`${TEXTS}tags`}
          value={form.TAGS}
          onChange={(tags) => set('TAGS', tags)}
          disabled={isFixed}
          options={project.tags.map(({ RANDOM_ID, TITLE, COLOR }) => ({
            id: RANDOM_ID,
            label: TITLE,
            picture: <span className="size-3.5 shrink-0 rounded-full" style={{ backgroundColor: normalizeColor(COLOR) }} />,
          }))}
          testId="task-tags"
        />
      )}
      <div className="grid grid-cols-1 gap-x-3 tablet:grid-cols-2">
        {fields.has('weight') && isShown('WEIGHT') && amount('WEIGHT', 'weight')}
        {fields.has('budget') && isShown('BUDGET') && amount('BUDGET', 'budget')}
        {fields.has('estimatedTime') && isShown('ESTIMATED_TIME') && amount('ESTIMATED_TIME', 'estimatedTime')}
        {fields.has('spentTime') && isShown('SPENT_TIME') && amount('SPENT_TIME', 'spentTime')}
      </div>
      {fields.has('supervision') && isShown('SUPERVISOR_IDS', 'SUPERVISION_DATE') && (
        <div className="grid grid-cols-1 gap-x-3 tablet:grid-cols-2">
          <PeopleField
            group={group}
            labelId={`${TEXTS}supervisors`}
            value={form.SUPERVISOR_IDS}
            onChange={(people) => set('SUPERVISOR_IDS', people)}
            disabled={isOwnersOnly}
            testId="task-supervisors"
          />
          <DateField
            labelId={`${TEXTS}provisionDate`}
            value={form.SUPERVISION_DATE}
            onChange={(time) => set('SUPERVISION_DATE', time)}
            hour={12}
            disabled={isOwnersOnly}
          />
        </div>
      )}
      {isConfidentialProjectGroup(group) && isShown('IS_CONFIDENTIAL') && (
        <CheckboxField
          labelId={`${TEXTS}confidential`}
          value={form.IS_CONFIDENTIAL}
          onChange={(isOn) => set('IS_CONFIDENTIAL', isOn)}
          disabled={isOwnersOnly}
          className="mb-4"
        />
      )}
      {fields.has('relationship') && isShown('RELATED_TASK_ID') && (
        <TaskRelationshipsPanel form={form} set={set} taskId={task?.RANDOM_ID} tasks={project.tasks} disabled={isFixed} />
      )}
      {ownFields.length > 0 && (
        <section className="mt-3 border-dividerBorder border-t pt-4" data-testid="task-custom-fields">
          <h3 className="mb-4 font-semibold text-base text-typo-primary first-letter:uppercase">
            {text('modal.editTask.customFieldsTitle')}
          </h3>
          <FormPlaceContext value={{ peer: groupPeer(group.id), submissionId: task?.RANDOM_ID ?? null }}>
            {ownFields.map((field, index) => (
              <FormField
                key={field.tag ?? `headline-${index}`}
                element={elementOf(field)}
                value={form.CUSTOM_FIELDS[field.tag ?? ''] ?? null}
                onChange={(value) => field.tag && set('CUSTOM_FIELDS', { ...form.CUSTOM_FIELDS, [field.tag]: value })}
                showError={showError}
                disabled={isFixed || (!!field.readOnlyForNonAdmins && !group.canEditAdmins)}
              />
            ))}
          </FormPlaceContext>
        </section>
      )}
    </div>
  )
}

/** Number, writer and day of a task. */
function Origin({ task }: { task: CompiledTask }) {
  const intl = useIntl()
  const { data } = useEntity(task.SENDER_USER_ID, 'user')
  return (
    <p className="mb-3 flex flex-wrap items-center gap-x-2 text-typo-secondary text-xs leading-5">
      {task.NUM !== undefined && (
        <bdi dir="ltr" className="font-medium">
          #{localizeDigits(task.NUM)}
        </bdi>
      )}
      {data && (
        <span>
          {intl.formatMessage({ id: 'createdBy' })} {data.completeName}
        </span>
      )}
      <span>
        {intl.formatMessage({ id: 'createdAt' })} {formatDateByLocale(task.DATE, 'ddd D MMMM YYYY', 'ddd jD jMMMM jYYYY')}
      </span>
    </p>
  )
}
