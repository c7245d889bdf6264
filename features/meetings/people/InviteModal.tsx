/*
 * Lets the user choose which members of a group take part in a meeting and, where there is a
 * meeting id, invite guests beside them. The choice is a draft that reaches the caller through
 * `onChoose` on saving, whereas GuestsForm sends its invitations by itself. Saving therefore
 * settles the guest form first and leaves the dialog open if something in it is wrong.
 */
import { useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { useGroup } from '../../../app/peers/live'
import { equal } from '../../../app/state'
import { MembersPicker } from '../../../ui/elements/MembersPicker'
import { Button } from '../../../ui/kit/components/Button'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Typography } from '../../../ui/kit/components/Typography'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { INVITATION_BOT } from '../model'
import { GuestsForm, type GuestsHandle } from './GuestsForm'

/** Who takes part in a meeting: members of the group, and people from outside. */
export default function InviteModal({ isOpen, onClose, gid, meetingId, members, onChoose }: DialogProps<'meetingInvite'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id: `modals.MeetingInviteMemberModal.${id}` })
  const group = useGroup(gid)
  // `members` gives only the starting value. If it changes later the choice stays, while
  // `hasChanges` compares with the new list.
  const [chosen, setChosen] = useState(members)
  // Stays null while no invitation fields are drawn: without a meeting id, or as long as the group
  // lacks the bot.
  const guests = useRef<GuestsHandle>(null)
  if (!group) return null
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={!equal(chosen, members)}
      width={meetingId ? 'md' : 'xs'}
      height="min(760px, 92vh)"
      fullScreenBelow="sm"
      titleFormattedMessageId="modals.meeting.members"
      testId="meeting-invite-modal"
      foot={
        <Button
          variant="contained"
          onPress={() => {
            // Compared with false on purpose: without a form the call yields undefined, and saving
            // must go on. It comes before `onChoose` and `onClose`, or the dialog would close over
            // a faulty invitation.
            if (guests.current?.finish() === false) return
            onChoose(chosen)
            onClose()
          }}
          data-testid="save-invited"
        >
          {text('save')}
        </Button>
      }
    >
      <div className="flex min-h-0 flex-1 flex-col gap-6 laptop:flex-row">
        <section className="flex min-h-96 min-w-0 flex-1 flex-col">
          <h3 className="mb-2 font-medium text-sm text-typo-primary">{text('presentMembersTitle')}</h3>
          <Typography variant="body2" color="textSecondary" className="mb-3">
            {text('presentMembersDescription')} {intl.formatMessage({ id: 'modals.meeting.readers' }, { name: group.name })}
          </Typography>
          <MembersPicker
            group={group}
            value={chosen}
            onChange={setChosen}
            without={[INVITATION_BOT]}
            placeholder={text('searchByNameInMeetingRepository')}
            autoFocus
            testId="meeting-members-search"
          />
        </section>
        {meetingId && <GuestsForm group={group} meetingId={meetingId} ref={guests} />}
      </div>
    </ModalFrame>
  )
}
