/*
 * Draws the pages a participant goes through in an attempt: start, sign-up, result and finish,
 * along with the countdown. Each of them puts its content into `Page`, a form whose submit button
 * is the way on, and tells the caller through a callback, so the order of pages is decided
 * outside. Sign-up values are the one thing kept beyond a page's life, in a map and in local
 * storage. Opening times and the countdown follow the service's clock.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { lasting } from '../../api/lasting'
import { useOnline } from '../../app/account/online'
import { useServiceNow } from '../../app/account/service-time'
import { useIsPending } from '../../app/bridge/pending'
import { readStoredJson, removeStored, writeStored } from '../../app/storage/local'
import { capital, durationText, localizeDigits, numberText } from '../../app/texts'
import { MessageText } from '../../ui/conversation/text/MessageText'
import { answersToKeep, type Cell, type FieldValue, toStoredValue } from '../../ui/elements/form/element'
import { FormField } from '../../ui/elements/form/FormField'
import { renamed } from '../../ui/elements/form/options'
import { holdingFiles } from '../../ui/elements/form/place'
import { problemOf } from '../../ui/elements/form/rules'
import { Button } from '../../ui/kit/components/Button'
import { cx } from '../../ui/kit/components/cx'
import { ReadingContext, useReading } from '../../ui/kit/components/fields/reading'
import { Icon } from '../../ui/kit/icons/Icon'
import { type ExamDefinition, type ExamPage, type PageName, QUESTION_TYPES } from './definition'
import { FilePicture } from './FilePicture'
import { resultOf } from './scores'
import type { Sheet } from './sheets'
import { clockText, momentText } from './texts'
import { Words } from './Words'

/** One page of an attempt, with the way on below it. Enter takes that way too. */
export function Page({
  name,
  children,
  foot,
  testId,
  onSubmit,
}: {
  /**
   * Picks the text that names the form for screen readers.
   */
  name: PageName
  children: ReactNode
  foot: ReactNode
  testId: string
  onSubmit: () => void
}) {
  const intl = useIntl()
  const form = useRef<HTMLFormElement>(null)
  // The way on goes through `reading`: submitting calls its `save` with the form, and `onSubmit`
  // is what it was given to call.
  const reading = useReading(onSubmit)
  // The button that led here is gone, and the keyboard would be nowhere.
  useEffect(() => {
    // Focus moves only if it has fallen back to the body, so a field that already holds it isn't
    // robbed. The `tabIndex` of -1 is what lets a form take focus at all.
    if (document.activeElement === document.body) form.current!.focus({ preventScroll: true })
  }, [])
  return (
    <form
      ref={form}
      tabIndex={-1}
      noValidate
      aria-label={capital(intl.formatMessage({ id: `exam.sectionsTitles.${name}` }))}
      onSubmit={(event) => {
        // Without this the browser would send the form itself and load the page anew.
        event.preventDefault()
        reading.save(event.currentTarget)
      }}
      className="mx-auto flex w-full max-w-2xl flex-col gap-5 px-4 py-6 outline-none tablet:px-6"
      data-testid={testId}
    >
      <ReadingContext value={reading}>
        {children}
        <div className="flex flex-wrap items-center justify-end gap-3 pt-2">{foot}</div>
      </ReadingContext>
    </form>
  )
}

const Said = ({ page }: { page: ExamPage }) => (
  <>
    <FilePicture rid={page.f_id} />
    {page.desc && (
      <div className="text-base text-typo-primary leading-7">
        <MessageText text={page.desc} />
      </div>
    )}
  </>
)

export function StartPage({
  definition,
  isContinuing,
  isBusy,
  onStart,
  deadline,
}: {
  definition: ExamDefinition
  /**
   * Changes the button's label and hides the limits, which matter before the first press.
   */
  isContinuing: boolean
  isBusy: boolean
  onStart: () => void
  /** Of an attempt that was begun before: its time runs on. */
  deadline: number | null
}) {
  const intl = useIntl()
  const now = useServiceNow()
  const { startTime, endTime, questions, durationLimit, submissionLimit } = definition
  // The start belongs to the open time and the end doesn't: with 1000 and 2000 the exam is open
  // from 1000 to 1999. Outside it the submit button is disabled, and that stops Enter too, since
  // browsers don't submit through a disabled default button.
  const isEarly = startTime !== null && now < startTime
  const isLate = endTime !== null && now >= endTime
  // The remaining times further down get 999 ms added, so that a second that has begun counts in
  // full: 1 ms left becomes 1000.
  return (
    <>
      {deadline !== null && <Countdown until={deadline} />}
      <Page
        name="startPage"
        testId="exam-start-page"
        onSubmit={onStart}
        foot={
          <Button
            variant="contained"
            size="large"
            isBusy={isBusy}
            disabled={isEarly || isLate}
            type="submit"
            className="w-full tablet:w-auto"
            data-testid="exam-start-button"
          >
            <Words id={`exam.buttons.${isContinuing ? 'continueExam' : 'startExam'}`} />
          </Button>
        }
      >
        <Said page={definition.start} />
        {definition.showsSummary && (
          <dl className={FACTS}>
            <Fact id="modals.examCorrection.questionsDetails.totalQuestions" value={questions.length} isStrong />
            {QUESTION_TYPES.map(({ name, type }) => {
              // A type without questions gets no row. The comparison yields false there, where a
              // bare count would make React print a 0.
              const count = questions.filter(({ q_type }) => q_type === type).length
              return count > 0 && <Fact key={name} id={`modals.examCorrection.questionsDetails.${name}`} value={count} />
            })}
          </dl>
        )}
        {/* The clock runs from the press, and perhaps there is no other attempt: nobody should begin just to have a look. */}
        {!isContinuing && (durationLimit > 0 || submissionLimit > 0) && (
          <dl className={FACTS}>
            {durationLimit > 0 && <Fact id="exam.settings.duration.label" value={durationText(durationLimit * 60_000)} isStrong />}
            {submissionLimit > 0 && <Fact id="exam.settings.submissionLimit" value={submissionLimit} isStrong />}
          </dl>
        )}
        {(startTime !== null || endTime !== null) && (
          <div className="flex flex-col gap-1 text-sm text-typo-secondary leading-6">
            <p className="font-medium text-typo-primary">
              <Words id={`modals.examCorrection.status.${isEarly ? 'pending' : isLate ? 'end' : 'start'}`} />
            </p>
            {isEarly && (
              <p>
                <Words id="modals.examCorrection.remainingTimeToStart" /> {durationText(startTime - now + 999)}
              </p>
            )}
            {!isEarly && !isLate && endTime !== null && (
              <p>
                <Words id="modals.examCorrection.remainingTimeToEnd" /> {durationText(endTime - now + 999)}
              </p>
            )}
            {startTime !== null && (
              <p>{capital(intl.formatMessage({ id: 'modals.examCorrection.startDate' }, { startDate: momentText(startTime) }))}</p>
            )}
            {endTime !== null && (
              <p>{capital(intl.formatMessage({ id: 'modals.examCorrection.endDate' }, { endDate: momentText(endTime) }))}</p>
            )}
          </div>
        )}
      </Page>
    </>
  )
}

/**
 * Stands below `StartPage`, which reads it while rendering, and by then the whole module has been
 * evaluated.
 */
const FACTS = 'divide-y divide-dividerBorder rounded-2xl border border-dividerBorder bg-background-backgroundPaper px-4 text-sm'

const Fact = ({ id, value, isStrong }: { id: string; value: number | string; isStrong?: boolean }) => (
  <div className={cx('flex items-center justify-between py-2.5', isStrong ? 'font-medium text-typo-primary' : 'text-typo-secondary')}>
    <dt>
      <Words id={id} />
    </dt>
    <dd className="tabular-nums">{localizeDigits(value)}</dd>
  </div>
)

type Values = Readonly<Record<string, FieldValue>>

/** Sign-up forms that were left half filled in, by exam. Of picked files only the names outlive the page. */
const left = new Map<number, Values>()
/**
 * A prefix: the exam's gid is appended, so each exam has an entry of its own.
 */
const LEFT = lasting('account', 'exam-sign-up ')

/** What the exam wants to know of the person. */
export function SignUpPage({
  gid,
  elements,
  isBusy,
  onSend,
}: {
  gid: number
  elements: NonNullable<ExamDefinition['signUp']>
  isBusy: boolean
  onSend: (info: Cell[]) => void
}) {
  // The map comes first because it can still hold picked files, of which storage has just the
  // names. A form never touched before starts empty.
  const [values, setValues] = useState<Values>(() => left.get(gid) ?? readStoredJson(LEFT + gid, {}))
  useEffect(() => {
    left.set(gid, values)
    // A form that was merely opened leaves no entry in storage.
    if (Object.keys(values).length > 0) writeStored(LEFT + gid, answersToKeep(values))
  }, [gid, values])
  // Holds the elements of the previous run, so that the effect below can tell old option names
  // from new ones.
  const known = useRef(elements)
  // Examiners may give an option another name meanwhile.
  useEffect(() => {
    // Has to be read before the next line overwrites it, or old and new would be the same and no
    // renamed option would be found.
    const before = known.current
    known.current = elements
    setValues((held) => renamed(held, before, elements))
  }, [elements])
  // Problems stay hidden until the first try to send, so nobody is scolded for fields not reached
  // yet.
  const [showError, setShowError] = useState(false)
  const given = (tag: string) => values[tag] ?? null
  // A single problem in any element stops the sending, and the draft in storage goes only after
  // that check.
  const send = () => {
    // Set before the check, as that may return early and the fields then have to show what is
    // wrong.
    setShowError(true)
    if (elements.some((element) => problemOf(element, given(element.tag)))) return
    removeStored(LEFT + gid)
    // Empty values are dropped, so with three elements of which one was filled in, a single cell
    // is sent. The caller can't expect every tag to be there.
    onSend(elements.map(({ tag, type }) => ({ tag, value: toStoredValue(given(tag), type) })).filter(({ value }) => value !== ''))
  }
  return (
    <Page
      name="signUpPage"
      testId="exam-sign-up-page"
      onSubmit={send}
      foot={
        <Button variant="contained" size="large" isBusy={isBusy} type="submit" data-testid="exam-sign-up-send">
          <Words id="button.send" />
        </Button>
      }
    >
      <div>
        {elements.map((element, index) => (
          <div key={element.tag} data-testid={`exam-signup-form-field-${index}`}>
            <FormField
              element={element}
              value={given(element.tag)}
              onChange={(value) => {
                // Called outside the updater, because React may run an updater twice in strict
                // mode and expects it to have no effects.
                const held = holdingFiles(element, value)
                // Built on the latest values and not on those of this render, so two changes in
                // quick succession don't undo each other.
                setValues((before) => ({ ...before, [element.tag]: held }))
              }}
              showError={showError}
            />
          </div>
        ))}
      </div>
    </Page>
  )
}

export function ResultPage({ definition, sheet, onNext }: { definition: ExamDefinition; sheet: Sheet; onNext: () => void }) {
  // The most is that of this sheet, so questions added after it was handed in don't lower the
  // result.
  const { correct, wrong, score, most } = resultOf(definition, sheet)
  const intl = useIntl()
  // The first entry of each pair is both the React key and the end of the text's id.
  const facts = [
    ['correct', localizeDigits(correct)],
    ['wrong', localizeDigits(wrong)],
    ['grade', `${numberText(score)} ${intl.formatMessage({ id: 'outOf' })} ${numberText(most)}`],
  ]
  return (
    <Page
      name="resultPage"
      testId="exam-result-page"
      onSubmit={onNext}
      foot={
        <Button variant="contained" size="large" type="submit">
          <Words id="button.next" />
        </Button>
      }
    >
      <dl className="divide-y divide-dividerBorder rounded-2xl border border-dividerBorder bg-background-backgroundPaper px-4">
        {facts.map(([name, value]) => (
          <div key={name} className="flex items-center justify-between py-3 text-base">
            <dt className="text-typo-secondary">
              <Words id={`exam.results.${name}`} />
            </dt>
            <dd className="font-medium text-typo-primary tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
    </Page>
  )
}

/**
 * While handing in is pending with a connection, the button shows as busy. Without one, the wait
 * has no foreseeable end, so the button isn't busy and the clock icon and its text say that the
 * answers are merely kept.
 */
export function FinishPage({ definition, rid, onFinish }: { definition: ExamDefinition; rid: string; onFinish: () => void }) {
  const isPending = useIsPending(rid)
  const isOnline = useOnline()
  // Without a connection nothing is handed in yet, and nobody should go home believing it.
  const isKept = isPending && !isOnline
  return (
    <Page
      name="finishPage"
      testId="exam-finish-page"
      onSubmit={onFinish}
      foot={
        <Button variant="contained" size="large" isBusy={isPending && !isKept} type="submit" data-testid="exam-finish-button">
          <Words id="exam.buttons.finishExam" />
        </Button>
      }
    >
      <p role="status" className="flex items-center gap-2 font-medium text-typo-primary">
        <Icon name={isKept ? 'Clock' : 'Success'} color={isKept ? 'secondary' : 'success'} className="shrink-0" />
        <Words id={isKept ? 'modals.survey.end.kept' : 'exam.submission.status.1'} />
      </p>
      <Said page={definition.finish} />
    </Page>
  )
}

/** Minutes before the end at which screen readers say how much time is left. The clock itself they never say. */
const SAID_MINUTES = [5, 1]

/** What is left of an attempt's time. */
export function Countdown({ until }: { until: number }) {
  // Hides the module's map of the same name: here it is the number of milliseconds left, which
  // goes below zero once the time is up.
  const left = until - useServiceNow()
  const seconds = Math.floor(left / 1000)
  // The time left when the countdown appeared. The state is never set again, so it stays the same
  // through later renders.
  const [first] = useState(left)
  // Finds the smallest mark reached so far, leaving out those already behind when the countdown
  // appeared. Opened with 6 minutes left, it gives 5 minutes from there on and 1 minute at the
  // end. Opened with 4 minutes left, it says nothing until the last minute, as 300,000 isn't below
  // 240,000.
  const said = SAID_MINUTES.map((minutes) => minutes * 60_000).findLast((time) => left <= time && time < first)
  // The status paragraph is there from the start, even while empty, because screen readers
  // announce changes within such a region and may miss one that arrives already filled. The
  // visible clock has the role `timer`, which isn't announced by default. Its colour changes once
  // 60 seconds or fewer are left and again at zero.
  return (
    <>
      <p role="status" className="sr-only">
        {said !== undefined && left > 0 && (
          <>
            <Words id="exam.countdown.remainingTime" /> {clockText(said)}
          </>
        )}
      </p>
      <div
        role="timer"
        data-testid="exam-countdown"
        className={cx(
          'flex h-10 shrink-0 items-center justify-center gap-2 text-sm transition-colors duration-500',
          seconds > 60
            ? 'bg-[color-mix(in_oklab,var(--color-primary)_10%,transparent)] text-typo-primary'
            : seconds > 0
              ? 'bg-[#f6c34a] text-[#3a2a00]'
              : 'bg-[#b3261e] text-white',
        )}
      >
        <Words id="exam.countdown.remainingTime" />
        <span className="font-medium tabular-nums" dir="ltr">
          {clockText(left)}
        </span>
      </div>
    </>
  )
}
