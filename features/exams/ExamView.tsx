/*
 * Decides from the live exam of a group what to show: a loading screen, an empty screen while
 * there are no questions, the attempt under way, or the answer sheets so far. Rendering works out
 * a single value, `next`, that says whether an attempt has to be opened or closed, and one effect
 * carries it out through openRun and closeRun. The view then reads the run back from useExam.
 * StartAgain opens a further attempt by hand, under a new random id.
 */
import { useEffect, useMemo } from 'react'
import { FormattedMessage } from 'react-intl'
import { Api } from '../../api'
import { serviceNow, useServiceNow } from '../../app/account/service-time'
import { useUpToDate } from '../../app/history/up-to-date'
import { openModal } from '../../app/modals'
import type { FeatureViewProps } from '../../ui/conversation/page/feature-screen'
import { FormPlaceContext } from '../../ui/elements/form/place'
import { StillLoading } from '../../ui/elements/StillLoading'
import { Button } from '../../ui/kit/components/Button'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { AddIcon, CheckboxIcon } from '../../ui/kit/icons'
import { definitionOf, type ExamDefinition, isSignUpMissing } from './definition'
import { ExamRun } from './ExamRun'
import { ExamSubmissionsList } from './ExamSubmissionsList'
import { closeRun, ExamAnswerState, openRun, useExam } from './sheets'
import { Words } from './Words'

const DAY = 86_400_000

/** Above the own answer sheets, for whoever may try once more. */
function StartAgain({ definition: { startTime, endTime }, onStart }: { definition: ExamDefinition; onStart: () => void }) {
  const now = useServiceNow()
  // The start counts as inside and the end as outside. A missing start becomes 0 and a missing end
  // infinity, so a bound that isn't set doesn't hide the button.
  if (now < (startTime ?? 0) || now >= (endTime ?? Number.POSITIVE_INFINITY)) return null
  return (
    <div className="mx-auto w-full max-w-3xl px-3 pt-3 tablet:max-w-202 tablet:px-5">
      <Button variant="contained" size="large" onPress={onStart} className="w-full tablet:w-auto" data-testid="exam-start-again">
        <Words id="exam.buttons.startExam" />
      </Button>
    </div>
  )
}

/** An exam: an attempt under way, or the answer sheets so far. */
export function ExamView({ peer, group, isAdmin, isGuest }: FeatureViewProps) {
  const exam = useExam(group)
  const isLoaded = useUpToDate(peer) !== 'loading'
  const definition = useMemo(() => definitionOf(group), [group])
  const place = useMemo(() => ({ peer }), [peer])
  const isDesigned = definition.questions.length > 0
  // The first of these is taken as the latest attempt below, so the order of exam.sheets matters.
  const own = exam?.sheets.filter(({ senderId }) => senderId === Api.getUid()) ?? []
  const unfinished = own.find(({ status }) => status === ExamAnswerState.ANSWERING)
  // Own sheets are enough to go on with. Without them the history has to be up to date first, or
  // somebody whose sheets are still loading would look like a newcomer and get a new attempt.
  const isReady = exam !== null && (isLoaded || own.length > 0)

  // Nobody else can tell what the form after the questions asks for. It may have come long after the attempt, though.
  const last = own[0]
  // A sheet without an end time counts from 0 and so is not recent. One that ended 23 hours ago
  // is, one from 25 hours ago isn't.
  const isRecent = last !== undefined && serviceNow() - (last.endTime ?? 0) < DAY
  const unsigned = isRecent && last.rid !== exam?.left && isSignUpMissing(definition, last) ? last : undefined

  // An attempt that was broken off goes on; whoever was never here stands before the first one.
  const isIdle = isReady && isDesigned && !isGuest && exam.run === null
  // The exam may be taken on another device while this one stands before it.
  const isFull = definition.submissionLimit > 0 && own.length >= definition.submissionLimit
  // The run has no own sheet yet, while the limit is reached or another attempt is unfinished, so
  // it can't become a sheet of its own.
  const isTaken = exam !== null && exam.run !== null && own.every(({ rid }) => rid !== exam.run) && (isFull || unfinished !== undefined)
  const open = unfinished ?? unsigned
  // The order decides: an open sheet is continued before anything else, then a taken run is
  // closed, and a new attempt starts by itself for a participant without sheets. Administrators
  // and those with finished sheets get null, which leads to the list.
  const next = !isIdle && !isTaken ? null : open ? open.rid : isTaken ? 'none' : !isAdmin && own.length === 0 ? 'new' : null
  // Because `next` is a plain string, new sheet objects don't run this again. The random id is
  // made here and not while rendering, so repeated renders can't produce several attempts.
  useEffect(() => {
    if (next === 'none') closeRun(group.id)
    else if (next) openRun(group.id, next === 'new' ? Api.createRandomId() : next)
  }, [next, group.id])

  const picture = <CheckboxIcon className="w-20 opacity-80" />
  if (!isReady)
    return (
      <div className="flex h-full bg-background-backgroundPaper">
        <StillLoading peer={peer} picture={picture} />
      </div>
    )
  if (!isDesigned)
    return (
      <EmptyScreen
        picture={picture}
        text={<FormattedMessage id={`emptyScreen.exam.title.${isAdmin ? 'admin' : 'common'}`} />}
        action={
          isAdmin && (
            <Button
              variant="contained"
              size="large"
              startIcon={<AddIcon className="w-5" />}
              onPress={() => openModal('examSettings', { gid: group.id, isNew: true })}
              data-testid="exam-add-question"
            >
              <FormattedMessage id="emptyScreen.exam.buttonTitle" />
            </Button>
          )
        }
        className="h-full bg-background-backgroundPaper"
      />
    )
  // A run wins over the list, and its key gives each attempt an ExamRun with fresh state. While
  // `next` is set and no run is open yet, nothing is drawn, so the list doesn't flash up before
  // the effect.
  const run = exam.run
  return (
    <FormPlaceContext value={place}>
      {run ? (
        <ExamRun
          key={run}
          peer={peer}
          definition={definition}
          isMember={group.isMember}
          rid={run}
          sheet={exam.sheets.find(({ rid }) => rid === run) ?? null}
        />
      ) : (
        !next && (
          <div className="flex h-full flex-col bg-background-backgroundLight">
            {!isAdmin && isLoaded && !isFull && (
              <StartAgain definition={definition} onStart={() => openRun(group.id, Api.createRandomId())} />
            )}
            <div className="min-h-0 flex-1">
              <ExamSubmissionsList group={group} isOwn={!isAdmin} />
            </div>
          </div>
        )
      )}
    </FormPlaceContext>
  )
}
