/*
 * Shows the results of a group's survey in a dialog with one tab for each question. The questions
 * come from the group's schema and the answers from the stored sheets; the two meet in
 * `ResultView`, which lets `resultOf` count them for its question. The outer component decides
 * whether there is enough to show: answers are held back while the history is loading, and an
 * empty screen stands in until then. The only state kept here is the id of the chosen tab, which
 * is checked against the current questions on each render.
 */
import { useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { asRead } from '../../api/direction'
import { useUpToDate } from '../../app/history/up-to-date'
import { useGroup } from '../../app/peers/live'
import { groupPeer } from '../../app/peers/peer'
import { capital, localizeDigits, percentText } from '../../app/texts'
import { MessageText } from '../../ui/conversation/text/MessageText'
import { CatchingUp } from '../../ui/elements/CatchingUp'
import { GoneOption } from '../../ui/elements/form/GoneOption'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { LongList } from '../../ui/kit/components/LongList'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { Tabs } from '../../ui/kit/components/Tabs'
import { ChartIcon, StarFilledIcon } from '../../ui/kit/icons'
import { cutOff } from '../../ui/kit/text/cut-off'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { type Question, QuestionType, useSurveySchema } from './definition'
import { resultOf } from './results'
import { type Sheet, sheets } from './sheets'

/** What all participants have answered, question by question. */
export default function SurveyResultsModal({ isOpen, onClose, gid }: DialogProps<'surveyResults'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // Keeps the same peer object between renders for as long as `gid` stays the same; the hooks
  // below receive it.
  const peer = useMemo(() => groupPeer(gid), [gid])
  // The questions follow the live group, so one may be added, changed or removed while the dialog
  // is open. What is drawn below must not assume that the list stays as it was.
  const { questions } = useSurveySchema(useGroup(gid))
  const upToDate = useUpToDate(peer)
  // Undefined until the sheets have been read, which is a different thing from an empty list: the
  // first leaves the dialog busy, the second gives results with a count of nothing.
  const stored = sheets.use(peer)?.submission
  // Of a part of the answers any result would be wrong.
  const all = upToDate === 'loading' ? undefined : stored
  // Starts as an id that belongs to no question, so the first one is shown. The same fallback
  // applies when the chosen question disappears, without any effect to reset the state.
  const [tab, setTab] = useState('')
  // Three outcomes: without `all` the empty screen is busy and has neither picture nor text; with
  // `all` but no questions it says that there are no answers; otherwise the tabs are drawn.
  // Reading `questions[0]!` is sound only because the empty list was turned away before. While the
  // state is 'catching up' the answers at hand are already shown, with the notice above them.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="sm"
      fullScreenBelow="sm"
      height="80vh"
      isBare
      foot={null}
      title={capital(text('survey.results'))}
      testId="survey-results"
    >
      <CatchingUp isShown={upToDate === 'catching up'} />
      {questions.length === 0 || !all ? (
        <EmptyScreen isBusy={!all} picture={all && <ChartIcon className="w-14 opacity-70" />} text={all && text('survey.noAnswers')} />
      ) : (
        <Tabs
          className="min-h-0 flex-1"
          panelClassName="overflow-y-auto"
          value={questions.some(({ id }) => id === tab) ? tab : questions[0]!.id}
          onChange={setTab}
          items={questions.map((question, index) => ({
            id: question.id,
            name: question.title,
            label: (
              <span className="flex max-w-40 gap-1">
                {localizeDigits(index + 1)}.
                <span dir="auto" className={cutOff(question.title)}>
                  {asRead(question.title)}
                </span>
              </span>
            ),
            content: <ResultView question={question} sheets={all} />,
          }))}
        />
      )}
    </ModalFrame>
  )
}

/** Only that of the chosen question is drawn, and counted. */
function ResultView({ question, sheets: all }: { question: Question; sheets: readonly Sheet[] }) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // The words for yes and no are passed in translated, because they become labels of bars and
  // `resultOf` is given no `intl`. It runs on every render of this view, over the sheets of all
  // participants, and is not memoised.
  const { count, bars, texts, average } = resultOf(question, all, {
    yes: capital(text('form.yesNoTypes.yes')),
    no: capital(text('form.yesNoTypes.no')),
  })
  // Which parts appear depends on the result: `average` is compared with null so that an average
  // of 0 still shows, and it is rounded to one decimal, 3.46 becoming 3.5. Bars are drawn for
  // whatever question has them, and a percentage of 40 is also the width, 40%. An option that is
  // gone keeps its bar but is marked, and an empty label becomes a dash. Written answers are
  // listed for `EXPLANATION` alone, which is also the one type that says so when there are none.
  return (
    <div className="flex flex-col gap-5 px-6 py-6">
      <div>
        <h3 className="font-medium text-base text-typo-primary leading-7">
          <bdi>{asRead(question.title)}</bdi>
        </h3>
        <p className="text-sm text-typo-secondary">
          {capital(intl.formatMessage({ id: 'survey.common.answers' }))}: {localizeDigits(count)}
          {average !== null && (
            <>
              {' · '}
              {intl.formatMessage({ id: 'survey.common.average' })}: {intl.formatNumber(average, { maximumFractionDigits: 1 })}
            </>
          )}
        </p>
      </div>
      {bars.length > 0 && (
        <ul className="flex flex-col gap-4">
          {bars.map((bar) => (
            <li key={bar.id} className="flex flex-col gap-1.5">
              <div className="flex items-baseline justify-between gap-3 text-sm">
                <span className="flex min-w-0 items-center gap-1 text-typo-primary">
                  <bdi className="truncate">
                    {bar.isGone ? (
                      <GoneOption name={bar.label} />
                    ) : question.q_type === QuestionType.POINT ? (
                      localizeDigits(bar.label)
                    ) : (
                      asRead(bar.label) || '-'
                    )}
                  </bdi>
                  {question.q_type === QuestionType.POINT && <StarFilledIcon color="#f5ba14" className="w-4" />}
                </span>
                <span className="shrink-0 text-typo-secondary tabular-nums">
                  {localizeDigits(bar.count)} · {percentText(bar.percentage)}
                </span>
              </div>
              <div className="h-3 overflow-hidden rounded-full bg-background-backgroundDark">
                <div className="h-full rounded-full bg-success transition-[width] duration-500" style={{ width: `${bar.percentage}%` }} />
              </div>
            </li>
          ))}
        </ul>
      )}
      {question.q_type === QuestionType.EXPLANATION &&
        (texts.length > 0 ? (
          <LongList items={texts}>
            {(shown) => (
              <ul className="flex flex-col gap-2.5">
                {shown.map((answer, index) => (
                  <li
                    key={index}
                    className="select-text rounded-xl bg-background-backgroundLight px-4 py-3 text-sm text-typo-primary leading-6"
                  >
                    <MessageText text={answer} className="w-fit max-w-full" />
                  </li>
                ))}
              </ul>
            )}
          </LongList>
        ) : (
          <p className="py-8 text-center text-sm text-typo-secondary">{text('survey.noAnswers')}</p>
        ))}
    </div>
  )
}
