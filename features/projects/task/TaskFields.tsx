/*
 * Draws the fields of one task from a form that the caller owns; edits go back through set, or
 * through onNewItem for the unfinished checklist line. Three things decide about a field: the
 * group's special fields say whether it exists here, the rights say whether it can be changed, and
 * for readers isShown drops what is empty. Dates may be taken over from the parent task and
 * progress from the checklist; both are worked out while drawing and are not written back into the
 * form.
 */
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { groupPeer } from '../../../app/peers/peer'
import { capital, formatDateByLocale, localizeDigits } from '../../../app/texts'
import { FormField } from '../../../ui/elements/form/FormField'
import { FormPlaceContext, holdingFiles } from '../../../ui/elements/form/place'
import { CheckboxField, SliderField, SwitchField } from '../../../ui/kit/components/fields/choices'
import { NumberField } from '../../../ui/kit/components/fields/NumberField'
import { MultiSelect, Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { useEntity } from '../../../ui/kit/hooks/entities'
import { StatusIcon, useStatusName } from '../board/TaskStatusChip'
import { DayField } from '../DayField'
import {
  type CompiledTask,
  type CustomFieldDefinition,
  isConfidentialProjectGroup,
  normalizeColor,
  STORED_STATUSES,
  specialFields,
  type TaskRights,
} from '../model'
import type { TaskForm } from '../task-fields'
import type { Project } from '../use-project'
import { Checklist } from './Checklist'
import { datesFromParent, elementOf } from './form'
import { PeopleField } from './PeopleField'
import { TaskRelationshipsPanel } from './TaskRelationshipsPanel'

/**
 * Put before the short ids below: 'title' becomes 'modals.task.title'. Ids beginning with
 * 'modal.editTask.' lie outside it and are written out in full.
 */
const TEXTS = 'modals.task.'

/**
 * The component keeps no state of its own, so whoever renders it must pass the new form back after
 * each call of set.
 */
export interface TaskFieldsProps {
  group: JsGroup
  project: Project
  /**
   * Undefined for a task that is still being made. Then the origin line and the acceptance switch
   * are missing, and the title takes the focus.
   */
  task: CompiledTask | undefined
  rights: TaskRights
  /** Nothing can be changed: the task lies in the archive. */
  isReadOnly: boolean
  /**
   * Holds what is typed at the moment, while task holds what is saved. The fields read the form;
   * the number fields also get the saved value to compare with.
   */
  form: TaskForm
  /**
   * The type parameter ties the value to the named field: 'title' takes a string and 'memberIds' a
   * list of ids. A field is replaced as a whole, so lists and customFields must be handed over
   * complete.
   */
  set: <Name extends keyof TaskForm>(name: Name, value: TaskForm[Name]) => void
  customFields: readonly CustomFieldDefinition[]
  /**
   * The title's error is worked out on each draw, but passed along with this flag, so that an
   * untouched new task needn't begin with a complaint.
   */
  showError: boolean
  /**
   * Text in the line for the next checklist item that is not yet part of form.checklist. As long
   * as it isn't blank, the checklist is drawn even for a reader whose list is empty.
   */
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
  // Depends on the group alone. Most optional fields below ask this set first, so a value in the
  // form doesn't make a field appear that the group hasn't turned on.
  const fields = specialFields(group)
  // Locks the ordinary fields, such as description, tags and amounts. It also switches isShown to
  // its strict mode, in which falsy values and empty lists are hidden; with several names, one
  // filled field is enough.
  const isFixed = isReadOnly || !rights.canEdit
  // Title, assignees, due date, supervision and confidentiality are kept for owners. Someone who
  // can edit but isn't an owner still sees them, even when empty, because isShown goes by isFixed.
  const isOwnersOnly = isReadOnly || !rights.isOwner
  // Looked up by the id in the form and not in the saved task, so choosing another parent changes
  // the dates at once. It is undefined when there is no parent or when the parent isn't in this
  // project's tasks.
  const parent = project.tasks.find(({ rid }) => rid === form.relatedTaskId)
  // A date given here goes before the one in the form, and the fixes flags lock the field and
  // explain why. The form's own date is left as it is underneath, and shows again when the parent
  // no longer gives one.
  const dates = datesFromParent(form, parent)
  /** Whoever can only read isn't shown what nobody filled in. */
  const isShown = (...names: (keyof TaskForm)[]) =>
    !isFixed || names.some((name) => form[name] && !(Array.isArray(form[name]) && form[name].length === 0))
  const fromParent = text('modal.editTask.relationships.calculatedFromParent')

  // An empty string and an empty list both have length 0 and count as unanswered. A definition
  // without a tag can't hold an answer, so it is left out too.
  const isAnswered = ({ tag }: CustomFieldDefinition) => !!tag && !!form.customFields[tag]?.length
  // Readers see just the answered fields, and the whole section disappears when none is left.
  // Editors get every definition, including the ones without a tag, which serve as headlines.
  const ownFields = isFixed ? customFields.filter(isAnswered) : customFields

  // The checklist sets the progress unless the group has preferedPercent, in which case the slider
  // stays free. Asking for at least one item first also keeps the division below from dividing by
  // zero.
  const byChecklist = form.checklist.length > 0 && fields.has('checklist') && !fields.has('preferedPercent')
  // With 1 of 3 items checked this is 33.33…, and the slider shows 33. Rounding happens at the
  // slider, so a reader with 1 of 300 done still passes the test for more than 0 and sees a slider
  // at 0.
  const progress = byChecklist ? (form.checklist.filter(({ checked }) => checked).length / form.checklist.length) * 100 : form.progress
  // Shared by the four number fields, which differ in name and label; the budget alone is grouped
  // by three digits. stored is the saved value as text, or '' when the task is new or has none, so
  // 0 is kept as '0'.
  const amount = (name: 'weight' | 'budget' | 'estimatedTime' | 'spentTime', textId: string) => (
    <NumberField
      labelId={TEXTS + textId}
      value={form[name]}
      onChange={(typed) => set(name, typed)}
      stored={String(task?.[name] ?? '')}
      decimals={10}
      {...(name === 'budget' && { groupBy: 3 })}
      disabled={isFixed}
    />
  )
  // Acceptance freezes the status: the status can be changed again once the switch is off, and the
  // switch itself shows for saved tasks that are DONE or REJECTED. Selects pass on a choice only
  // when there is one, so status and list can't be emptied. Archived lists are offered just while
  // the form is read-only, so that a task lying in one still shows its name. A custom answer is
  // merged into a copy of the others, since set replaces customFields as a whole.
  return (
    <div className="flex flex-col">
      {task && <Origin task={task} />}
      <TextField
        labelId={`${TEXTS}title`}
        value={form.title}
        onChange={(title) => set('title', title)}
        error={form.title.trim() ? null : text(`${TEXTS}errors.title`)}
        showError={showError}
        required
        disabled={isOwnersOnly}
        autoFocus={!task}
        testId="taskModalTitleField"
      />
      <div className="grid grid-cols-1 gap-x-3 tablet:grid-cols-2">
        {fields.has('statusShow') && (
          <Select
            labelId={`${TEXTS}status`}
            value={form.status}
            onChange={(status) => status && set('status', status)}
            disabled={isReadOnly || !rights.canChangeStatus || form.isAccepted}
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
            value={form.listId}
            onChange={(list) => list && set('listId', list)}
            disabled={isFixed}
            options={project.lists
              .filter(({ isArchived }) => isReadOnly || !isArchived)
              .map(({ rid, title }) => ({ id: rid, label: title || '—' }))}
            testId="task-list-select"
          />
        )}
      </div>
      {task && group.canEditAdmins && (form.status === 'DONE' || form.status === 'REJECTED') && (
        <SwitchField
          labelId={`${TEXTS}accepted`}
          value={form.isAccepted}
          onChange={(isOn) => set('isAccepted', isOn)}
          disabled={isReadOnly}
          className="mb-3"
          testId="task-accepted"
        />
      )}
      <PeopleField
        group={group}
        labelId={`${TEXTS}assignees`}
        value={form.memberIds}
        onChange={(people) => set('memberIds', people)}
        disabled={isOwnersOnly}
        testId="task-assignees"
      />
      <div className="grid grid-cols-1 gap-x-3 tablet:grid-cols-2">
        {fields.has('startDate') && (isShown('startDate') || dates.start) && (
          <DayField
            labelId={`${TEXTS}startDate`}
            value={dates.start ?? form.startDate}
            onChange={(time) => set('startDate', time)}
            disabled={isFixed || dates.fixesStart}
            hint={dates.fixesStart && fromParent}
          />
        )}
        {fields.has('dueDate') && (isShown('dueDate') || dates.due) && (
          <DayField
            labelId={`${TEXTS}dueDate`}
            value={dates.due ?? form.dueDate}
            onChange={(time) => set('dueDate', time)}
            disabled={isOwnersOnly || dates.fixesDue}
            hint={dates.fixesDue && fromParent}
            testId="task-due-date"
          />
        )}
      </div>
      {isShown('description') && (
        <TextField
          labelId={`${TEXTS}description`}
          value={form.description}
          onChange={(description) => set('description', description)}
          lines={3}
          disabled={isFixed}
          testId="task-modal-description-field"
        />
      )}
      {fields.has('checklist') && (isShown('checklist') || newItem.trim() !== '') && (
        <Checklist
          labelId={`${TEXTS}checklist`}
          value={form.checklist}
          onChange={(items) => set('checklist', items)}
          disabled={isFixed}
          typed={newItem}
          onType={onNewItem}
        />
      )}
      {fields.has('progress') && (!isFixed || progress > 0) && (
        <SliderField
          labelId={`${TEXTS}progress`}
          value={Math.round(progress)}
          onChange={(value) => set('progress', value)}
          disabled={isFixed || byChecklist}
        />
      )}
      {project.tags.length > 0 && isShown('tags') && (
        <MultiSelect
          labelId={`${TEXTS}tags`}
          value={form.tags}
          onChange={(tags) => set('tags', tags)}
          disabled={isFixed}
          options={project.tags.map(({ rid, title, color }) => ({
            id: rid,
            label: title,
            picture: <span className="size-3.5 shrink-0 rounded-full" style={{ backgroundColor: normalizeColor(color) }} />,
          }))}
          testId="task-tags"
        />
      )}
      <div className="grid grid-cols-1 gap-x-3 tablet:grid-cols-2">
        {fields.has('weight') && isShown('weight') && amount('weight', 'weight')}
        {fields.has('budget') && isShown('budget') && amount('budget', 'budget')}
        {fields.has('estimatedTime') && isShown('estimatedTime') && amount('estimatedTime', 'estimatedTime')}
        {fields.has('spentTime') && isShown('spentTime') && amount('spentTime', 'spentTime')}
      </div>
      {fields.has('supervision') && isShown('supervisorIds', 'supervisionDate') && (
        <div className="grid grid-cols-1 gap-x-3 tablet:grid-cols-2">
          <PeopleField
            group={group}
            labelId={`${TEXTS}supervisors`}
            value={form.supervisorIds}
            onChange={(people) => set('supervisorIds', people)}
            disabled={isOwnersOnly}
            testId="task-supervisors"
          />
          <DayField
            labelId={`${TEXTS}provisionDate`}
            value={form.supervisionDate}
            onChange={(time) => set('supervisionDate', time)}
            disabled={isOwnersOnly}
          />
        </div>
      )}
      {isConfidentialProjectGroup(group) && isShown('isConfidential') && (
        <CheckboxField
          labelId={`${TEXTS}confidential`}
          value={form.isConfidential}
          onChange={(isOn) => set('isConfidential', isOn)}
          disabled={isOwnersOnly}
          className="mb-4"
        />
      )}
      {/* Also where new ones can't be made any more, a task must be able to leave the one that it follows. */}
      {(fields.has('relationship') || task?.relatedTaskId) && isShown('relatedTaskId') && (
        <TaskRelationshipsPanel group={group} form={form} set={set} taskId={task?.rid} tasks={project.tasks} disabled={isFixed} />
      )}
      {ownFields.length > 0 && (
        <section className="mt-3 border-dividerBorder border-t pt-4" data-testid="task-custom-fields">
          <h3 className="mb-4 font-semibold text-base text-typo-primary">{capital(text('modal.editTask.customFieldsTitle'))}</h3>
          <FormPlaceContext value={{ peer: groupPeer(group.id), isForeign: !!task && task.senderId !== Api.getUid() }}>
            {ownFields.map((field, index) => (
              <FormField
                key={field.tag ?? `headline-${index}`}
                element={elementOf(field)}
                value={form.customFields[field.tag ?? ''] ?? null}
                onChange={(value) =>
                  field.tag && set('customFields', { ...form.customFields, [field.tag]: holdingFiles(elementOf(field), value) })
                }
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
  // Nothing is found until the writer is loaded; the name is then left out, while number and day
  // are already drawn.
  const { data } = useEntity(task.senderId, 'user')
  // The number is compared with undefined, so a 0 would still be printed. The bdi keeps '#' in
  // front of the digits in right-to-left text, where it could otherwise move to the other side.
  return (
    <p className="mb-3 flex flex-wrap items-center gap-x-2 text-typo-secondary text-xs leading-5">
      {task.number !== undefined && (
        <bdi dir="ltr" className="font-medium">
          #{localizeDigits(task.number)}
        </bdi>
      )}
      {data && (
        <span>
          {intl.formatMessage({ id: 'createdBy' })} {data.completeName}
        </span>
      )}
      <span>
        {intl.formatMessage({ id: 'createdAt' })} {formatDateByLocale(task.date, 'ddd D MMMM YYYY', 'ddd jD jMMMM jYYYY')}
      </span>
    </p>
  )
}
