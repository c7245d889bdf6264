/*
 * Shows one meeting, to read or to edit, with its comments beside it or, on mobile, on a second
 * page. Typed values go to a draft and changed standings to `marks`; `save` hands both to `send`,
 * clears them and leaves editing without waiting. If the request fails for a reason other than a
 * `Refusal` and the view is still open, they are put back. Deleting the meeting, withdrawing an
 * invitation and choosing members outside editing do not wait for `save`. Rights and closing are
 * worked out on each render, so they take effect while somebody types.
 */
import { useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import type { JsGroup } from '../../../api'
import { type Data, ids } from '../../../app/features/fields'
import { tellUndone } from '../../../app/features/items'
import { Refusal } from '../../../app/features/judge'
import { useUpToDate } from '../../../app/history/up-to-date'
import { onlyComments } from '../../../app/messages/talk'
import { countComments } from '../../../app/messages/threads'
import { ask, openModal } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { capital } from '../../../app/texts'
import { ThreadSection } from '../../../ui/conversation/threads/ThreadSection'
import { UnreadBadge } from '../../../ui/elements/UnreadBadge'
import { useMembership } from '../../../ui/groups/invite/membership'
import { Button } from '../../../ui/kit/components/Button'
import { useDraft, useKept } from '../../../ui/kit/components/fields/draft'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFoot, ModalFrame, ModalPages } from '../../../ui/kit/components/ModalFrame'
import { Typography } from '../../../ui/kit/components/Typography'
import { useLayoutKind } from '../../../ui/kit/hooks/layout'
import { useIsDrawn } from '../../../ui/kit/hooks/request'
import { CommentIcon, DeleteIcon, EditIcon } from '../../../ui/kit/icons'
import { CLOSED_MEANWHILE, deleteMeetingItem, typedWords, updateMeeting } from '../meetings'
import type { Meeting, MeetingFields, MeetingsState, Standing } from '../model'
import { type Attendee, useAttendees } from '../people/attendees'
import { PeopleRows } from '../people/PeopleRows'
import { goingWith, rightsIn, rolesToGive, standingOf, viewerOf } from '../rules'
import { Facts } from './Facts'
import { FilesSection } from './Files'
import { MeetingForm } from './fields'
import { ItemCards } from './ItemCards'
import { Minutes } from './Minutes'
import { Section } from './Section'
import { TagsSection } from './TagsSection'

interface Props {
  group: JsGroup
  state: MeetingsState
  meeting: Meeting
  isOpen: boolean
  onClose: () => void
}

/**
 * Picks what the draft holds. Standings are left out because they are edited through `marks`, and
 * `isFinalized` because it is changed through the minutes dialog.
 */
const fieldsOf = ({ title, date, duration, location, place, link, note, status, type, tags, members }: Meeting): MeetingFields => ({
  title,
  date,
  duration,
  location,
  place,
  link,
  note,
  status,
  type,
  tags,
  members,
})

/** What somebody did to a list, done to it as it is by now: others may have changed it while a dialog was open. */
const withChoice = <Id,>(now: readonly Id[], before: readonly Id[], chosen: readonly Id[]): Id[] => [
  ...now.filter((id) => chosen.includes(id) || !before.includes(id)),
  ...chosen.filter((id) => !now.includes(id) && !before.includes(id)),
]

export function OpenMeeting({ group, state, meeting, isOpen, onClose }: Props) {
  const intl = useIntl()
  const { isMobile } = useLayoutKind()
  const peer = groupPeer(group.id)
  const viewer = viewerOf(group)
  /** Until all is here nobody knows what goes with the meeting. */
  const isWhole = useUpToDate(peer) !== 'loading'
  const rights = rightsIn(meeting, viewer)
  // The draft is laid over the stored fields: `fields` is what the form shows, `changes` what is
  // sent, and `seen` goes along with the update.
  const draft = useDraft(fieldsOf(meeting), { tags: ids, members: ids })
  // Holds only the changed parts of a standing, by attendee id. The parts nobody touched here
  // therefore keep following the stored meeting.
  const [marks, setMarks] = useKept<Readonly<Record<string, Partial<Standing>>>>('marks', {})
  const [isEditing, setEditing] = useKept('isEditing', false)
  /** An administrator has been told whose signatures stand under the closed minutes, and wants to change them all the same. */
  const [isUnlocked, setUnlocked] = useKept('isUnlocked', false)
  const [page, setPage] = useState<'meeting' | 'comments'>('meeting')
  // Set when saving is tried with a blank title or when an update fails. It makes the form show
  // its errors and the foot show `problem`.
  const [hasFailed, setFailed] = useState(false)
  const isDrawn = useIsDrawn()
  // A request may fail long after it was sent. The ref tells its handler whether the modal is open
  // by then, where `isOpen` itself would be the value from the time of sending.
  const isShown = useRef(isOpen)
  isShown.current = isOpen

  const { fields, changes } = draft
  // The tag and invitation dialogs keep a callback from the render that opened them, so its
  // `fields` are the list as it was then; the ref gives the list as it is now. `withChoice` needs
  // both: with [a, b] before, [a, b, c] now and [a, d] chosen, it drops b, keeps c, which the
  // dialog never offered, and adds d, giving [a, c, d].
  const latest = useRef(fields)
  latest.current = fields
  // Contains only people with a mark, each with a whole standing: the stored one with the marked
  // parts laid over it.
  const standings = Object.fromEntries(Object.entries(marks).map(([id, mark]) => [id, { ...standingOf(meeting, id), ...mark }]))
  const hasChanges = draft.hasChanges || Object.keys(marks).length > 0
  const guests = state.guests.filter(({ meetingId }) => meetingId === meeting.rid)
  const known = useMembership(group, meeting.members)
  // Built from the unsaved standings and the draft's members, so the rows show the meeting as it
  // would be after saving.
  const people = useAttendees(peer, { ...meeting, standings: { ...meeting.standings, ...standings } }, guests, fields.members)
  const text = (id: string) => intl.formatMessage({ id })

  // Clears what was typed but does not end editing; the callers do that themselves.
  const forget = () => {
    draft.reset()
    setMarks({})
    setFailed(false)
  }
  // Resolves to true without a question when there is nothing to lose.
  const mayForget = async () => !hasChanges || (await ask('modals.editProfile.discard'))
  const cancel = async () => {
    if (!(await mayForget())) return
    forget()
    setEditing(false)
  }
  // Takes the changed fields and whole standings. An invitation outside editing passes `members`
  // alone, so that nothing else is sent with it.
  const send = (given: typeof changes, changed: typeof standings = {}) => {
    const guestIds = guests.map(({ rid }) => rid)
    updateMeeting(peer, meeting, { ...given, standings: changed }, guestIds, draft.seen).catch((error) => {
      // The whole group may be gone.
      if (!isDrawn.current || !isShown.current) return tellUndone(error, typedWords('meeting')(given as Data))
      // A `Refusal` ends here: nothing is put back and editing does not open again.
      if (error instanceof Refusal) return
      tellUndone(error)
      // What was typed stands there again, for another try.
      for (const [name, value] of Object.entries(given)) draft.set(name as keyof typeof fields, value as never)
      // These are the marks of the render that sent the request, from before `forget` emptied
      // them.
      setMarks(marks)
      // When members chosen outside editing could not be saved, this opens the form too, with the
      // choice waiting in the draft.
      setEditing(true)
      setFailed(true)
    })
  }
  const save = () => {
    // The minutes may have been closed, or the right to edit withdrawn, while somebody was typing.
    // Returning before `forget` keeps the text, so it can still be copied.
    if (!canEdit) return
    if (fields.title.trim() === '') return setFailed(true)
    // Clearing first is possible because `changes`, `standings` and `hasChanges` are constants of
    // this render and still hold what was typed when `send` gets them. Clearing after `send` would
    // work against a failure that has to restore them.
    forget()
    setEditing(false)
    // Without changes, saving just ends the editing and sends nothing.
    if (hasChanges) send(changes, standings)
  }
  const removeMeeting = async () => {
    // Counted before the question, so that it can say what will be deleted along with the meeting.
    // The button stays disabled until `isWhole`, as the counts would be too low before that.
    const effects = [...goingWith(state, meeting.rid), ['comments', await countComments(peer, meeting.rid)] as const]
    if (!(await ask('modals.meeting.deleteMeetingConfirm', { what: meeting.title, effects }))) return
    deleteMeetingItem(peer, state, meeting.rid)
    onClose()
  }
  // Two kinds of people end up here. Without a `phone` it is a member, who is only taken out of
  // the draft and comes back on cancel; with one it is an invitation, deleted at once after a
  // question.
  const removePerson = async (person: Attendee) => {
    if (person.phone === undefined)
      return draft.set(
        'members',
        fields.members.filter((id) => String(id) !== person.id),
      )
    // An invitation is an item of its own, so this can't wait until the meeting is saved.
    if (await ask('modals.confirm.kick', { about: person })) deleteMeetingItem(peer, state, person.id)
  }
  const invite = () =>
    openModal('meetingInvite', {
      gid: group.id,
      meetingId: meeting.rid,
      members: fields.members,
      // Saved with the rest where the meeting is being edited; otherwise nothing else would save it.
      onChoose: (members) =>
        isEditing ? draft.set('members', withChoice(latest.current.members, fields.members, members)) : send({ members }),
    })

  const edit = async () => {
    // Nothing is sent to unlock: `isUnlocked` changes only how this view treats the minutes, and
    // the stored meeting stays finalized. Once it is set, `isClosed` is false, so the question is
    // not asked again on the next edit.
    if (isClosed) {
      const signers = people.filter(({ hasSigned }) => hasSigned).map(({ name }) => name)
      const values = { count: signers.length, names: intl.formatList(signers) }
      if (!(await ask({ id: 'modals.meeting.changeClosedConfirm', values }))) return
      setUnlocked(true)
    }
    setEditing(true)
  }

  // The viewer's own role as it is stored, not as it is marked, so an unsaved change doesn't alter
  // which roles can be given.
  const own = standingOf(meeting, viewer.uid).role
  const isClosed = meeting.isFinalized && !isUnlocked
  const canEdit = rights.canEdit && !isClosed
  // Somebody may close the minutes meanwhile: what was typed can't be saved any more, but still be read and copied.
  const isEditor = isEditing && (canEdit || hasChanges)

  // The order matters. Closed minutes also make `canEdit` false, so they must be tested first or
  // the message would say "not allowed" instead. The last case is left for an update that failed
  // although the title is filled in.
  const problem = isClosed
    ? CLOSED_MEANWHILE
    : !canEdit
      ? 'message.notAllowed'
      : fields.title.trim() === ''
        ? 'modals.meeting.meetingNameCantBeEmpty'
        : 'common.simpleError'

  const content = (
    <form
      noValidate
      onSubmit={(event) => {
        // Without this the browser would load the page anew. React also passes the event up
        // through portals, so it is stopped before a form further out could take it as its own.
        event.preventDefault()
        event.stopPropagation()
        save()
      }}
      className="flex min-h-0 min-w-0 flex-[6] flex-col"
    >
      <div className="min-h-0 flex-1 overflow-y-auto px-6 pt-3 pb-4">
        {isEditor ? (
          <>
            <MeetingForm fields={fields} set={draft.set} canMove={rights.canMove} showError={hasFailed} storedNote={meeting.note} />
            <TagsSection
              gid={group.id}
              tags={state.tags}
              chosen={fields.tags}
              onChoose={(tags) => draft.set('tags', withChoice(latest.current.tags, fields.tags, tags))}
            />
          </>
        ) : (
          <Facts peer={peer} meeting={meeting} tags={state.tags} canEdit={canEdit} />
        )}
        {!isEditor && <Minutes gid={group.id} meeting={meeting} people={people} canEdit={canEdit} />}
        <Section titleId="modals.meeting.members" icon="Members" onAdd={canEdit && invite}>
          <PeopleRows
            people={people}
            isGroupAdmin={(id) => !!known.get(Number(id))?.isAdmin}
            editing={
              isEditor && canEdit
                ? {
                    // What can be given depends on three things: the viewer's own role, the role
                    // the person has now, and whether the viewer is an administrator of the group.
                    rolesFor: (role) => rolesToGive(own, role, viewer.isAdmin),
                    // Merged into the earlier marks of the same person, so a second change, made
                    // to another part of the standing, doesn't undo the first. The function form
                    // also holds when two changes come before the next render.
                    onStanding: (id, change) => setMarks((before) => ({ ...before, [id]: { ...before[id], ...change } })),
                    onRemove: (person) => void removePerson(person),
                  }
                : null
            }
          />
        </Section>
        <ItemCards kind="agenda" group={group} state={state} meeting={meeting} canEdit={canEdit} isClosed={isClosed} />
        <ItemCards kind="approval" group={group} state={state} meeting={meeting} canEdit={canEdit} isClosed={isClosed} />
        <FilesSection peer={peer} parentId={meeting.rid} canAdd={canEdit} isAdmin={viewer.isAdmin} isClosed={isClosed} />
        {isEditor && rights.canDelete && (
          <Button
            variant="tonal"
            color="error"
            fullWidth
            startIcon={<DeleteIcon className="w-5" />}
            disabled={!isWhole}
            onPress={() => void removeMeeting()}
            data-testid="delete-meeting"
          >
            {text('button.delete')}
          </Button>
        )}
      </div>
      {isEditor && (
        <ModalFoot className="border-dividerBorder border-t py-3">
          {(hasFailed || !canEdit) && (
            <Typography role="alert" variant="body2" color="error" className="me-auto">
              {text(problem)}
            </Typography>
          )}
          <Button color="secondary" className="px-4" onPress={() => void cancel()} data-testid="cancel-edit-button">
            {text('button.cancel')}
          </Button>
          <Button type="submit" variant="contained" disabled={!canEdit} data-testid="save-meeting">
            {text('button.save')}
          </Button>
        </ModalFoot>
      )}
    </form>
  )
  // Made once and placed in either layout: as a page of its own on mobile, in the column at the
  // side otherwise. Leaving the thread closes the whole modal.
  const comments = <ThreadSection target={{ peer, parentId: meeting.rid }} filter={onlyComments} onLeave={onClose} />
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      width="lg"
      height="min(900px, 92vh)"
      fullScreenBelow="md"
      isBare
      titleFormattedMessageId={page === 'comments' ? 'modals.meeting.meetingChatTitle' : 'modals.meeting.meetingEditModalTitle'}
      {...(page === 'comments' && { backHandler: () => setPage('meeting') })}
      actions={
        rights.canEdit &&
        !isEditing &&
        page === 'meeting' && (
          <IconButton
            size="small"
            aria-label={text('modals.meeting.editMeeting')}
            onPress={() => void edit()}
            className="-my-1"
            data-testid="enable-edit-button"
          >
            <EditIcon />
          </IconButton>
        )
      }
      testId="meeting-modal"
    >
      {isMobile ? (
        <ModalPages page={page} depth={page === 'comments' ? 1 : 0}>
          {page === 'comments' ? comments : content}
          {page === 'meeting' && !isEditor && (
            <button
              type="button"
              onClick={() => setPage('comments')}
              data-testid="open-meeting-comments"
              className="flex h-13 shrink-0 items-center justify-center gap-2 border-dividerBorder border-t font-medium text-primary text-sm [--icon-color:var(--color-primary)]"
            >
              <CommentIcon className="w-5" />
              {capital(text('modals.meeting.navigateToCommentsLabel'))}
              <UnreadBadge peer={peer} rid={meeting.rid} />
            </button>
          )}
        </ModalPages>
      ) : (
        <div className="flex min-h-0 flex-1 border-dividerBorder border-t">
          {content}
          <aside
            aria-label={text('modals.meeting.meetingChatTitle')}
            className="flex min-h-0 min-w-0 flex-[4] flex-col border-dividerBorder border-s"
          >
            {comments}
          </aside>
        </div>
      )}
    </ModalFrame>
  )
}
