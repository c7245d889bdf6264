/*
 * Shows, creates, changes and deletes one agenda point or approval. ItemModal waits for the group
 * and its state, finds the item and notices when it has been deleted meanwhile; ItemForm keeps
 * what is typed in a draft, which reaches the meeting only on saving. A new item goes out whole
 * through add, an existing one through change with only what differs. Files are the exception:
 * they are sent at once and need the item's rid as their parent, so they can't be added before it
 * exists.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { ids } from '../../../app/features/fields'
import { useUpToDate } from '../../../app/history/up-to-date'
import { countComments } from '../../../app/messages/threads'
import { ask } from '../../../app/modals'
import { useGroup } from '../../../app/peers/live'
import { groupPeer } from '../../../app/peers/peer'
import { capital } from '../../../app/texts'
import { MembersPicker } from '../../../ui/elements/MembersPicker'
import { useGone } from '../../../ui/elements/use-gone'
import { useHandingOver } from '../../../ui/elements/use-saving'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Typography } from '../../../ui/kit/components/Typography'
import { DeleteIcon } from '../../../ui/kit/icons'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { add, CLOSED_MEANWHILE, change, deleteMeetingItem, typedWords, useMeetings } from '../meetings'
import { type Agenda, type Approval, INVITATION_BOT, type MeetingsState } from '../model'
import { goingWith, rightsIn, viewerOf } from '../rules'
import { FilesSection } from './Files'
import { LengthField, NoteField } from './fields'

type Item = Agenda | Approval

/** The form for a point of the agenda, or for what was decided. */
export default function ItemModal({ gid, rid, kind, ...rest }: DialogProps<'meetingItem'>) {
  const group = useGroup(gid)
  const state = useMeetings({ id: gid })
  const items: readonly Item[] | undefined = kind === 'agenda' ? state?.agendas : state?.approvals
  // A rid of null matches nothing, so item is null and the form starts empty.
  const item = items?.find((one) => one.rid === rid) ?? null
  // As long as the state is null it is still being loaded, and a missing item says nothing yet.
  // Without that check each dialog would take its item for deleted at first.
  const isGone = rid !== null && state !== null && !item
  useGone(isGone, rest, undefined, typedWords(kind))
  // The form is mounted only once the state is there, so that its draft starts from the stored
  // values and not from empty ones.
  return group && state && !isGone && <ItemForm {...rest} kind={kind} group={group} state={state} item={item} />
}

/**
 * Stands for no agenda point within the Select only. An empty agendaId is shown as this option,
 * and choosing it, or clearing the field, puts the empty string back, so this word never gets into
 * the draft.
 */
const NONE = 'none'

function ItemForm({
  isOpen,
  onClose,
  kind,
  meetingId,
  group,
  state,
  item,
}: {
  isOpen: boolean
  onClose: () => void
  kind: 'agenda' | 'approval'
  meetingId: string
  group: JsGroup
  state: MeetingsState
  item: Item | null
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const peer = groupPeer(group.id)
  const isLoading = useUpToDate(peer) === 'loading'
  const isAgenda = kind === 'agenda'
  // An approval can only refer to a point of the same meeting, so these are the choices offered in
  // the Select.
  const agendas = state.agendas.filter((agenda) => agenda.meetingId === meetingId)
  // Holds the fields of both kinds, so that one draft serves either form. What belongs to the
  // other kind keeps its default, as no field is drawn for it.
  const { fields, set, changes, seen, hasChanges } = useDraft(
    {
      title: item?.title ?? '',
      description: item?.description ?? '',
      members: item?.members ?? [],
      duration: item && 'duration' in item ? item.duration : 0,
      dueDate: item && 'dueDate' in item ? item.dueDate : null,
      agendaId: item && 'agendaId' in item ? item.agendaId : '',
    },
    { members: ids },
  )
  const [wasTried, setTried] = useState(false)
  const meeting = state.meetings.find((one) => one.rid === meetingId)
  // The meeting may disappear while the form is open. Then there are no rights either, and the
  // form is disabled as it is for somebody who may not edit.
  const rights = meeting && rightsIn(meeting, viewerOf(group))
  // Rights can be lost while somebody types, for example when the minutes are closed. The fields
  // then keep their text but can't be changed, and if there are unsaved changes a message says why
  // they can't be saved.
  const disabled = !rights?.canEdit
  // A title of spaces counts as empty. An approval needs a due date as well, and the comparison is
  // with null because 0 would be a valid time.
  const isComplete = fields.title.trim() !== '' && (isAgenda || fields.dueDate !== null)

  const handOver = useHandingOver(onClose)
  const save = () => {
    // Comes before the check, so that a failed attempt brings out the errors. Until then the
    // button stays enabled although the form is incomplete; afterwards it is disabled until the
    // required fields are filled.
    setTried(true)
    if (!isComplete || disabled) return
    const { title, description, members, duration, dueDate, agendaId } = fields
    if (!item) {
      const shared = { meetingId, title: title.trim(), description, members }
      // Each kind sends only its own fields: a length for an agenda point, a due date and a
      // related point for an approval.
      const added = isAgenda
        ? add(peer, 'agenda', { ...shared, duration }, meeting)
        : add(peer, 'approval', { ...shared, dueDate, agendaId }, meeting)
      return handOver(added.sent)
    }
    // The meetingId goes along although it never changes here. What was seen is handed over with
    // the changes, next to the meeting. If nothing was changed, nothing is sent.
    handOver(hasChanges ? change(peer, kind, item.rid, { ...changes, meetingId }, { seen, meeting }) : undefined)
  }
  // Runs only from the delete button, which is drawn only for an existing item; that is why item
  // can't be null here. The button is there for those who may delete, and for the sender of the
  // item as long as they may edit.
  const removeItem = async () => {
    const { rid, title } = item!
    // Pairs of a kind and a number that tell the question what will be lost. With three comments
    // under the item the last pair is 'files' and 3. The count is awaited first, so that the
    // question appears complete.
    const effects = [...goingWith(state, rid), ['files', await countComments(peer, rid)] as const]
    // Whoever declines keeps the form open with all that was typed.
    if (!(await ask(isAgenda ? 'modals.meeting.deleteAgendaConfirm' : 'modals.meeting.deleteApprovalConfirm', { what: title, effects })))
      return
    deleteMeetingItem(peer, state, rid)
    onClose()
  }
  // The height of the members list follows the size of the group at 60 a row, with room for at
  // least two rows and never more than 300: one member gives 120, four give 240, and from five on
  // it stays at 300 and has to scroll.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      width="sm"
      fullScreenBelow="sm"
      titleFormattedMessageId={`modals.${isAgenda ? 'meetingAgenda' : 'meetingApproval'}.${item ? 'editFormTitle' : 'formTitle'}`}
      onSubmit={save}
      submitTextId="button.save"
      isSubmitDisabled={disabled || (wasTried && !isComplete)}
      actions={
        item &&
        (rights?.canDelete || (rights?.canEdit && item.senderId === viewerOf(group).uid)) && (
          <IconButton
            size="small"
            aria-label={text('common.delete')}
            // Until all is here nobody knows what goes with it.
            disabled={isLoading}
            onPress={() => void removeItem()}
            className="-my-1"
            data-testid="delete-item"
          >
            <DeleteIcon />
          </IconButton>
        )
      }
      testId={`meeting-${kind}-modal`}
    >
      {disabled && hasChanges && (
        <Typography role="alert" variant="body2" color="error" className="mb-4">
          {text(meeting?.isFinalized ? CLOSED_MEANWHILE : 'message.notAllowed')}
        </Typography>
      )}
      <TextField
        labelId="modals.meeting.title"
        value={fields.title}
        onChange={(title) => set('title', title)}
        autoFocus
        required
        disabled={disabled}
        error={fields.title.trim() === '' ? text(`modals.meeting.${kind}NameCantBeEmpty`) : null}
        showError={wasTried}
        testId="item-title"
      />
      {isAgenda ? (
        <LengthField value={fields.duration} onChange={(duration) => set('duration', duration)} disabled={disabled} />
      ) : (
        <>
          <DateField
            labelId="modals.meetingApproval.dueDateFieldLabel"
            value={fields.dueDate}
            onChange={(dueDate) => set('dueDate', dueDate)}
            hasTime
            // Whoever names a day without a time means that day, too.
            hour={23}
            required
            disabled={disabled}
            error={fields.dueDate === null ? text('modals.meeting.approvalDateCantBeEmpty') : null}
            showError={wasTried}
            testId="item-due-date"
          />
          <Select
            labelId="modals.meetingAgenda.relativeAgenda"
            value={fields.agendaId || NONE}
            onChange={(id) => set('agendaId', id === null || id === NONE ? '' : id)}
            options={[{ id: NONE, label: capital(text('common.none')) }, ...agendas.map(({ rid, title }) => ({ id: rid, label: title }))]}
            disabled={disabled}
            testId="item-agenda"
          />
        </>
      )}
      <NoteField
        value={fields.description}
        onChange={(description) => set('description', description)}
        disabled={disabled}
        stored={item?.description}
      />
      <MembersPicker
        labelId="modals.meetingAgenda.responsiblePeople"
        group={group}
        value={fields.members}
        onChange={(members) => set('members', members)}
        without={[INVITATION_BOT]}
        height={Math.min(300, Math.max(2, Number(group.membersCount)) * 60)}
        disabled={disabled}
      />
      {item ? (
        <FilesSection peer={peer} parentId={item.rid} canAdd={!disabled && !item.isNew} isAdmin={group.canEditAdmins} isClosed={disabled} />
      ) : (
        <p className="rounded-xl bg-background-backgroundLight px-4 py-3 text-typo-secondary text-xs leading-5">
          {capital(text(`modals.meeting.addFileTo${isAgenda ? 'Agenda' : 'Approval'}Hint`))}
        </p>
      )}
    </ModalFrame>
  )
}
