/*
 * Takes a participant through a survey, and gives administrators the commands for its settings and
 * results. `SurveyView` reads the survey from the group's settings and the sheets of the peer, and
 * `current` picks one page from them. `begin` adds a sheet or returns to an unfinished one and
 * keeps its `rid` in `run`; from then on the state of that sheet decides what is shown.
 * `Questions` works on the attempt behind the sheet, and its last press leads to `finish`, which
 * hands the attempt in.
 */
import { useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../api'
import { asRead } from '../../api/direction'
import { useOnline, whileOnline } from '../../app/account/online'
import { serviceNow, useServiceNow } from '../../app/account/service-time'
import type { Attempt } from '../../app/features/attempt'
import { attemptOf, isAnswering } from '../../app/features/attempts'
import { useUpToDate } from '../../app/history/up-to-date'
import { openModal } from '../../app/modals'
import { tell } from '../../app/notices'
import { answerReceiver } from '../../app/peers/group'
import { durationText, localizeDigits } from '../../app/texts'
import type { FeatureScreen, FeatureViewProps } from '../../ui/conversation/page/feature-screen'
import { AttemptProblem, useAttempt, useGoneQuestions } from '../../ui/elements/attempt'
import { FormPlaceContext } from '../../ui/elements/form/place'
import { StillLoading } from '../../ui/elements/StillLoading'
import { Button } from '../../ui/kit/components/Button'
import { cx } from '../../ui/kit/components/cx'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { useSecondPress } from '../../ui/kit/hooks/second-press'
import { AddIcon, ChartIcon } from '../../ui/kit/icons'
import { hasContent, openingOf, type Question, QuestionType as T, useSurveySchema } from './definition'
import { Countdown } from './run/Countdown'
import { PageView } from './run/PageView'
import { QuestionView } from './run/QuestionView'
import { RULES, sheets } from './sheets'

/** A survey as its participants see it. */
function SurveyView({ peer, group, isAdmin, isGuest }: FeatureViewProps) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const survey = useSurveySchema(group)
  // Undefined as long as there are no sheets to read, which `current` shows as loading and not as
  // a survey without answers.
  const all = sheets.use(peer)?.submission
  const isLoaded = useUpToDate(peer) !== 'loading'
  // A new object on each render would make every reader of the context render again.
  const place = useMemo(() => ({ peer }), [peer])
  // One check serves all pages, so a press that carries over from one page to the next can be told
  // from a new one.
  const isSecondPress = useSecondPress()
  /** The attempt on the screen, from its first question to the page after the last. */
  const [run, setRun] = useState<string | null>(null)
  const [isStarting, setStarting] = useState(false)
  // Stays undefined between `setRun` and the moment the new sheet is in the list. `run` lives only
  // in this component, so after leaving the survey the way back leads through `unfinished`.
  const sheet = all?.find(({ rid }) => rid === run)
  const unfinished = all?.find((one) => one.senderId === Api.getUid() && isAnswering(one))

  // What is begun in time and sent after the end isn't taken: it would change the result, and nobody would see it.
  const isOnline = useOnline()
  // Without an end nothing can arrive too late, so one may start offline. An attempt that is
  // already begun can be resumed offline in either case.
  const mayStart = isOnline || survey.end_time === null || unfinished !== undefined
  const begin = () => {
    setStarting(false)
    // A second sheet would leave the first one unfinished and count as one more submission, so an
    // open one is taken up again.
    if (unfinished) return setRun(unfinished.rid)
    const fields = { start_time: String(serviceNow()), status: 0 }
    const { rid, sent } = sheets.add(peer, 'submission', fields, { receiver: answerReceiver(peer.id) })
    // Doesn't wait for `sent`: the questions appear as soon as the sheet is in the list, and a
    // refusal takes them away again below.
    setRun(rid)
    sent.catch(() => {
      // Takes back this attempt only. If `run` has changed before the refusal arrives, the newer
      // value stays.
      setRun((now) => (now === rid ? null : now))
      // Members see no answers but their own, so only the service knows that there are enough.
      if (openingOf(survey, serviceNow()) !== 'open') tell('survey.isOver')
      else tell(survey.submission_limit > 0 ? 'survey.exceeded' : 'message.notSent')
    })
  }
  const finish = async (attempt: Attempt) => {
    // Null means that the answers are kept until there is a connection. False gets no message
    // here, since `Questions` passes the attempt's `failure` to `AttemptProblem`.
    const isDone = await whileOnline(attempt.handIn())
    if (isDone === null) tell('modals.survey.end.kept')
    // Without a last page, nothing else would say that the answers have arrived.
    else if (isDone && !hasContent(survey.finish_page)) tell('modals.survey.end.thanks')
  }

  // The order of the checks matters: each page relies on what those before it have ruled out, and
  // `Home` is what remains.
  const current = () => {
    const picture = <ChartIcon className="w-20 opacity-80" />
    // Who has taken part, on another device perhaps, isn't asked once more.
    if (!all || !(isLoaded || all.some(({ senderId }) => senderId === Api.getUid()))) return <StillLoading peer={peer} picture={picture} />
    // Must come before `Questions`, which takes a first and a current question for granted. It
    // also catches a survey whose questions are all deleted while somebody answers.
    if (survey.questions.length === 0)
      return (
        <EmptyScreen
          className="bg-background-backgroundPaper"
          picture={picture}
          title={group.name}
          text={group.about}
          action={
            isAdmin && (
              <Button
                variant="contained"
                size="large"
                startIcon={<AddIcon className="w-5" />}
                onPress={() => openModal('surveySettings', { gid: group.id, isNew: true })}
                data-testid="survey-addQuestion"
              >
                {text('survey.addQuestion')}
              </Button>
            )
          }
        />
      )
    if (sheet && isAnswering(sheet))
      return (
        <Questions
          attempt={attemptOf(group.id, sheet.rid, RULES)}
          survey={survey}
          isMember={group.isMember}
          onFinish={finish}
          isSecondPress={isSecondPress}
        />
      )
    // Reached only without an open sheet on the screen. No sheet exists for this page yet; its
    // button calls `begin`, so reading it takes nothing from the time limit.
    if (isStarting)
      return (
        <PageView
          page={survey.start_page}
          action={text('survey.begin')}
          disabled={!mayStart}
          onPress={() => !isSecondPress() && mayStart && begin()}
        />
      )
    // The sheet is no longer being answered here, so the attempt has ended. The page stays until
    // `run` is cleared; without a last page `Home` follows at once.
    if (sheet && hasContent(survey.finish_page))
      return (
        <PageView
          page={survey.finish_page}
          action={intl.formatMessage({ id: 'button.ok' })}
          onPress={() => !isSecondPress() && setRun(null)}
        />
      )
    // `isBusy` covers the gap in which `run` is set but its sheet isn't in the list yet.
    return (
      <Home
        title={group.name}
        about={group.about}
        survey={survey}
        count={all.length}
        hasUnfinished={unfinished !== undefined}
        hasAnswered={all.some((one) => one.senderId === Api.getUid() && !isAnswering(one))}
        isBusy={run !== null && !sheet}
        mayStart={mayStart}
        mayTakePart={!isGuest && (isAdmin || survey.disabled)}
        onStart={() => {
          if (isSecondPress()) return
          // The start page is for a new attempt; whoever has an unfinished one goes straight back
          // to the questions.
          if (hasContent(survey.start_page) && !unfinished) setStarting(true)
          else begin()
        }}
      />
    )
  }
  return (
    <FormPlaceContext value={place}>
      <div className="flex h-full flex-col overflow-y-auto bg-background-backgroundLight" data-testid="survey">
        {current()}
      </div>
    </FormPlaceContext>
  )
}

function Home({
  title,
  about,
  survey,
  count,
  hasUnfinished,
  hasAnswered,
  isBusy,
  mayStart,
  mayTakePart,
  onStart,
}: {
  title: string
  about: string | null
  survey: ReturnType<typeof useSurveySchema>
  /**
   * The sheets in this device's list, unfinished ones included. With a limit of 50, the 50th
   * closes the button for those who see them all; members see only their own, so for them the
   * service has to refuse.
   */
  count: number
  hasUnfinished: boolean
  hasAnswered: boolean
  isBusy: boolean
  /** False while there is no connection, where that is needed. */
  mayStart: boolean
  /**
   * False for guests. Administrators may take part even while `disabled` is false, which shuts out
   * the other members.
   */
  mayTakePart: boolean
  onStart: () => void
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // Opens and closes by itself, also in front of somebody who waits.
  const opening = openingOf(survey, useServiceNow())
  // Without a type it counts all questions. One with an unknown type number is in the total but in
  // none of the lines by type.
  const amount = (type?: number) => survey.questions.filter(({ q_type }) => type === undefined || q_type === type).length
  // A line whose value is the number 0 is left out, except the first. A limit of 0 minutes passes
  // through `&&` as 0 and hides its line, while 10 becomes the text for 600,000 ms.
  const lines = [
    ['survey.questionsAmount', amount()],
    ['survey.pointAmount', amount(T.POINT)],
    ['survey.choiceAmount', amount(T.MULTIPLE_CHOICE)],
    ['survey.yesNoAmount', amount(T.YES_NO)],
    ['survey.textAmount', amount(T.EXPLANATION)],
    // The clock runs from the start.
    ['survey.duration', survey.duration_limit && durationText(survey.duration_limit * 60_000)],
  ] as const
  // Whoever has begun may finish.
  const isFull = !hasUnfinished && survey.submission_limit > 0 && count >= survey.submission_limit
  // The button's text gives the first reason that applies: full before offline, offline before
  // resuming or answering again. Outside the opening times `opening` itself completes the text id,
  // so its other values need texts named `survey.notYet` and `survey.isOver`.
  return (
    <div className="m-auto flex w-full max-w-md flex-col items-center gap-5 px-6 py-10">
      <ChartIcon color="primary" className="w-16" />
      <div className="text-center">
        <h2 dir="auto" className="font-bold text-lg text-typo-primary">
          {asRead(title)}
        </h2>
        {about && (
          <p dir="auto" className="mt-1 text-balance text-sm text-typo-secondary leading-6">
            {asRead(about)}
          </p>
        )}
      </div>
      <dl className="w-full rounded-2xl bg-background-backgroundPaper px-5 py-2 shadow-1">
        {lines.map(([id, value], index) =>
          index > 0 && value === 0 ? null : (
            <div key={id} className={cx('flex items-center justify-between py-2.5 text-sm', index > 0 && 'border-dividerBorder border-t')}>
              <dt className={index === 0 ? 'font-medium text-typo-primary' : 'text-typo-secondary'}>{text(id)}</dt>
              <dd className="font-medium text-typo-primary tabular-nums">{localizeDigits(value)}</dd>
            </div>
          ),
        )}
      </dl>
      {/* Nobody should answer once more because they aren't sure. */}
      {hasAnswered && !hasUnfinished && <p className="text-center text-sm text-typo-primary">{text('modals.survey.end.thanks')}</p>}
      {mayTakePart && opening === 'open' && <p className="text-center text-typo-secondary text-xs">{text('survey.seenByAdmins')}</p>}
      {!mayTakePart ? (
        <p className="text-center text-sm text-typo-secondary">{text('survey.isClosed')}</p>
      ) : opening === 'open' ? (
        <Button
          variant="contained"
          size="large"
          disabled={isFull || !mayStart}
          isBusy={isBusy}
          onPress={onStart}
          className="min-w-40"
          data-testid="survey-start"
        >
          {text(
            isFull
              ? 'survey.exceeded'
              : !mayStart
                ? 'common.offline'
                : hasUnfinished
                  ? 'survey.resume'
                  : hasAnswered
                    ? 'survey.answerAgain'
                    : 'survey.start',
          )}
        </Button>
      ) : (
        <p className="text-center text-error text-sm">{text(`survey.${opening}`)}</p>
      )}
    </div>
  )
}

/**
 * Shows one question at a time. The position is kept as a question's id and turned into an index
 * on each render, because administrators may change the questions meanwhile.
 */
function Questions({
  attempt,
  survey,
  isMember,
  onFinish,
  isSecondPress,
}: {
  attempt: Attempt
  survey: ReturnType<typeof useSurveySchema>
  isMember: boolean
  onFinish: (attempt: Attempt) => Promise<void>
  isSecondPress: () => boolean
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const { answers, at: turnedTo, deadline, isBusy, failure } = useAttempt(attempt)
  const answerTo = ({ id }: Question) => answers.find(({ q_id }) => q_id === id)
  useGoneQuestions(survey.questions, answers)
  const [isMissing, setMissing] = useState(false)
  const { questions } = survey
  // Whoever comes back goes on where nothing is answered yet.
  const [first] = useState(() => questions.find((one) => !answerTo(one))?.id ?? questions.at(-1)!.id)
  // An id finds its question again after others were added, deleted or moved; a stored index would
  // then point to a different one.
  const found = questions.findIndex(({ id }) => id === (turnedTo ?? first))
  // Whoever stands at a question that is deleted meanwhile goes on where it was.
  const last = useRef(0)
  // If the third of five questions is deleted, index 2 stays and shows the one that followed. If
  // the fifth is deleted, 4 is cut to 3, the new last one.
  const at = found < 0 ? Math.min(last.current, questions.length - 1) : found
  // Noted on each render, because once the question is gone its former place can't be found out
  // any more.
  last.current = at
  // Exists for certain: `at` is within the list, and `SurveyView` shows this component only when
  // there are questions.
  const question = questions[at]!
  const answer = answerTo(question)
  const isLast = at === questions.length - 1
  // Stars that were taken back are no answer.
  const isAnswered = answer !== undefined && answer.text?.trim() !== '' && Number(answer.rate ?? 1) > 0
  // Other programs save a choice without anything to choose.
  const isAnswerable = question.q_type !== T.MULTIPLE_CHOICE || question.choices.length > 0
  // Only the way forward is checked; the button for the previous question turns without looking at
  // the answer.
  const next = () => {
    if (isSecondPress()) return
    // A text of spaces or a rate of "0.0" counts as unanswered. An answer without `rate` passes
    // the check for stars, since 1 is assumed. A required choice with no options doesn't hold
    // anybody up.
    const isOpen = question.isRequired && isAnswerable && !isAnswered
    // Set in both cases, so a press that passes also clears the message of an earlier one.
    setMissing(isOpen)
    if (isOpen) return
    if (isLast) void onFinish(attempt)
    else attempt.turn(questions[at + 1]!.id)
  }
  return (
    <div className="mx-auto flex w-full max-w-2xl flex-1 flex-col p-4 tablet:py-8">
      <div className="flex min-h-8 items-center justify-between px-1 pb-3">
        <span className="text-sm text-typo-secondary tabular-nums">{localizeDigits(`${at + 1} / ${survey.questions.length}`)}</span>
        {deadline !== null && <Countdown ends={deadline} />}
      </div>
      <div className="rounded-2xl bg-background-backgroundPaper px-6 pt-6 pb-3 shadow-1" data-testid="survey-question">
        <QuestionView
          key={question.id}
          question={question}
          answer={answer}
          onAnswer={(given) => {
            // The message goes with the first change; whether the new answer is enough is decided
            // at the next press.
            setMissing(false)
            // `QuestionView` hands on only the value. The `q_id` added here is what `answerTo`
            // finds it by.
            attempt.answer({ q_id: question.id, ...given })
          }}
          problem={isMissing ? text('survey.required') : null}
        />
      </div>
      <div className="px-1 pt-4 empty:hidden">
        <AttemptProblem isMember={isMember} failure={failure} />
      </div>
      <div className="flex items-center justify-between gap-3 py-5">
        <Button disabled={at === 0 || isBusy} onPress={() => attempt.turn(questions[at - 1]!.id)}>
          {text('survey.previous')}
        </Button>
        <span aria-hidden="true" className="flex min-w-0 flex-wrap justify-center gap-1.5">
          {survey.questions.length <= 20 &&
            survey.questions.map(({ id }, index) => (
              <span key={id} className={cx('size-2 rounded-full transition-colors', index === at ? 'bg-primary' : 'bg-field/50')} />
            ))}
        </span>
        <Button variant="contained" isBusy={isBusy} disabled={isLast && !isMember} onPress={next} data-testid="survey-next">
          {text(isLast ? 'survey.finish' : 'survey.next')}
        </Button>
      </div>
    </div>
  )
}

export default {
  View: SurveyView,
  // Others get an empty list, so the settings and results are offered to administrators only.
  useInfoCommands: ({ group, isAdmin }) =>
    isAdmin
      ? [
          {
            textId: 'modals.dialogInfo.group.survey.settings',
            icon: 'Settings',
            testId: 'survey-open-settings',
            run: () => openModal('surveySettings', { gid: group.id }),
          },
          {
            textId: 'modals.dialogInfo.group.survey.results',
            icon: 'Chart',
            testId: 'survey-open-results',
            run: () => openModal('surveyResults', { gid: group.id }),
          },
        ]
      : [],
} satisfies FeatureScreen
