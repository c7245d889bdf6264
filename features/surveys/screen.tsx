import { useEffect, useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { useIsPast, useServiceNow } from '../../app/account/service-time'
import { useLoadStatus } from '../../app/history/load-status'
import { openModal } from '../../app/modals'
import { tell } from '../../app/notices'
import { localizeDigits } from '../../app/texts'
import type { FeatureScreen, FeatureViewProps } from '../../ui/conversation/page/feature-screen'
import { FormPlaceContext } from '../../ui/elements/form/place'
import { Button } from '../../ui/kit/components/Button'
import { cx } from '../../ui/kit/components/cx'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { useSecondPress } from '../../ui/kit/hooks/second-press'
import { AddIcon, ChartIcon } from '../../ui/kit/icons'
import { hasContent, openingOf, QuestionType as T, useSurveySchema } from './definition'
import { Countdown } from './run/Countdown'
import { PageView } from './run/PageView'
import { QuestionView } from './run/QuestionView'
import { useRun } from './run/run'
import { sheets } from './sheets'

/** A survey as its participants see it. */
function SurveyView({ peer, group, isAdmin, isGuest }: FeatureViewProps) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const survey = useSurveySchema(group)
  const all = sheets.use(peer)?.submission
  const run = useRun(peer, survey, all ?? [])
  const load = useLoadStatus(peer, { loadMode: 'forward' })
  const [page, setPage] = useState<'start' | 'finish' | null>(null)
  const place = useMemo(() => ({ peer }), [peer])
  const begin = async () => {
    await run.begin()
    setPage(null)
  }
  const finish = async () => {
    const outcome = await run.finish()
    if (outcome === 'failed') return
    if (hasContent(survey.finish_page)) setPage('finish')
    if (outcome === 'kept') tell('modals.survey.end.kept')
    // Without a last page, nothing else would say that the answers have arrived.
    else if (!hasContent(survey.finish_page)) tell('modals.survey.end.thanks')
  }
  const [isTimeUp, setTimeUp] = useState(false)
  const isOver = useIsPast(run.ends)
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the time is up
  useEffect(() => {
    if (!isOver) return
    setTimeUp(true)
    void finish()
  }, [isOver])

  const current = () => {
    if (!all) return <EmptyScreen isBusy />
    if (survey.questions.length === 0)
      return (
        <EmptyScreen
          className="bg-background-backgroundPaper"
          picture={<ChartIcon className="w-20 opacity-80" />}
          title={group.name}
          text={group.about}
          action={
            isAdmin && (
              <Button
                variant="contained"
                size="large"
                startIcon={<AddIcon className="w-5" />}
                onPress={() => openModal('surveySettings', { gid: group.id })}
                data-testid="survey-addQuestion"
              >
                {text('survey.addQuestion')}
              </Button>
            )
          }
        />
      )
    if (run.isRunning) return <Questions run={run} survey={survey} onFinish={finish} />
    if (page === 'start') return <PageView page={survey.start_page} action={text('survey.begin')} onPress={() => void begin()} />
    if (page === 'finish') return <FinishPage page={survey.finish_page} onPress={() => setPage(null)} />
    return (
      <Home
        title={group.name}
        about={group.about}
        survey={survey}
        count={all.length}
        hasUnfinished={run.hasUnfinished}
        // What was begun on another device may still be on its way.
        isBusy={all.length === 0 && load?.isLoading === true}
        mayTakePart={!isGuest && (isAdmin || survey.disabled)}
        onStart={() => (hasContent(survey.start_page) && !run.hasUnfinished ? setPage('start') : void begin())}
      />
    )
  }
  return (
    <FormPlaceContext value={place}>
      <div className="flex h-full flex-col overflow-y-auto bg-background-backgroundLight" data-testid="survey">
        {current()}
      </div>
      {isTimeUp && <TimeUp onClose={() => setTimeUp(false)} />}
    </FormPlaceContext>
  )
}

const FinishPage = ({ page, onPress }: { page: ReturnType<typeof useSurveySchema>['finish_page']; onPress: () => void }) => (
  <PageView page={page} action={useIntl().formatMessage({ id: 'button.ok' })} onPress={onPress} />
)

function TimeUp({ onClose }: { onClose: () => void }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  return (
    <ModalFrame
      onClose={onClose}
      width="xs"
      fullScreenBelow="never"
      foot={
        <Button variant="contained" onPress={onClose} autoFocus>
          {intl.formatMessage({ id: 'button.confirm' })}
        </Button>
      }
    >
      <p className="text-sm text-typo-primary">{text('survey.timeout')}</p>
    </ModalFrame>
  )
}

function Home({
  title,
  about,
  survey,
  count,
  hasUnfinished,
  isBusy,
  mayTakePart,
  onStart,
}: {
  title: string
  about: string | null
  survey: ReturnType<typeof useSurveySchema>
  count: number
  hasUnfinished: boolean
  isBusy: boolean
  mayTakePart: boolean
  onStart: () => void
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // Opens and closes by itself, also in front of somebody who waits.
  const opening = openingOf(survey, useServiceNow())
  const amount = (type?: number) => survey.questions.filter(({ q_type }) => type === undefined || q_type === type).length
  const lines = [
    ['survey.questionsAmount', amount()],
    ['survey.pointAmount', amount(T.POINT)],
    ['survey.choiceAmount', amount(T.MULTIPLE_CHOICE)],
    ['survey.yesNoAmount', amount(T.YES_NO)],
    ['survey.textAmount', amount(T.EXPLANATION)],
  ] as const
  // Whoever has begun may finish.
  const isFull = !hasUnfinished && survey.submission_limit > 0 && count >= survey.submission_limit
  return (
    <div className="m-auto flex w-full max-w-md flex-col items-center gap-5 px-6 py-10">
      <ChartIcon color="primary" className="w-16" />
      <div className="text-center">
        <h2 dir="auto" className="font-bold text-lg text-typo-primary">
          {title}
        </h2>
        {about && (
          <p dir="auto" className="mt-1 text-balance text-sm text-typo-secondary leading-6">
            {about}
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
      {!mayTakePart ? (
        <p className="text-center text-sm text-typo-secondary">{text('survey.isClosed')}</p>
      ) : opening === 'open' ? (
        <Button
          variant="contained"
          size="large"
          rounded="999px"
          disabled={isFull}
          isBusy={isBusy}
          onPress={onStart}
          className="min-w-40"
          data-testid="survey-start"
        >
          {text(isFull ? 'survey.exceeded' : hasUnfinished ? 'survey.resume' : 'survey.start')}
        </Button>
      ) : (
        <p className="text-center text-error text-sm">{text(`survey.${opening}`)}</p>
      )}
    </div>
  )
}

function Questions({
  run,
  survey,
  onFinish,
}: {
  run: ReturnType<typeof useRun>
  survey: ReturnType<typeof useSurveySchema>
  onFinish: () => Promise<void>
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const [isMissing, setMissing] = useState(false)
  const at = Math.min(run.at, survey.questions.length - 1)
  const question = survey.questions[at]!
  const answer = run.answers[question.id]
  const isLast = at === survey.questions.length - 1
  const isAnswered = answer !== undefined && answer.text?.trim() !== ''
  const isSecondPress = useSecondPress()
  const next = () => {
    if (isSecondPress()) return
    const isOpen = question.isRequired && !isAnswered
    setMissing(isOpen)
    if (isOpen) return
    if (isLast) void onFinish()
    else run.goTo(at + 1)
  }
  return (
    <div className="mx-auto flex w-full max-w-2xl flex-1 flex-col p-4 tablet:py-8">
      <div className="flex min-h-8 items-center justify-between px-1 pb-3">
        <span className="text-sm text-typo-secondary tabular-nums">{localizeDigits(`${at + 1} / ${survey.questions.length}`)}</span>
        {run.ends !== null && <Countdown ends={run.ends} />}
      </div>
      <div className="rounded-2xl bg-background-backgroundPaper px-6 pt-6 pb-3 shadow-1" data-testid="survey-question">
        <QuestionView
          key={question.id}
          question={question}
          answer={answer}
          onAnswer={(given) => {
            setMissing(false)
            run.answer(question.id, given)
          }}
          problem={isMissing ? text('survey.required') : null}
        />
      </div>
      <div className="flex items-center justify-between gap-3 py-5">
        <Button disabled={at === 0 || run.isBusy} onPress={() => run.goTo(at - 1)}>
          {text('survey.previous')}
        </Button>
        <span aria-hidden="true" className="flex min-w-0 flex-wrap justify-center gap-1.5">
          {survey.questions.length <= 20 &&
            survey.questions.map(({ id }, index) => (
              <span key={id} className={cx('size-2 rounded-full transition-colors', index === at ? 'bg-primary' : 'bg-field/50')} />
            ))}
        </span>
        <Button variant="contained" isBusy={run.isBusy} onPress={next} data-testid="survey-next">
          {text(isLast ? 'survey.finish' : 'survey.next')}
        </Button>
      </div>
    </div>
  )
}

export default {
  View: SurveyView,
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
