/*
 * Opens an existing meeting or the form for a new one, depending on whether rid is null.
 * MeetingModal loads the group and its meetings and passes them on to OpenMeeting or NewMeeting.
 * The new one lives only in a draft: its fields, tags and members are all gathered there, and
 * nothing is sent until it is saved. Agenda, approvals and files need a meeting that exists, so
 * the form has only hints about them.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { serviceNow } from '../../../app/account/service-time'
import { openModal } from '../../../app/modals'
import { useGroup } from '../../../app/peers/live'
import { groupPeer } from '../../../app/peers/peer'
import { capital } from '../../../app/texts'
import { useGone } from '../../../ui/elements/use-gone'
import { useHandingOver } from '../../../ui/elements/use-saving'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { useUsers } from '../../../ui/kit/hooks/entities'
import { AboutIcon } from '../../../ui/kit/icons'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { add, typedWords, useMeetings } from '../meetings'
import { type MeetingFields, type MeetingsState, ONLINE } from '../model'
import { MeetingMemberAvatars } from '../people/MeetingMemberAvatars'
import { MeetingForm } from './fields'
import { OpenMeeting } from './OpenMeeting'
import { Section } from './Section'
import { TagsSection } from './TagsSection'

/** A meeting with all that belongs to it, or the form for a new one. */
export default function MeetingModal({ isOpen, onClose, gid, rid }: DialogProps<'meeting'>) {
  const group = useGroup(gid)
  const state = useMeetings({ id: gid })
  const meeting = state?.meetings.find((one) => one.rid === rid)
  // Somebody may delete it while it is open here.
  const isGone = rid !== null && state !== null && !meeting
  // Has to be called before the early return below, as hooks must run at each render. A new
  // meeting has no thread of its own yet, so none is passed for it.
  useGone(isGone, { isOpen, onClose }, rid === null ? undefined : { peer: groupPeer(gid), parentId: rid }, typedWords('meeting'))
  // Draws nothing while the group or its state is still loading.
  if (!group || !state || isGone) return null
  const shared = { group, state, isOpen, onClose }
  return meeting ? <OpenMeeting {...shared} meeting={meeting} /> : <NewMeeting {...shared} />
}

/**
 * A function and not a constant, so that the time and the user are read when a form is opened and
 * not when the module is loaded. Whoever creates the meeting is its first member.
 */
const newMeeting = (): MeetingFields => ({
  title: '',
  date: serviceNow(),
  duration: 0,
  location: '',
  place: null,
  link: '',
  note: '',
  status: 0,
  type: ONLINE,
  tags: [],
  members: [Api.getUid()],
})

function NewMeeting({ group, state, isOpen, onClose }: { group: JsGroup; state: MeetingsState; isOpen: boolean; onClose: () => void }) {
  const intl = useIntl()
  // The function itself is passed, without calling it, so React runs it only for the first render.
  // Otherwise the starting values would get a later date each time, while the draft needs a fixed
  // point to compare with.
  const [stored] = useState(newMeeting)
  const { fields, set, hasChanges } = useDraft(stored)
  const [showError, setShowError] = useState(false)
  const handOver = useHandingOver(onClose)
  // Follows the draft and not anything stored, so the avatars change as soon as other members are
  // chosen.
  const people = useUsers({ ids: fields.members })
  const isNameless = fields.title.trim() === ''
  // The first attempt without a name only brings out the error and disables the button until a
  // name is typed. The title is trimmed on its way out, so ' Stairs ' is sent as 'Stairs'.
  const save = () => {
    setShowError(true)
    if (isNameless) return
    handOver(add(groupPeer(group.id), 'meeting', { ...fields, title: fields.title.trim() }).sent)
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      width="sm"
      fullScreenBelow="sm"
      titleFormattedMessageId="modals.meeting.meetingAddModalTitle"
      onSubmit={save}
      submitTextId="button.save"
      isSubmitDisabled={showError && isNameless}
      testId="meeting-modal"
    >
      <MeetingForm fields={fields} set={set} canMove showError={showError} />
      <TagsSection gid={group.id} tags={state.tags} chosen={fields.tags} onChoose={(tags) => set('tags', tags)} />
      <Section
        titleId="modals.meeting.members"
        icon="Members"
        onAdd={() =>
          openModal('meetingInvite', {
            gid: group.id,
            meetingId: null,
            members: fields.members,
            // The chosen members replace the earlier list in the draft, so the dialog has to
            // return all of them and not only the added ones.
            onChoose: (members) => set('members', members),
          })
        }
      >
        <MeetingMemberAvatars people={people.map((user) => ({ ...user, id: String(user.id), name: user.completeName }))} size="sm" />
      </Section>
      <ul className="flex flex-col gap-1.5 rounded-xl bg-background-backgroundLight px-4 py-3 text-typo-secondary text-xs leading-5">
        {['addAgendaHint', 'addApprovalHint', 'addFileHint'].map((id) => (
          <li key={id} className="flex gap-2">
            <AboutIcon color="secondary" className="mt-0.5 w-4" />
            {capital(intl.formatMessage({ id: `modals.meeting.${id}` }))}
          </li>
        ))}
      </ul>
    </ModalFrame>
  )
}
