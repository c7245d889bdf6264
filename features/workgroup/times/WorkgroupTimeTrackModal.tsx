/*
 * Lets a working time of a group be entered, or a stored one be corrected when `rid` finds it. The
 * stored track becomes form fields through `timeOf`, a draft collects what the user changes, and
 * `mistakesOf` judges the fields again at each render. On submit `trackOf` turns day and minutes
 * back into instants. Stored times that nobody touched take no part in that way back: they are
 * neither judged again nor sent.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { serviceNow } from '../../../app/account/service-time'
import { useGroup } from '../../../app/peers/live'
import { capital, localizeDigits } from '../../../app/texts'
import { useBefore } from '../../../ui/elements/use-before'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { TimeField } from '../../../ui/kit/components/fields/TimeField'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { ItemEditor, isOwn, itemOf } from '../ItemEditor'
import { work } from '../items'
import { useItemSaving } from '../use-item-saving'
import { hoursText, minutesOf, mistakesOf, timeOf, trackOf } from './working-time'

const TEXTS = 'modals.workgroup.workgroupTimeTrackAddOrUpdate'
/**
 * Choices from 0 to count - 1, so `numbers(24)` ends with 23. The id is the value itself, and only
 * the label has the digits of the language.
 */
const numbers = (count: number) => Array.from({ length: count }, (_, id) => ({ id, label: localizeDigits(id) }))
/**
 * The stored fields whose former values go along with a change, in the names of the track and not
 * of the form.
 */
const TIMES = ['start_date', 'end_date', 'miscellaneous_duration', 'description'] as const
const HOURS = numbers(24)
const MINUTES = numbers(60)

export default function WorkgroupTimeTrackModal({ isOpen, onClose, peer, rid }: DialogProps<'workgroupTimeTrackAddOrUpdate'>) {
  const intl = useIntl()
  // Read once, when the modal mounts. A new entry takes its day from this, so a form left open
  // over midnight keeps the day it began with.
  const [openedAt] = useState(serviceNow)
  const tracks = work.use(peer)?.time_track
  const track = itemOf(tracks, rid)
  const group = useGroup(peer.id)
  const { fields, set, changes, hasChanges } = useDraft(timeOf(track, openedAt))
  const before = useBefore(track, hasChanges)
  // Asks for the keys and not for the values, because a time that was cleared is null and still a
  // change. While this holds, mistakes and duration come from the stored instants. A night from
  // 22:30 to 7:00 would otherwise look swapped as soon as its description is edited, since the
  // form knows only one day for both times.
  const areTimesKept = track !== undefined && !('day' in changes || 'entrance' in changes || 'leaving' in changes)
  const { wasTried, submit } = useItemSaving(peer, 'time_track', rid, onClose)
  // The present is read at each render and not taken from `openedAt`: a leaving time that was
  // still ahead when the form opened becomes right once it has passed.
  const mistakes = mistakesOf(fields, serviceNow(), areTimesKept ? track : null)
  const isRight = Object.values(mistakes).every((mistake) => !mistake)
  // A mistake is the end of a message id, so 'maximumLeave' leads to the text under
  // `error.maximumLeave`. Null stays null, and the field has no error.
  const error = (name: keyof typeof mistakes) => mistakes[name] && intl.formatMessage({ id: `${TEXTS}.error.${mistakes[name]}` })
  const { entrance, leaving, miscellaneous } = fields
  const hasTimes = entrance !== null && leaving !== null
  // Both selects edit one number of minutes and so share these props. Of 95 minutes they show 1
  // and 35; choosing 2 hours gives 2 * 60 + 35 = 155, choosing 10 minutes gives 60 + 10 = 70.
  // Until both times are filled in there is no length to measure against, so they are disabled and
  // show no error.
  const other = { disabled: !hasTimes, isSearchable: false, error: error('miscellaneous'), showError: hasTimes, className: 'flex-1' }
  return (
    <ItemEditor
      {...{ isOpen, onClose, peer, rid, hasChanges }}
      items={tracks}
      texts={TEXTS}
      viewedAs={!isOwn(track, group) && `${TEXTS}.timeTrack`}
      onSubmit={() => {
        // Fields with mistakes aren't converted, as `trackOf` takes both times for given. The
        // instants are split off so that they can be left out below: a changed description sends
        // itself and the other work, but no start and no end.
        const { start_date, end_date, ...others } = isRight ? trackOf(fields) : {}
        // A new item is sent from the second argument, a stored one from the third. An empty third
        // one means that nothing was changed, and then `submit` closes the matter without sending.
        submit(
          isRight,
          { start_date, end_date, ...others },
          areTimesKept ? (hasChanges ? others : {}) : { start_date, end_date, ...others },
          before && Object.fromEntries(TIMES.map((name) => [name, before[name]])),
        )
      }}
      testId="workgroup-time-track"
    >
      <DateField
        labelId={`${TEXTS}.date`}
        value={fields.day}
        onChange={(day) => day !== null && set('day', day)}
        clearable={false}
        disableFuture
        testId="time-track-day"
      />
      <div className="flex gap-3">
        <TimeField
          labelId={`${TEXTS}.entranceTime`}
          value={entrance}
          onChange={(time) => set('entrance', time)}
          error={error('entrance')}
          autoFocus={track === undefined}
          showError={wasTried || hasTimes}
          className="flex-1"
          testId="time-track-entrance"
        />
        <TimeField
          labelId={`${TEXTS}.leavingTime`}
          value={leaving}
          onChange={(time) => set('leaving', time)}
          error={error('leaving')}
          showError={wasTried || hasTimes}
          className="flex-1"
          testId="time-track-leaving"
        />
      </div>
      <p className="mb-5 flex items-baseline justify-between rounded-lg bg-background-backgroundLight px-3 py-2.5 text-sm text-typo-primary">
        {capital(intl.formatMessage({ id: `${TEXTS}.workDuration` }))}
        <span dir="ltr" className="font-medium text-base" data-testid="time-track-duration">
          {hasTimes && isRight ? hoursText(minutesOf(areTimesKept ? track : trackOf(fields))) : '–'}
        </span>
      </p>
      <p className="mb-2 text-typo-secondary text-xs">{capital(intl.formatMessage({ id: `${TEXTS}.durationOfMiscellaneousWork` }))}</p>
      <div className="flex gap-3">
        <Select<number>
          {...other}
          labelId="moment.hour"
          options={HOURS}
          value={Math.floor(miscellaneous / 60)}
          onChange={(hours) => hours !== null && set('miscellaneous', hours * 60 + (miscellaneous % 60))}
          testId="time-track-hours"
        />
        <Select<number>
          {...other}
          error={other.error && ' '}
          labelId="moment.minute"
          options={MINUTES}
          value={miscellaneous % 60}
          onChange={(minutes) => minutes !== null && set('miscellaneous', Math.floor(miscellaneous / 60) * 60 + minutes)}
          testId="time-track-minutes"
        />
      </div>
      <TextField
        labelId={`${TEXTS}.description`}
        value={fields.description}
        onChange={(description) => set('description', description)}
        lines={2}
        testId="time-track-description"
      />
    </ItemEditor>
  )
}
