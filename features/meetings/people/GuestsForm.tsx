/*
 * Lets people from outside a group be invited to one meeting, but draws the form for it only where
 * INVITATION_BOT is a member of the group. Membership is looked up in the loaded members first
 * and, for groups with asyncMembers, asked of the engine; without the bot a button to bring it in
 * takes the form's place. The form empties itself as soon as an invitation is handed over and
 * takes the text back if that fails. Its parent can call `finish` through the ref, so that a guest
 * who was written but not sent isn't lost on saving.
 */
import { useQuery } from '@tanstack/react-query'
import { type Ref, useImperativeHandle, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { mustBeOnline } from '../../../app/account/online'
import { tellUndone } from '../../../app/features/items'
import { groupPeer } from '../../../app/peers/peer'
import { Button } from '../../../ui/kit/components/Button'
import { Failure } from '../../../ui/kit/components/Failure'
import { CodeField } from '../../../ui/kit/components/fields/CodeField'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { Spinner } from '../../../ui/kit/components/Spinner'
import { Typography } from '../../../ui/kit/components/Typography'
import { useUnsaved } from '../../../ui/kit/hooks/layers'
import { useIsDrawn, useRequest } from '../../../ui/kit/hooks/request'
import { addExternalMember, useMeetings } from '../meetings'
import { INVITATION_BOT } from '../model'
import { isEmail, phoneOf } from '../rules'

/**
 * Compared by identity below: the fields are this very object from a reset until the next
 * keystroke. A reset to an equal copy would break both the check for a second press and the return
 * of a failed invitation.
 */
const EMPTY = { name: '', phone: '', email: '' }

export interface GuestsHandle {
  /** Sends an invitation that was written, but not sent. False where something in it is wrong. */
  finish(): boolean
}

interface Props {
  group: JsGroup
  meetingId: string
  ref: Ref<GuestsHandle>
}

/** Invites people who don't belong to the group, by their mobile number. */
export function GuestsForm({ group, meetingId, ref }: Props) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id: `modals.MeetingInviteMemberModal.${id}` })
  // With asyncMembers a miss in this list proves nothing, so only a hit settles the matter here;
  // the query answers the rest.
  const isKnown = group.members.some(({ peerInfo }) => peerInfo.peer.id === INVITATION_BOT)
  // The member count is part of the key, so a group that grows or shrinks is asked about again.
  const found = useQuery({
    queryKey: ['invitationBot', group.id, group.membersCount],
    queryFn: async () => (await Api.loadMembers(group.id, 1, null, null, [INVITATION_BOT])).members.length > 0,
    enabled: !isKnown && group.asyncMembers,
  })
  // A query that failed without earlier data counts as "not there": the button is drawn, with the
  // error above it.
  const isThere = isKnown || found.data === true
  const { isBusy, error, run: attempt } = useRequest('An invitation failed', (work: () => Promise<unknown>) => work())
  return (
    <section className="flex min-w-0 flex-1 flex-col border-dividerBorder max-laptop:border-t max-laptop:pt-5 laptop:border-s laptop:ps-6">
      <h3 className="mb-2 font-medium text-sm text-typo-primary">{text('inviteExternalMembers')}</h3>
      <Failure error={error ?? found.error} className="mb-2" />
      {found.isLoading ? (
        <Spinner className="mx-auto my-8 text-primary" />
      ) : isThere ? (
        <InvitationForm group={group} meetingId={meetingId} ref={ref} />
      ) : (
        <>
          <Typography variant="body2" color="textSecondary" className="mb-4 leading-6">
            {text('inviteExternalMembersBotDescription')}
          </Typography>
          <Button
            variant="tonal"
            isBusy={isBusy}
            onPress={() =>
              void attempt(async () => {
                mustBeOnline()
                // The engine invites only those it knows.
                await Api.loadAndGetUser(INVITATION_BOT)
                await Api.inviteMember(group.id, INVITATION_BOT)
                // Without asyncMembers the query is switched off, and the form appears once the
                // bot turns up in `group.members`.
                if (group.asyncMembers) await found.refetch()
              })
            }
            data-testid="activate-robot"
          >
            {text('activateRobot')}
          </Button>
        </>
      )}
    </section>
  )
}

function InvitationForm({ group, meetingId, ref }: Props) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id: `modals.MeetingInviteMemberModal.${id}` })
  // Empty until the meetings have loaded; the test for a number already invited finds nothing
  // until then.
  const guests = useMeetings(group)?.guests ?? []
  const [fields, setFields] = useState(EMPTY)
  const [showError, setShowError] = useState(false)
  const [hasSent, setSent] = useState(false)
  const isDrawn = useIsDrawn()
  // Makes a new object with each keystroke, so fields that were typed in and cleared again are no
  // longer EMPTY itself.
  const set = (name: keyof typeof EMPTY) => (value: string) => setFields({ ...fields, [name]: value })

  // Brings the ways of writing an Iranian number to one form: "+98 912 000 0000" and "9120000000"
  // both become "09120000000". Null for a blank or invalid number.
  const phone = phoneOf(fields.phone)
  // An invitation to another meeting doesn't count. The test for null matters: two unreadable
  // numbers would otherwise equal each other.
  const isInvited = guests.some((guest) => guest.meetingId === meetingId && phone !== null && phoneOf(guest.phone) === phone)
  // Worked out on each render, but handed to the fields only once `showError` is set. For the
  // phone the first matching case wins: blank, invalid, already invited. The email may stay blank.
  const errors = {
    name: fields.name.trim() ? null : text('nameRequired'),
    phone: !fields.phone.trim()
      ? text('phoneNumberRequired')
      : !phone
        ? text('phoneNumberInvalid')
        : isInvited
          ? text('invalidNumberErrorMessage')
          : null,
    email: !fields.email.trim() || isEmail(fields.email.trim()) ? null : text('emailInvalid'),
  }
  const isWritten = Object.values(fields).some((text) => text.trim())
  useUnsaved(isWritten)
  const send = (): boolean => {
    // After a successful press the form is empty, and a second one would mark its required fields.
    // On a form from which nothing was sent yet, an empty press does show the errors.
    if (hasSent && fields === EMPTY) return true // pressed twice
    setShowError(true)
    // A null phone already has its error; naming it here also narrows the type to a string for
    // `guest`.
    if (!phone || Object.values(errors).some(Boolean)) return false
    const guest = { name: fields.name.trim(), phone, email: fields.email.trim() }
    // The next one can be written at once, also while there is no connection.
    setFields(EMPTY)
    // The emptied form would otherwise complain at once about a missing name and number.
    setShowError(false)
    setSent(true)
    addExternalMember(groupPeer(group.id), meetingId, guest).catch((error) => {
      // With the form gone there is nowhere to put the text back, so the message carries it, one
      // field to a line and without a blank email.
      if (!isDrawn.current) return tellUndone(error, [guest.name, guest.phone, guest.email].filter(Boolean).join('\n'))
      tellUndone(error)
      // `fields` is still what was typed at the time of sending. It returns only to an untouched
      // form, so that a next guest already being written isn't overwritten.
      setFields((now) => (now === EMPTY ? fields : now))
    })
    return true
  }
  // Has no dependency list, so the handle is renewed with each render and `finish` works on the
  // current fields. With nothing but blanks written it gives true and sends nothing.
  useImperativeHandle(ref, () => ({ finish: () => !isWritten || send() }))
  return (
    <form
      noValidate
      onSubmit={(event) => {
        event.preventDefault()
        // React passes a submit on to the components around it; stopped here, it can't set off a
        // submit handler further up.
        event.stopPropagation()
        send()
      }}
    >
      <Typography variant="body2" color="textSecondary" className="mb-4 leading-6">
        {text('inviteExternalMembersDescription')}
      </Typography>
      <TextField
        label={text('fullName')}
        value={fields.name}
        onChange={set('name')}
        error={showError ? errors.name : null}
        showError={showError}
        testId="guest-name"
      />
      <CodeField
        label={text('mobileNumber')}
        value={fields.phone}
        onChange={set('phone')}
        takesPlus
        error={showError ? errors.phone : null}
        showError={showError}
        testId="guest-phone"
      />
      <TextField
        label={text('emailOptional')}
        value={fields.email}
        onChange={set('email')}
        type="email"
        error={showError ? errors.email : null}
        showError={showError}
        testId="guest-email"
      />
      <Button type="submit" variant="tonal" data-testid="send-invitation">
        {text('sendInvitation')}
      </Button>
    </form>
  )
}
