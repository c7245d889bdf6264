/*
 * Opens a task, or an empty form for a new one, and takes it through editing, saving, archiving
 * and deleting. TaskModal finds the group, Loaded waits for the project and decides whether the
 * task is there, gone or hidden, and TaskEditor holds the draft. What is typed lives in the draft
 * and in the separate line for the next checklist item; submit checks both, and save turns them
 * into one write. When a task is deleted or taken from its editor meanwhile, the typed words are
 * handed back instead.
 */
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useEffect, useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { serviceNow } from '../../../app/account/service-time'
import { takeDraft } from '../../../app/chat/drafts'
import type { Data } from '../../../app/features/fields'
import { useFeatureState } from '../../../app/features/group-items'
import { loadOne } from '../../../app/history/load-status'
import { useUpToDate } from '../../../app/history/up-to-date'
import { MessagesDB } from '../../../app/messages/database'
import type { UiMessage } from '../../../app/messages/message'
import { isTalk, onlyComments } from '../../../app/messages/talk'
import { countComments } from '../../../app/messages/threads'
import { ask } from '../../../app/modals'
import { allows, isGuest } from '../../../app/peers/group'
import { useGroup } from '../../../app/peers/live'
import { groupPeer } from '../../../app/peers/peer'
import { personName } from '../../../app/peers/people'
import { tellRefusal } from '../../../app/refusals'
import { equal } from '../../../app/state'
import { capital, commaText } from '../../../app/texts'
import { ThreadSection } from '../../../ui/conversation/threads/ThreadSection'
import type { FieldValue } from '../../../ui/elements/form/element'
import { useGoneFields } from '../../../ui/elements/form/gone-fields'
import { UnreadBadge } from '../../../ui/elements/UnreadBadge'
import { useHandingOver } from '../../../ui/elements/use-saving'
import { Button } from '../../../ui/kit/components/Button'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { useDraft, useKept } from '../../../ui/kit/components/fields/draft'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Tabs } from '../../../ui/kit/components/Tabs'
import { HotkeyDefinitions, useScopedHotkeys } from '../../../ui/main/hotkeys'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { deleteTask } from '../deleting'
import { type CompiledTask, customFields, isConfidentialProjectGroup, newReaders, type ProjectState, taskRights } from '../model'
import { taskFollowing, taskRules, toItem } from '../task-fields'
import { type Project, useProject } from '../use-project'
import { addTask, archive, updateTask } from '../writes'
import { areCustomFieldsValid, elementOf, formOf, NO_PARENT, toTaskFields } from './form'
import { TaskFields } from './TaskFields'

/** One task with its discussion, or a new one. */
export default function TaskModal({ isOpen, onClose, gid, taskId, listId, isTalk: beginsWithTalk }: DialogProps<'task'>) {
  const group = useGroup(gid)
  // The key mounts everything anew for another task, so the copy kept in Loaded and the state in
  // TaskEditor can't pass from one task to the next.
  return group && <Loaded key={taskId ?? 'new'} {...{ isOpen, onClose, group, taskId, listId, beginsWithTalk }} />
}

interface Opened {
  isOpen: boolean
  onClose: () => void
  group: JsGroup
  /**
   * Undefined means a new task. It stays set when the task can't be found, which is how a deleted
   * one is told from a new one.
   */
  taskId: string | undefined
  listId: string | undefined
  beginsWithTalk: boolean | undefined
}

/**
 * Draws nothing until it is known which case applies: a new task, one that is found or was seen
 * before, one that was deleted, or one that is hidden.
 */
function Loaded(props: Opened) {
  const project = useProject(props.group)
  const found = project?.tasks.find(({ rid }) => rid === props.taskId)
  // A task that somebody deletes while it is open stays readable until it is closed.
  const [last, setLast] = useState(found)
  // Setting state while drawing makes React draw again at once; the comparison ends that after one
  // round. A missing task doesn't overwrite the last copy.
  if (found && found !== last) setLast(found)
  const task = found ?? last
  // With a copy at hand there is no need to ask, and the undefined id keeps the query in
  // useIsDeleted switched off.
  const isDeleted = useIsDeleted(props.group, task ? undefined : props.taskId)
  const all = useFeatureState<ProjectState>(props.group)?.tasks
  // The feature state still lists the task but the project as this person sees it doesn't, so it
  // is hidden and not deleted.
  const isHidden = !task && !!all?.some(({ rid }) => rid === props.taskId)
  // One that was deleted or hidden while the program was closed is drawn, too: whoever was writing in it gets that back.
  if (!project || (props.taskId && !task && !isDeleted && !isHidden)) return null
  // isGone covers hidden tasks as well as deleted ones: an id was asked for and the project
  // doesn't have it now.
  return <TaskEditor {...props} project={project} task={task} isGone={!!props.taskId && !found} />
}

/** Whether a task was deleted. Others may only be hidden from this person, archived, or not here yet. */
function useIsDeleted(group: JsGroup, rid = ''): boolean {
  // Kept per group id, so that hooks which are given this peer see the same object on each draw.
  const peer = useMemo(() => groupPeer(group.id), [group.id])
  const all = useFeatureState<ProjectState>(group)?.tasks
  const isWhole = useUpToDate(peer) === 'yes'
  // Absence counts only once the history is up to date and the list is loaded; before that, a task
  // may simply not have arrived. The default '' for rid makes this false, so a call without an id
  // is never missing.
  const isMissing = isWhole && !!rid && !!all && !all.some((task) => task.rid === rid)
  const { data: isGone } = useQuery({
    queryKey: ['taskIsGone', group.id, rid],
    enabled: isMissing,
    async queryFn() {
      // Loading has to end before the database is read, or a task that merely wasn't stored yet
      // would look deleted. The comparison gives a boolean, since a query must not resolve to
      // undefined.
      await loadOne(peer, rid)
      return (await MessagesDB(peer.key).getMessages([rid]))[0] === undefined
    },
  })
  // isMissing is asked again because the query keeps its answer: a task that turns up later must
  // not be called deleted by an old true.
  return isMissing && isGone === true
}

/**
 * Takes the json and service messages of a thread and leaves out those that isTalk counts as talk.
 */
const activities = (messages: readonly UiMessage[]) =>
  messages.filter((message) => ['json', 'service', 'servicegroupact'].includes(message.content.content) && !isTalk(message))

type Tab = 'details' | 'comments' | 'activities'

/**
 * Holds the draft of one task and each action on it. The functions below close over the values of
 * the current draw, so a call of set isn't visible to the code that follows it in the same
 * function.
 */
function TaskEditor({
  isOpen,
  onClose,
  group,
  project,
  task,
  taskId,
  listId,
  beginsWithTalk,
  isGone,
}: Opened & { project: Project; task: CompiledTask | undefined; isGone: boolean }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const peer = groupPeer(group.id)
  // Undefined for a new task, and also for a missing one of which no copy is left; taskId tells
  // these two apart.
  const rid = task?.rid
  const ownFields = useMemo(() => customFields(group), [group])
  const guest = isGuest(group)
  const rights = taskRights(task ?? null, group, guest, Api.getUid())
  /** It waits for one that was deleted. */
  const isLeft = useIsDeleted(group, task?.relatedTaskId)
  // Kept while somebody types: a task may have thousands of steps.
  const stored = useMemo(
    () => ({ ...formOf(task, listId ?? null, ownFields), ...(isLeft && NO_PARENT) }),
    [task, listId, ownFields, isLeft],
  )
  const lists = useMemo(() => taskFollowing(ownFields), [ownFields])
  // changes holds the edited fields and seen the values they are compared with; both are needed to
  // write an update and to put the typed words together.
  const { fields: form, set, changes, seen, hasChanges, reset } = useDraft(stored, lists)
  const elements = useMemo(() => ownFields.map(elementOf), [ownFields])
  // Keeps the custom answers that differ from the saved ones: with a and b stored as 1 and 2, and
  // b changed to 3, only b remains.
  const typed = useMemo(() => {
    const isTyped = ([tag, value]: [string, FieldValue]) => !equal(value, stored.customFields[tag])
    return Object.fromEntries(Object.entries(form.customFields).filter(isTyped))
  }, [form.customFields, stored.customFields])
  useGoneFields(elements, typed)
  const handOver = useHandingOver(onClose)
  const [newItem, setNewItem] = useKept('newItem', '')
  // beginsWithTalk picks the first tab and has no effect after that.
  const [chosen, setTab] = useState<Tab>(beginsWithTalk ? 'comments' : 'details')
  // Its discussion is gone with a task.
  const tab = isGone ? 'details' : chosen
  const [showError, setShowError] = useState(false)
  // The line for the next item is kept outside the form, so hasChanges doesn't know of it and it
  // has to be counted here.
  const isTouched = hasChanges || newItem.trim() !== ''
  // What is being written when somebody takes the task into the archive can still be saved.
  const isArchived = !!task?.isArchived
  // An archived task turns read-only as soon as nothing typed is left, for instance after a reset.
  const isReadOnly = isGone || (isArchived && !isTouched)
  const isOthers = !!task && task.senderId !== Api.getUid()
  // Other people's tasks are checked together with their stored answers; for one's own and for new
  // tasks none are passed.
  const hasOwnErrors = !areCustomFieldsValid(ownFields, form.customFields, group.canEditAdmins, isOthers ? stored.customFields : undefined)
  const isComplete = form.title.trim() !== '' && !hasOwnErrors

  // Whoever was writing when the task was deleted, or given to others, gets back what was written. For somebody who was taken out of the
  // project it stays here to be read, and can be saved after an invitation.
  const endedBy = isGone ? 'message.deletedMeanwhile' : rights.canEdit || !group.isMember ? null : 'message.notYoursMeanwhile'
  // The ref gets a new function on each draw, so the effect below can call the latest one without
  // listing the whole draft among its dependencies.
  const end = useRef((_reason: string) => {})
  end.current = (reason) => {
    // Both sides go through the same conversion, the typed values with the form and the earlier
    // ones with the stored state, so that they can be compared field by field.
    const typed = taskRules(() => ownFields).words!(
      toItem(toTaskFields(changes, form, ownFields)) as Data,
      toItem(toTaskFields(seen, stored, ownFields)) as Data,
    )
    // A comment is fetched only when the task is gone, because its discussion is no longer drawn
    // then. In the other case the tab remains.
    const comment = isGone && taskId ? takeDraft({ peer, parentId: taskId }) : ''
    // Empty parts are dropped before joining: no changed fields, the item Milk and the comment
    // Thanks give two paragraphs, Milk and Thanks.
    const words = [typed, newItem.trim(), comment].filter(Boolean).join('\n\n')
    // Someone who opened the task just to read comes through here too; without words no message
    // appears.
    if (words) tellRefusal({ textId: reason, words })
    // Must come after the words are collected, since it empties the draft that they are taken
    // from.
    reset()
    setNewItem('')
    // Without a copy of the task there is nothing left to read, so the dialog closes.
    if (!rid) onClose()
  }
  useEffect(() => {
    if (endedBy && isOpen) end.current(endedBy)
  }, [endedBy, isOpen])

  /** Whoever comes to a confidential task reads all that was written in it, such as another one's price. */
  const areReadersMeant = async (readers: readonly number[]) => {
    // rid is set here, because submit looks for new readers only when there is a task.
    const count = await countComments(peer, rid!)
    const names = commaText(readers.map(personName))
    // With no comments there is nothing new to read, so the answer is yes without a question.
    return count === 0 || ask({ id: 'modals.confirm.newReaders', values: { names, count } })
  }
  /** Says whether the task is saved. */
  const submit = async (): Promise<boolean> => {
    // Set before the check, so that a refused attempt shows its errors in the fields.
    setShowError(true)
    if (!isComplete) return false
    // Asked for saved tasks that are confidential in the form, so also when the box was ticked
    // just now.
    const readers = task && isConfidentialProjectGroup(group) && form.isConfidential ? newReaders(task, form, group) : []
    if (readers.length > 0 && !(await areReadersMeant(readers))) return false
    // Not waited for: true means that the checks passed and the write was handed over, not that it
    // has arrived.
    save()
    return true
  }
  const save = () => {
    // What stands in the line for the next item was meant as one.
    const added = newItem.trim() && { checklist: [...form.checklist, { title: newItem.trim(), checked: false }] }
    if (added) {
      set('checklist', added.checklist)
      setNewItem('')
    }
    // changes is still the one from before set was called, so the added item has to be merged in
    // by hand, or it would be missing from the write.
    const typed = { ...changes, ...(added || undefined) }
    // stored already has the deleted parent removed, so that removal doesn't show up as a change.
    // It is written along with other edits but doesn't cause a write by itself, and it stands
    // first so that a newly chosen parent wins.
    const written = { ...(isLeft && Object.keys(typed).length > 0 && NO_PARENT), ...toTaskFields(typed, form, ownFields) }
    if (!rid) {
      const list = form.listId
      return handOver(list ? addTask(peer, list, written) : undefined)
    }
    // Saving without a change just closes, with no update sent.
    if (Object.keys(written).length === 0) return onClose()
    // In another list it comes last.
    const moved = changes.listId && { sortKey: String(serviceNow()) }
    // When an item was added, the earlier checklist is needed to compare with: two stored steps
    // here stand against three in the write.
    const before = { ...seen, ...(added && { checklist: stored.checklist }) }
    handOver(updateTask(peer, rid, { ...written, ...moved }, toTaskFields(before, stored, ownFields)))
  }
  const canClose = () => {
    // Whoever may no longer edit can't save, so the question is just whether to discard.
    if (!rights.canEdit) return ask('modals.editProfile.discard')
    const answers = { answerId: 'button.save', other: { answerId: 'button.dontSave', run: onClose } }
    void ask('modals.confirm.saveChanges', answers).then((isSaving) => isSaving && submit())
    // Keeps the dialog open while the question is asked. Saving closes it through handOver, not
    // saving through run, and a failed check leaves it open with its errors.
    return false
  }
  const toggleArchived = async () => {
    // Asks before anything is saved or closed, so a refusal leaves both the draft and the archive
    // state alone.
    if (!rid || !(await ask(`modals.confirm.${isArchived ? 'unarchiveTask' : 'archiveTask'}`, { what: stored?.title }))) return
    // What was typed goes with the task.
    if (!isTouched) onClose()
    else if (!(await submit())) return
    // Reached only when nothing was typed or submit succeeded, so a task with errors isn't
    // archived without its edits.
    archive(peer, [rid], !isArchived)
  }
  // Closes only after deleteTask gives a truthy answer; otherwise the task stays open.
  const remove = async () => rid && (await deleteTask(peer, rid)) && onClose()
  useScopedHotkeys('task_modal', [
    { shortcut: HotkeyDefinitions.taskModal.hotkeys.deleteTask, handler: () => !isGone && rights.isOwner && remove() },
  ])
  // Goes by isArchived and not by isReadOnly, so unsaved edits don't open the discussion of an
  // archived task. Members who aren't admins also need the group's permission.
  const canWrite =
    group.isMember && !isGone && !isArchived && !guest && (group.canEditAdmins || allows(group, 'meta-project-guest-can-send-message'))

  const details = (
    <div className="h-full overflow-y-auto px-6 pt-4 pb-2">
      {(isGone || !group.isMember) && (
        <p role="alert" className="mb-3 text-error text-sm">
          {capital(text(isGone ? 'message.diffs.taskDelete' : 'compose.notGroupMember'))}
        </p>
      )}
      {showError && hasOwnErrors && (
        <p
          role="alert"
          className="mb-3 rounded-lg bg-[color-mix(in_oklab,var(--color-error)_10%,transparent)] px-3 py-2 text-error text-sm"
        >
          {text('modal.editTask.errorAlert')}
        </p>
      )}
      <TaskFields
        group={group}
        project={project}
        task={task}
        rights={rights}
        isReadOnly={isReadOnly}
        form={form}
        set={set}
        customFields={ownFields}
        showError={showError}
        newItem={newItem}
        onNewItem={setNewItem}
      />
    </div>
  )
  // Taken from the saved task, so ticking the box changes nothing in the discussion until it is
  // saved.
  const isQuiet = isConfidentialProjectGroup(group) && task?.isConfidential === true
  const thread = (filter: typeof onlyComments, isWritable: boolean, empty?: ReactNode) =>
    rid &&
    !isGone && (
      <ThreadSection target={{ peer, parentId: rid, isQuiet }} filter={filter} canWrite={isWritable} onLeave={onClose} empty={empty} />
    )
  // Save is disabled for a saved task without edits but stays active for a new one, so that
  // pressing it can show what is missing. A new task has no tabs, since there is no id yet for a
  // discussion to hang on.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={isTouched && !isReadOnly}
      canClose={canClose}
      width="sm"
      fullScreenBelow="sm"
      height="min(800px, 92vh)"
      isBare
      title={task?.title || capital(text(task ? 'modals.task.editTitle' : 'entities.project.addTask'))}
      testId="task-modal"
      // A form on all tabs: drawn anew, they would lose the keyboard.
      {...(!isReadOnly && rights.canEdit && { onSubmit: () => tab === 'details' && void submit() })}
      foot={
        tab === 'details' &&
        !isGone &&
        rights.canEdit && (
          <>
            {rid && rights.isOwner && (
              <Button color="error" data-testid="deleteTaskButton" onPress={remove}>
                {text('button.delete')}
              </Button>
            )}
            {rid && group.canEditAdmins && (
              <Button color="secondary" data-testid="archiveTaskButton" onPress={toggleArchived}>
                {text(isArchived ? 'button.unarchive' : 'button.archive')}
              </Button>
            )}
            <span className="flex-1" />
            {!isReadOnly && (
              <Button type="submit" variant="contained" disabled={!!rid && !isTouched} data-testid="saveTaskModal">
                {text('button.save')}
              </Button>
            )}
          </>
        )
      }
    >
      {rid ? (
        <Tabs
          value={tab}
          onChange={setTab}
          isFullWidth
          className="flex-1"
          panelClassName="flex flex-col"
          items={[
            { id: 'details', label: text('modals.task.editTitle'), content: details },
            {
              id: 'comments',
              testId: 'comments',
              label: (
                <>
                  {text('modals.task.comments')}
                  <UnreadBadge peer={peer} rid={rid} className="bg-error text-(--color-error-contrast-text)" />
                </>
              ),
              content: thread(onlyComments, canWrite),
            },
            {
              id: 'activities',
              testId: 'activities',
              label: text('modals.task.activities'),
              content: thread(activities, false, <EmptyScreen text={text('message.dialog.noActivity')} />),
            },
          ]}
        />
      ) : (
        details
      )}
    </ModalFrame>
  )
}
