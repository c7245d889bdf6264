/*
 * Draws one day as 24 hour rows in a scrolling frame, with buttons for the day before and after.
 * The day is not kept here: it comes in as a prop, and the buttons hand a new one to selectDay.
 * The events of that day are sorted into rows by local hour, and the measured width of the frame
 * decides how many cards stand side by side before the rest move into a popover. A card leads to
 * its group and opens the task or meeting it stands for.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { Dialog, DialogTrigger } from 'react-aria-components/Dialog'
import { Popover } from 'react-aria-components/Popover'
import { useIntl } from 'react-intl'
import { openModal } from '../../app/modals'
import { localizeDigits } from '../../app/texts'
import { Button } from '../../ui/kit/components/Button'
import { cx } from '../../ui/kit/components/cx'
import { IconButton } from '../../ui/kit/components/IconButton'
import { useNavigateKeepSearch } from '../../ui/kit/hooks/router'
import { BriefcaseIcon, CheckboxIcon, ChevronLeftIcon, ChevronRightIcon, ClockIcon, FlagIcon, MeetingIcon } from '../../ui/kit/icons'
import { cutOff } from '../../ui/kit/text/cut-off'
import { EmojiText } from '../../ui/kit/text/EmojiText'
import type { Agenda } from './agenda'
import { dayAround, dayOf, startOf } from './calendar'
import { chosenDay, clock } from './date-texts'
import { selectDay } from './selected-day'
import { capacityOf, eventsOf, type Tag, type TimelineEvent } from './timeline'

/**
 * 0 to 23, matched against getHours(), so rows follow the device's local time.
 */
const HOURS = Array.from({ length: 24 }, (_, hour) => hour)
/**
 * Least height in pixels of an hour with events; an empty one gets 72 / 1.5 = 48.
 */
const ROW = 72
/**
 * The hour scrolled to on a day without events.
 */
const FIRST_IN_SIGHT = 8

/**
 * The color is the end of a CSS variable name: 'warning' becomes var(--color-warning) in
 * EventCard. Record over Tag makes the compiler ask for an entry when a tag is added. Meeting and
 * approval share a color and differ by icon.
 */
const LOOKS: Readonly<Record<Tag, { icon: ReactNode; color: string }>> = {
  project: { icon: <BriefcaseIcon className="w-5" />, color: 'warning' },
  start: { icon: <FlagIcon className="w-5" />, color: 'primary' },
  meeting: { icon: <MeetingIcon className="w-5" />, color: 'info' },
  approval: { icon: <CheckboxIcon className="w-5" />, color: 'info' },
}

/** The chosen day, hour by hour. */
export function WorkspaceTimeline({ agenda, day }: { agenda: Agenda; day: number }) {
  const intl = useIntl()
  const frame = useRef<HTMLDivElement>(null)
  // One card per row until the frame is measured, which happens before the first paint.
  const [capacity, setCapacity] = useState(1)
  // A new object on each render, so the scrolling effect depends on span.from, a number, and not
  // on the span.
  const span = dayAround(day)
  const events = eventsOf(agenda, span)
  // Relies on eventsOf giving the earliest event first. One at 14:30 gives 14.
  const first = events[0] ? new Date(events[0].time).getHours() : FIRST_IN_SIGHT
  // A layout effect, so the corrected capacity is rendered before the browser paints and the rows
  // don't jump from one card to several.
  useLayoutEffect(() => {
    const element = frame.current!
    // A frame 400 px wide inside passes 336 to capacityOf. An unchanged result causes no new
    // drawing of the rows.
    const measure = () => setCapacity(capacityOf(element.clientWidth - 64))
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    // Without this the observer would go on calling setCapacity after the timeline is gone.
    return () => observer.disconnect()
  }, [])
  // The day begins where something happens.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another day is looked at from its beginning
  useEffect(() => {
    const row = frame.current!.querySelector<HTMLElement>(`[data-hour="${Math.max(0, first)}"]`)
    // offsetTop counts from the nearest positioned ancestor, which is the frame because of its
    // 'relative' class; without that class the scroll would land elsewhere. It runs again when the
    // day or the first event's hour changes, so an earlier event that arrives later also moves the
    // view.
    frame.current!.scrollTop = row ? row.offsetTop : 0
  }, [span.from, first])
  // Steps by calendar day and not by 24 hours, so a day of 23 or 25 hours at a clock change is
  // still crossed exactly. From 31 January, go(1) selects the start of 1 February.
  const go = (days: number) => selectDay(startOf(dayOf(day).add({ days })))
  return (
    <section className="flex flex-col gap-2" data-testid="workspace-timeline">
      <header className="flex items-center justify-between gap-2">
        <IconButton aria-label={intl.formatMessage({ id: 'workspace.timeline.previousDay' })} tooltip={false} onPress={() => go(-1)}>
          <ChevronLeftIcon color="secondary" className="w-5" />
        </IconButton>
        <h3 className="text-center font-semibold text-sm text-typo-primary" aria-live="polite" data-testid="timeline-day">
          {chosenDay(day)}
        </h3>
        <IconButton aria-label={intl.formatMessage({ id: 'workspace.timeline.nextDay' })} tooltip={false} onPress={() => go(1)}>
          <ChevronRightIcon color="secondary" className="w-5" />
        </IconButton>
      </header>
      <div
        ref={frame}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard
        tabIndex={0}
        aria-label={chosenDay(day)}
        role="group"
        className="relative h-[55dvh] overflow-y-auto rounded-2xl border border-dividerBorder bg-background-backgroundPaper laptop:h-[66dvh]"
      >
        {HOURS.map((hour) => {
          const own = events.filter(({ time }) => new Date(time).getHours() === hour)
          const shown = own.slice(0, capacity)
          // With room for two and five events in the hour, two cards are shown and the button says
          // +3. Both slices keep the order of events.
          const rest = own.slice(capacity)
          // setHours returns the changed timestamp as a number, which is what clock takes for the
          // label of the row.
          return (
            <div
              key={hour}
              data-hour={hour}
              className="flex border-dividerBorder border-b last:border-b-0"
              style={{ minHeight: own.length > 0 ? ROW : ROW / 1.5 }}
            >
              <span className="w-14 shrink-0 px-2 pt-1.5 text-end text-typo-secondary text-xs">
                {clock(new Date(span.from).setHours(hour))}
              </span>
              <div className="flex min-w-0 flex-1 items-center gap-2 border-dividerBorder border-s p-1.5">
                {shown.map((event) => (
                  <EventCard key={event.id} event={event} className={own.length === 1 ? 'max-w-80' : undefined} />
                ))}
                {rest.length > 0 && (
                  <DialogTrigger>
                    <Button variant="tonal" size="small" className="h-14 shrink-0" data-testid="timeline-more">
                      <bdi dir="ltr">+{localizeDigits(rest.length)}</bdi>
                    </Button>
                    <Popover
                      offset={8}
                      placement="bottom end"
                      className="w-90 overflow-y-auto max-w-[calc(100vw-16px)] rounded-2xl border border-dividerBorder bg-background-backgroundPaper shadow-8 data-entering:animate-[pop-in_120ms_ease-out]"
                    >
                      <Dialog
                        className="flex flex-col gap-2 p-3 outline-none"
                        aria-label={intl.formatMessage({ id: 'workspace.timeline.moreEvents' })}
                      >
                        <h4 className="px-1 font-semibold text-sm text-typo-primary">
                          {intl.formatMessage({ id: 'workspace.timeline.moreEvents' })}
                        </h4>
                        <div className="flex max-h-[40vh] flex-col gap-2 overflow-y-auto">
                          {rest.map((event) => (
                            <EventCard key={event.id} event={event} className="w-full flex-none" />
                          ))}
                        </div>
                      </Dialog>
                    </Popover>
                  </DialogTrigger>
                )}
              </div>
            </div>
          )
        })}
      </div>
    </section>
  )
}

/**
 * The caller sets the width by className: a card alone in its hour is capped so that it doesn't
 * fill the row, and one in the popover takes the full width. An event with isDay shows no clock
 * time, as only its day counts.
 */
function EventCard({ event, className }: { event: TimelineEvent; className?: string }) {
  const intl = useIntl()
  const go = useNavigateKeepSearch()
  const { icon, color } = LOOKS[event.tag]
  const open = () => {
    const gid = event.group.id
    // Not awaited: the modal is asked for while the navigation is still under way.
    void go(`/im/g${gid}`)
    // The two ids are checked one by one; an event with neither only leads to its group.
    if (event.taskId) openModal('task', { gid, taskId: event.taskId })
    if (event.meetingId) openModal('meeting', { gid, rid: event.meetingId })
  }
  // The cast is needed because React's style type knows no custom properties. Background, hover
  // and icon circle mix their shades from this one --tint.
  return (
    <button
      type="button"
      onClick={open}
      data-testid="timeline-event"
      title={event.title}
      style={{ '--tint': `var(--color-${color})` } as React.CSSProperties}
      className={cx(
        'flex h-14 min-w-0 flex-1 cursor-pointer items-center gap-2.5 rounded-xl bg-[color-mix(in_oklab,var(--tint)_10%,transparent)] px-2.5 text-start outline-offset-[-2px] transition-colors hover:bg-[color-mix(in_oklab,var(--tint)_16%,transparent)]',
        className,
      )}
    >
      <span className="flex size-8 shrink-0 items-center justify-center rounded-full bg-[color-mix(in_oklab,var(--tint)_18%,transparent)] [--icon-color:var(--tint)]">
        {icon}
      </span>
      <span className="flex min-w-0 flex-1 flex-col">
        <bdi className={cx(cutOff(event.title), 'font-medium text-sm text-typo-primary leading-5')}>
          <EmojiText text={event.title} />
        </bdi>
        <span className="flex items-center gap-1.5 text-typo-secondary text-xs leading-5 [--icon-color:var(--color-text-secondary)]">
          {!event.isDay && (
            <>
              <ClockIcon className="w-3.5" />
              {`${clock(event.time)} ·`}
            </>
          )}
          <span className="truncate">{intl.formatMessage({ id: `workspace.timeline.tags.${event.tag}` })}</span>
        </span>
      </span>
    </button>
  )
}
