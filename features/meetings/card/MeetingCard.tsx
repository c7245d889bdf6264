/*
 * Draws a meeting as a card for a list and offers the next thing to do with it. MeetingCard
 * gathers the attendees, the pending change and the viewer's rights, and hands parts of the
 * meeting to the smaller components below. Opening the card and signing both lead to the meeting
 * dialog, joining opens the link, and a new status is sent straight from the chip.
 */
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { asRead } from '../../../api/direction'
import { usePending } from '../../../app/bridge/pending'
import { openLink, webAddress } from '../../../app/host'
import { openModal } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { formatDateByLocale } from '../../../app/texts'
import { UnreadBadge } from '../../../ui/elements/UnreadBadge'
import { Button } from '../../../ui/kit/components/Button'
import { cx } from '../../../ui/kit/components/cx'
import { Spinner, UNDER_WAY } from '../../../ui/kit/components/Spinner'
import { ClockIcon, LinkIcon, LocationPinIcon, SignIcon } from '../../../ui/kit/icons'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import { setStatus } from '../meetings'
import type { Meeting, MeetingsState } from '../model'
import { useAttendees } from '../people/attendees'
import { MeetingMemberAvatars } from '../people/MeetingMemberAvatars'
import { rightsIn, viewerOf } from '../rules'
import { dayText, spanText } from '../texts'
import { MeetingLabels, tagsOf } from './MeetingLabels'
import { MeetingStatusChip } from './MeetingStatusChip'

/** One meeting in a list: when, what, who, and what can be done about it now. */
export function MeetingCard({ group, meeting, state }: { group: JsGroup; meeting: Meeting; state: MeetingsState }) {
  const peer = groupPeer(group.id)
  const people = useAttendees(peer, meeting, state.guests)
  // The kind of change matters: a waiting delete locks the card, while any other pending change
  // leaves it open to a press.
  const pending = usePending(meeting.rid)
  // While this holds, a spinner takes the place of the status chip, so no second status can be
  // chosen on top of a change that is still waiting.
  const isPending = pending !== undefined || meeting.isNew
  // The right to edit isn't enough for the status: once a meeting is finalized, the chip gets no
  // onChange and is only shown.
  const { canEdit } = rightsIn(meeting, viewerOf(group))
  const open = () => openModal('meeting', { gid: group.id, rid: meeting.rid })
  // Status 2 is the cancelled one, as its look in MeetingStatusChip shows; the card then loses its
  // background and the date tile its colour. Attendees have their ids as strings, so the own
  // number is turned into one before the search for a signature. Compared as it is, it would never
  // match and the signing button would stay.
  return (
    <article
      data-testid={isPending ? 'pending-meeting-card' : 'meeting-card'}
      aria-busy={isPending}
      className={cx(
        'relative flex gap-4 rounded-2xl border border-dividerBorder bg-background-backgroundPaper p-4 transition-[border-color,box-shadow] duration-150 has-[[data-open]:hover]:border-primary/45 has-[[data-open]:hover]:shadow-2',
        isPending && UNDER_WAY,
        meeting.status === 2 && 'bg-transparent',
      )}
    >
      <DateTile time={meeting.date} isOff={meeting.status === 2} />
      <div className="flex min-w-0 flex-1 flex-col gap-2.5">
        <div className="flex flex-wrap items-start gap-x-3 gap-y-2">
          <button
            type="button"
            data-open=""
            // Without a network a change may wait for hours, and the agenda is needed all the same.
            disabled={pending === 'delete'}
            onClick={open}
            // The whole card opens it; what can be pressed by itself lies above.
            className="min-w-0 flex-1 basis-44 text-start font-semibold text-base text-typo-primary leading-6 outline-none after:absolute after:inset-0 after:rounded-2xl focus-visible:after:outline-2 focus-visible:after:outline-primary"
          >
            <span dir="auto" className="line-clamp-3 page-side [overflow-wrap:anywhere]">
              <EmojiText text={meeting.title || '–'} />
            </span>
          </button>
          <UnreadBadge peer={peer} rid={meeting.rid} className="mt-0.5" />
          {isPending ? (
            <Spinner className="m-1 size-5 text-primary" />
          ) : (
            <MeetingStatusChip
              status={meeting.status}
              onChange={canEdit && !meeting.isFinalized ? (status) => setStatus(peer, meeting.rid, status) : undefined}
              className="relative z-1 -mt-0.5"
            />
          )}
        </div>
        <When meeting={meeting} />
        <MeetingLabels tags={tagsOf(state.tags, meeting.tags)} />
        {people.length > 0 || meeting.members.length === 0 ? (
          <MeetingMemberAvatars people={people} />
        ) : (
          // Keeps the room of those who are being looked up, so that the cards below stay where they are.
          <div className="h-8" />
        )}
        <MeetingCardActionButton
          meeting={meeting}
          hasSigned={people.some(({ id, hasSigned }) => hasSigned && id === String(Api.getUid()))}
          onOpen={open}
        />
      </div>
    </article>
  )
}

/** The leaf of a calendar. */
function DateTile({ time, isOff }: { time: number | null; isOff: boolean }) {
  // Hidden from screen readers, as `When` gives the date in words. Without a date, a clock fills
  // the tile, so that it keeps its size and the titles in the list stay aligned.
  return (
    <div
      aria-hidden="true"
      className={cx(
        'flex h-16 w-14 shrink-0 flex-col items-center justify-center rounded-xl',
        isOff
          ? 'bg-background-backgroundLight text-typo-secondary'
          : 'bg-[color-mix(in_oklab,var(--color-primary)_10%,transparent)] text-primary',
      )}
    >
      {time === null ? (
        <ClockIcon className="w-6 [--icon-color:currentcolor]" />
      ) : (
        <>
          <span className="font-semibold text-xl leading-6">{formatDateByLocale(time, 'D', 'jD')}</span>
          <span className="max-w-full truncate px-1 text-[0.6875rem] leading-4">{formatDateByLocale(time, 'MMM', 'jMMMM')}</span>
        </>
      )}
    </div>
  )
}

function When({ meeting: { date, duration, type, location } }: { meeting: Meeting }) {
  // A location counts for type 0 only, just as a link counts only for the other types in
  // MeetingCardActionButton.
  const place = type === 0 ? location : ''
  // Nothing at all rather than an empty row, which would still take up a gap in the card's column.
  // With no date but a location 'Room 4' on type 0, the row shows the place alone.
  if (date === null && !place) return null
  return (
    <div className="flex flex-wrap gap-x-4 gap-y-1 text-sm text-typo-secondary leading-5 [--icon-color:var(--color-text-secondary)]">
      {date !== null && (
        <span className="flex items-start gap-1.5">
          <ClockIcon className="mt-0.5 w-4" />
          <span className="flex flex-wrap gap-x-2">
            <span>{dayText(date)}</span>
            <span className="whitespace-nowrap">{spanText(date, duration)}</span>
          </span>
        </span>
      )}
      {place && (
        <span className="flex min-w-0 items-center gap-1.5">
          <LocationPinIcon className="w-4" />
          <bdi className="truncate">{asRead(place)}</bdi>
        </span>
      )}
    </div>
  )
}

/** Minutes that wait for a signature, or else the way into an online meeting. */
function MeetingCardActionButton({ meeting, hasSigned, onOpen }: { meeting: Meeting; hasSigned: boolean; onOpen: () => void }) {
  const intl = useIntl()
  // Meetings of type 0 have no way in, even if a link is stored with them. For the others,
  // webAddress decides whether the link can be used.
  const address = meeting.type === 0 ? null : webAddress(meeting.link)
  // Two separate rules. A finalized meeting needs a viewer who is a member and hasn't signed: with
  // members 5 and 8, viewer 8 gets the button until the signature is there, and viewer 9 never
  // does. Any other meeting needs an address, whoever is looking.
  if (meeting.isFinalized ? hasSigned || !meeting.members.includes(Api.getUid()) : !address) return null
  const text = intl.formatMessage({ id: `modals.meeting.meetingCardButtons.${meeting.isFinalized ? 'signConclusion' : 'joinMeeting'}` })
  // The address can be relied on in onPress, because a meeting that isn't finalized has already
  // returned above when it had none. Signing doesn't happen here: the button only opens the
  // meeting. The wrapper is raised above the layer of the title button that covers the card, or a
  // press would open the meeting instead of the link.
  return (
    <div className="relative z-1 flex w-fit" data-testid="meeting-link">
      <Button
        variant="tonal"
        size="small"
        data-testid="meeting-card-action-button"
        startIcon={meeting.isFinalized ? <SignIcon className="w-4.5" /> : <LinkIcon className="w-4.5" />}
        onPress={() => (meeting.isFinalized ? onOpen() : openLink(address!))}
      >
        {text}
      </Button>
    </div>
  )
}
