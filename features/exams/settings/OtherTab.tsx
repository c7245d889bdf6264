/*
 * Shows the exam's duration, submission limit, start and end, and the boxes for what participants
 * see and in which order. It holds no state: inputs read from `fields` and write one field at a
 * time through `set`. Several boxes are worded as the opposite of the stored flag, so they negate
 * it both when reading and when writing. Start and end share `toggle` and `time`, where null means
 * that no moment is set.
 */
import { FormattedMessage, useIntl } from 'react-intl'
import { serviceNow } from '../../../app/account/service-time'
import { localizeDigits } from '../../../app/texts'
import { CheckboxField } from '../../../ui/kit/components/fields/choices'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { CountField } from '../../../ui/kit/components/fields/NumberField'
import { Select } from '../../../ui/kit/components/fields/Select'
import { isAllChoices, showsResult, type timeProblems } from '../definition'
import type { TabProps } from './ExamSettingsModal'

const MINUTE = 60_000
/**
 * The id is the number itself, from 0 to count - 1, so upTo(24) offers 0 to 23. Only the label has
 * localized digits.
 */
const upTo = (count: number) => Array.from({ length: count }, (_, id) => ({ id, label: localizeDigits(id) }))
/**
 * A function, so that the labels are made at each render and not once when the module loads.
 */
const HOURS = () => upTo(24)
const MINUTES = () => upTo(60)

/** Time, number of attempts, and what participants get to see. */
export function OtherTab({
  fields,
  set,
  problems,
  showErrors,
  onNewEnd,
}: TabProps & {
  /**
   * Message ids by field name. Without an entry the date field gets no error.
   */
  problems: ReturnType<typeof timeProblems>
  /**
   * The date field is given its error either way; this decides whether it shows it.
   */
  showErrors: boolean
  /** The end was taken away, to be set anew. */
  onNewEnd: () => void
}) {
  const intl = useIntl()
  // While this is false, the boxes for the result and the random order are disabled. The stored
  // isShuffled isn't cleared, so the box is ticked again once all questions are choices.
  const isChoices = isAllChoices(fields.questions)
  // The limit is stored in minutes and split for the two selects: 135 gives 2 hours and 15
  // minutes. Each select writes the whole sum with the other's part, so choosing 1 hour then
  // stores 1 * 60 + 15 = 75. The longest choice is 23 * 60 + 59 = 1439.
  const hours = Math.floor(fields.durationLimit / 60)
  const minutes = fields.durationLimit % 60
  // Ticking a box sets the service's present time, cut to the minute: 14:05:42 becomes 14:05:00.
  // Unticking sets null, which also hides the date field.
  const toggle = (name: 'startTime' | 'endTime') => (isOn: boolean) => {
    // Runs when the end is ticked as well as when it is unticked, but not when another date is
    // picked.
    if (name === 'endTime') onNewEnd()
    // The field shows no seconds, and nobody waits for them.
    set(name, isOn ? Math.floor(serviceNow() / MINUTE) * MINUTE : null)
  }
  // Called as a function and not used as a component. A component defined in here would be a new
  // type at each render, and React would mount its date field afresh each time.
  const time = (name: 'startTime' | 'endTime', boxId: string, labelId: string) => {
    const problem = problems[name]
    return (
      <>
        <CheckboxField labelId={boxId} value={fields[name] !== null} onChange={toggle(name)} testId={`exam-${name}-box`} />
        {fields[name] !== null && (
          <DateField
            labelId={labelId}
            value={fields[name]}
            onChange={(next) => set(name, next)}
            hasTime
            clearable={false}
            error={problem && intl.formatMessage({ id: problem })}
            showError={showErrors}
            testId={`exam-${name}`}
            className="ms-8 mt-1 max-w-sm"
          />
        )}
      </>
    )
  }
  return (
    <div className="flex flex-col">
      <h3 className="mb-2 font-medium text-sm text-typo-primary">
        <FormattedMessage id="exam.settings.duration.label" />
      </h3>
      <div className="flex max-w-sm gap-3">
        <Select
          className="flex-1"
          labelId="moment.hour"
          hint={intl.formatMessage({ id: 'exam.settings.duration.helperText' })}
          value={hours}
          onChange={(next) => set('durationLimit', (next ?? 0) * 60 + minutes)}
          options={HOURS()}
          isSearchable={false}
          testId="exam-misc-settings-duration-hour"
        />
        <Select
          className="flex-1"
          labelId="moment.minute"
          value={minutes}
          onChange={(next) => set('durationLimit', hours * 60 + (next ?? 0))}
          options={MINUTES()}
          isSearchable={false}
          testId="exam-misc-settings-duration-minute"
        />
      </div>
      <CountField
        className="max-w-sm"
        labelId="exam.settings.submissionLimit"
        hint={intl.formatMessage({ id: 'exam.settings.submissionLimitHelper' })}
        value={fields.submissionLimit}
        onChange={(next) => set('submissionLimit', next ?? 0)}
        maxDigits={6}
        testId="exam-misc-settings-submission-limit"
      />
      <CheckboxField
        labelId="exam.settings.denySubmissionResult"
        value={!fields.hidesSubmissions}
        onChange={(isOn) => set('hidesSubmissions', !isOn)}
      />
      <CheckboxField
        labelId="exam.settings.denyFinishResults"
        value={showsResult(fields)}
        onChange={(isOn) => set('hidesResult', !isOn)}
        disabled={!isChoices}
      />
      {time('startTime', 'exam.settings.setStartTime', 'modals.examCorrection.startDateLabel')}
      {time('endTime', 'exam.settings.setEndTime', 'modals.examCorrection.endDateLabel')}
      <CheckboxField labelId="exam.settings.isInfoFirst" value={!fields.isSignUpFirst} onChange={(isOn) => set('isSignUpFirst', !isOn)} />
      <CheckboxField labelId="exam.settings.showSummaryReport" value={fields.showsSummary} onChange={(isOn) => set('showsSummary', isOn)} />
      <CheckboxField
        labelId="exam.settings.randomQuestionOrder"
        value={isChoices && fields.isShuffled}
        onChange={(isOn) => set('isShuffled', isOn)}
        disabled={!isChoices}
      />
    </div>
  )
}
