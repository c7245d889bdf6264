/*
 * Draws what a meeting is at a glance: title and status, tags, time, then either the place or the
 * link, and the note. Everything is worked out from the props at each render and nothing is kept
 * here. A missing date, note or list of tags leaves no empty row behind. The one thing that can be
 * changed is the status, which goes out through setStatus and isn't offered once the meeting is
 * finalized.
 */
import { type ReactNode, Suspense } from 'react'
import { useIntl } from 'react-intl'
import { openLink, webAddress } from '../../../app/host'
import type { UiPeer } from '../../../app/peers/peer'
import { capital, durationText } from '../../../app/texts'
import { MessageText } from '../../../ui/conversation/text/MessageText'
import { Button } from '../../../ui/kit/components/Button'
import { ChipLabel } from '../../../ui/kit/components/ChipLabel'
import { Icon, type IconName } from '../../../ui/kit/icons/Icon'
import { lazyUnit } from '../../../ui/kit/lazy-unit'
import { EmojiText } from '../../../ui/kit/text/EmojiText'
import { tagsOf } from '../card/MeetingLabels'
import { MeetingStatusChip } from '../card/MeetingStatusChip'
import { setStatus } from '../meetings'
import type { Meeting, Tag } from '../model'
import { dayText, spanText } from '../texts'

/**
 * The map's code is fetched only when a meeting has a place to draw. MapView is a named export, so
 * it is handed on as the default one that a lazy component is made from. While it loads, an empty
 * box as high as the map keeps the rows below from jumping.
 */
const MapView = lazyUnit(async () => ({ default: (await import('../../../ui/elements/map/MapView')).MapView }))

/** What one wants to know of a meeting at a glance. */
export function Facts({ peer, meeting, tags, canEdit }: { peer: UiPeer; meeting: Meeting; tags: readonly Tag[]; canEdit: boolean }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // The length is in minutes, while durationText gets milliseconds: 90 becomes 5,400,000. A length
  // of 0 means that none is given, and the brackets after the time are left out. A meeting with a
  // point on the map but no words for it shows the name of its type instead of the location.
  const { title, date, duration, type, location, place, link, note } = meeting
  // Decides only about the button to join: the link itself is shown as it was typed even where no
  // address comes out of it. Type 0 is held at a place, so a link that it may still carry is
  // ignored.
  const address = type === 0 ? null : webAddress(link)
  const shown = tagsOf(tags, meeting.tags)
  return (
    <div className="flex flex-col gap-4 pt-1 pb-5">
      <div className="flex items-start gap-3">
        <h2 className="min-w-0 flex-1 font-semibold text-typo-primary text-xl leading-8">
          <bdi className="[overflow-wrap:anywhere]">
            <EmojiText text={title} />
          </bdi>
        </h2>
        <MeetingStatusChip
          status={meeting.status}
          onChange={canEdit && !meeting.isFinalized ? (status) => setStatus(peer, meeting.rid, status) : undefined}
          className="mt-0.5"
        />
      </div>
      {shown.length > 0 && (
        <div className="flex flex-wrap gap-1.5">
          {shown.map(({ rid, title: name, color }) => (
            <ChipLabel key={rid} text={name} backgroundColor={color || undefined} data-testid="tag-label" />
          ))}
        </div>
      )}
      {date !== null && (
        <Fact icon="CalendarEvent">
          {dayText(date)}
          <span className="block text-typo-secondary text-xs">
            {spanText(date, duration)}
            {duration > 0 && ` (${durationText(duration * 60_000)})`}
          </span>
        </Fact>
      )}
      {type === 0 ? (
        (location || place) && (
          <Fact icon="LocationPin">
            <bdi>{location || capital(text('modals.meeting.meetingTypes.0'))}</bdi>
            {place && (
              <Suspense fallback={<div className="h-48" />}>
                <MapView place={[Number(place.latitude), Number(place.longitude)]} className="mt-1 h-48 w-full rounded-xl" />
              </Suspense>
            )}
          </Fact>
        )
      ) : (
        <Fact icon="VideoCamera">
          {capital(text('modals.meeting.meetingTypes.1'))}
          {link && (
            <span className="flex flex-wrap items-center gap-x-3 gap-y-1.5">
              <bdi dir="ltr" className="text-typo-secondary text-xs [overflow-wrap:anywhere]">
                {link}
              </bdi>
              {address && (
                <Button size="small" variant="tonal" onPress={() => openLink(address)} data-testid="join-meeting">
                  {text('modals.meeting.meetingCardButtons.joinMeeting')}
                </Button>
              )}
            </span>
          )}
        </Fact>
      )}
      {note && (
        <Fact icon="TextLines">
          <MessageText text={note} className="w-fit max-w-full" />
        </Fact>
      )}
    </div>
  )
}

/**
 * One row with its icon. Without min-w-0 a long word or address would push the row wider than the
 * dialog instead of wrapping.
 */
const Fact = ({ icon, children }: { icon: IconName; children: ReactNode }) => (
  <div className="flex gap-3 text-sm text-typo-primary leading-6">
    <Icon name={icon} color="secondary" className="mt-0.5 w-5" />
    <div className="min-w-0 flex-1 select-text">{children}</div>
  </div>
)
