/*
 * Lets somebody fill in an agenda point and gives it to onSubmit. The draft starts from whatever
 * the opener passed in and has just the fields of an AgendaPoint, so it can be handed on as it is.
 * The form doesn't close itself after submitting, and people are chosen from the user's own
 * contacts.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { useContacts } from '../../../app/account/live'
import { personOfContact } from '../../../ui/groups/people-selection/selection'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { PeoplePicker } from '../../../ui/kit/components/fields/PeoplePicker'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { fuzzyFilter } from '../../../ui/kit/text/search'
import type { DialogProps } from '../../../ui/main/modals/dialog'

/** Collects a point to talk about, its date and who is to prepare it. It sends nothing itself. */
export default function MeetingAgendaModal({
  isOpen,
  onClose,
  onSubmit,
  title = '',
  description = '',
  date = null,
  people = [],
}: DialogProps<'meetingAgenda'>) {
  const intl = useIntl()
  // The picker searches these in memory: a blank search lists all contacts, any other ranks them
  // by title. Everything fits in one answer, so next is null and no further page is asked for.
  const contacts = useContacts().map(personOfContact)
  const { fields, set, hasChanges } = useDraft({ title, description, date, people })
  const [showError, setShowError] = useState(false)
  // The error is switched on first, so that pressing the button without a title shows what is
  // missing. A title of spaces is refused too. The button is never disabled here; this check alone
  // holds an incomplete point back.
  const submit = () => {
    setShowError(true)
    if (fields.title.trim() !== '') onSubmit(fields)
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      width="xs"
      titleFormattedMessageId="modals.meetingAgenda.modalTitle"
      onSubmit={submit}
      submitTextId="button.submit"
      testId="meeting-agenda-form"
    >
      <TextField
        labelId="modals.meetingAgenda.title"
        value={fields.title}
        onChange={(next) => set('title', next)}
        autoFocus
        error={fields.title.trim() === '' ? intl.formatMessage({ id: 'modals.meeting.agendaNameCantBeEmpty' }) : null}
        showError={showError}
      />
      <TextField
        labelId="modals.meetingAgenda.description"
        value={fields.description}
        onChange={(next) => set('description', next)}
        lines={2}
      />
      <DateField labelId="modals.meetingAgenda.date" value={fields.date} onChange={(next) => set('date', next)} />
      <PeoplePicker
        labelId="modals.meetingAgenda.responsiblePeople"
        load={(search) => ({ peers: search.trim() ? fuzzyFilter(search, contacts, (person) => [person.title]) : contacts, next: null })}
        value={fields.people}
        onChange={(next) => set('people', next)}
        height={180}
        className="flex-none"
      />
    </ModalFrame>
  )
}
