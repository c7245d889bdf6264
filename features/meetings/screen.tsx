/*
 * Shows the meetings of one group as cards in order, with a way to open the dialog for a new one,
 * and gives the conversation page this view together with a command for the tags. The state of the
 * meetings is null until it was read; while there is nothing to show and the service is still
 * being asked, a skeleton stands in. After that comes either an empty screen or a scrolling list,
 * which draws its cards in portions as the reader nears the end.
 */
import { type UIEvent, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { useUpToDate } from '../../app/history/up-to-date'
import { openModal } from '../../app/modals'
import { capital } from '../../app/texts'
import { MeetingsSkeleton } from '../../ui/conversation/page/FeatureSkeleton'
import type { FeatureScreen, FeatureViewProps } from '../../ui/conversation/page/feature-screen'
import { NewButton } from '../../ui/elements/outline/NewButton'
import { MoreComing, StillLoading } from '../../ui/elements/StillLoading'
import { UnreadComments } from '../../ui/elements/UnreadComments'
import { Button } from '../../ui/kit/components/Button'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { MovingRows } from '../../ui/kit/components/MovingRows'
import { AddIcon } from '../../ui/kit/icons'
import { MeetingCard } from './card/MeetingCard'
import { EmptyPicture } from './EmptyPicture'
import { useMeetings } from './meetings'
import { inOrder } from './rules'

/** Cards drawn at first, and more with each time the end comes near. */
const PAGE = 20
/**
 * In pixels: with less than this left below the visible part, more cards are drawn.
 */
const NEAR = 600

/** The meetings of a group. What the device holds is there at once; the service adds to it. */
function MeetingView({ peer, group, isAdmin, isGuest }: FeatureViewProps) {
  const intl = useIntl()
  const state = useMeetings(group)
  // With no meetings yet this keeps the skeleton up; with some, it adds the sign below the list
  // that more may come.
  const isLoading = useUpToDate(peer, 'in use') === 'loading'
  const [count, setCount] = useState(PAGE)
  // The last hook of this view. Hooks have to stay above the early return below, since React needs
  // the same ones in the same order at each render.
  const cards = useRef<HTMLDivElement>(null)
  // A null `rid` means that there is no meeting yet; the unread comments open the same dialog with
  // the `rid` of an existing one.
  const newMeeting = () => openModal('meeting', { gid: group.id, rid: null })
  const text = (id: string) => capital(intl.formatMessage({ id }))

  const meetings = state ? inOrder(state.meetings) : []
  // Without an answer of the service nobody knows whether there are none.
  if (!state || (meetings.length === 0 && isLoading)) return <StillLoading peer={peer} outline={<MeetingsSkeleton />} />
  const follow = ({ currentTarget: { scrollHeight, scrollTop, clientHeight } }: UIEvent<HTMLElement>) => {
    // With 45 meetings, a height of 3000, scrolled by 1900 in a window of 600, 500 are left: 20
    // cards become 40, later 60. Then 60 < 45 fails and scrolling changes nothing more.
    if (count < meetings.length && scrollHeight - scrollTop - clientHeight < NEAR) setCount(count + PAGE)
  }
  return (
    <div className="relative flex h-full flex-col bg-background-backgroundLight" data-testid="meeting-subsystem">
      {meetings.length === 0 ? (
        <EmptyScreen
          className="bg-background-backgroundPaper"
          picture={<EmptyPicture className="w-44" />}
          text={text('modals.meeting.emptyMessage')}
          action={
            isAdmin && (
              <Button
                variant="contained"
                size="large"
                startIcon={<AddIcon className="w-5" />}
                onPress={newMeeting}
                data-testid="new-meeting-button"
              >
                {text('modals.meeting.newMeeting')}
              </Button>
            )
          }
        />
      ) : (
        <>
          {/* By keyboard it comes before a list that may be long. */}
          {!isGuest && group.canSendMessage && (
            <NewButton textId="modals.meeting.newMeeting" onPress={newMeeting} testId="new-meeting-button" />
          )}
          <UnreadComments peer={peer} items={meetings} open={(rid) => openModal('meeting', { gid: group.id, rid })} />
          <div className="min-h-0 flex-1 overflow-y-auto px-3 pt-4 pb-24 tablet:px-6" onScroll={follow}>
            <MovingRows list={cards} rows={state} />
            <div ref={cards} className="mx-auto flex max-w-3xl flex-col gap-3">
              {meetings.slice(0, count).map((meeting) => (
                <MeetingCard key={meeting.rid} group={group} meeting={meeting} state={state!} />
              ))}
            </div>
          </div>
          {isLoading && <MoreComing peer={peer} />}
        </>
      )}
    </div>
  )
}

/** What all meetings of the group share. */
const useInfoCommands: FeatureScreen['useInfoCommands'] = ({ group, isGuest }) => [
  !isGuest && {
    textId: 'modals.meeting.tags',
    icon: 'Tag',
    testId: 'meeting-tags',
    run: () => openModal('meetingTags', { gid: group.id }),
  },
]

export default { View: MeetingView, useInfoCommands } satisfies FeatureScreen
