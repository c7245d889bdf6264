import { Api } from '../../../api'
import type { UiPeer } from '../../../app/peers/peer'
import { useUsers } from '../../../ui/kit/hooks/entities'
import { useSigners } from '../meetings'
import type { Guest, Meeting, Standing } from '../model'
import { standingOf } from '../rules'

/** Somebody who takes part, from the group or from outside. */
export interface Attendee {
  /** A user's number, or the id of a guest's invitation. */
  id: string
  name: string
  avatar: string | null
  placeholder: string
  standing: Standing
  hasSigned: boolean
  /** The minutes were changed after that. */
  hasSignedBefore: boolean
  /** Only people from outside have one here. */
  phone?: string
  isNew?: boolean
}

/** Who takes part in a meeting: those from the group first. */
export function useAttendees(peer: UiPeer, meeting: Meeting, guests: readonly Guest[], members = meeting.members): Attendee[] {
  const users = useUsers({ ids: members })
  const signers = useSigners(peer, meeting.rid)
  return [
    ...users.map(({ id, completeName, avatar, placeholder }) => ({
      id: String(id),
      name: completeName,
      avatar,
      placeholder,
      standing: standingOf(meeting, id),
      hasSigned: signers.includes(id),
      hasSignedBefore: meeting.signedBefore.includes(String(id)),
    })),
    ...guests
      .filter(({ meetingId }) => meetingId === meeting.rid)
      .map(({ rid, name, placeholder, hasSigned, phone, isNew }) => ({
        id: rid,
        name,
        avatar: null,
        placeholder,
        hasSigned,
        hasSignedBefore: meeting.signedBefore.includes(rid),
        phone,
        isNew,
        standing: standingOf(meeting, rid),
      })),
  ]
}

/** The text for somebody's signature; none where he hasn't signed. */
export const signatureId = ({ hasSigned, hasSignedBefore }: Partial<Attendee>): string | undefined =>
  hasSigned ? `modals.meeting.${hasSignedBefore ? 'signedBefore' : 'signed'}` : undefined

export const isOwn = ({ id }: Attendee): boolean => id === String(Api.getUid())
