/*
 * Leads a person through one exam attempt: start, sign-up if the exam asks for it, questions,
 * result and finish. No page number is stored; the page is worked out on each render from the
 * sheet's status, the press on start and whether the result was seen. The sheet comes in as a
 * prop, so handing it in or deleting it elsewhere moves this component on as well. Beginning and
 * signing up go through one shared saving state, whose isBusy reaches the start and sign-up pages.
 */
import { useEffect, useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { whileOnline } from '../../app/account/online'
import { serviceNow } from '../../app/account/service-time'
import { attemptOf } from '../../app/features/attempts'
import { tell } from '../../app/notices'
import type { UiPeer } from '../../app/peers/peer'
import { capital } from '../../app/texts'
import type { Cell } from '../../ui/elements/form/element'
import { useSaving } from '../../ui/elements/use-saving'
import { Steps } from '../../ui/kit/components/fields/choices'
import { useBreakpoint } from '../../ui/kit/hooks/layout'
import { useSecondPress } from '../../ui/kit/hooks/second-press'
import { type ExamDefinition, isSignUpMissing, type PageName, pagesOf, questionOrder } from './definition'
import { FinishPage, ResultPage, SignUpPage, StartPage } from './run-pages'
import { deadlineOf } from './scores'
import { addExamSubmission, closeRun, ExamAnswerState, RULES, type Sheet, updateExamSubmission } from './sheets'
import { TakePage } from './TakePage'

export interface ExamRunProps {
  peer: UiPeer
  definition: ExamDefinition
  isMember: boolean
  rid: string
  /** Null until the attempt has begun. */
  sheet: Sheet | null
}

/** The pages around one attempt, from the first to the last. Which one shows follows from how far it has come. */
export function ExamRun({ peer, definition, isMember, rid, sheet }: ExamRunProps) {
  const intl = useIntl()
  const isNarrow = useBreakpoint() === 'mobile'
  // Fixed at the first render, so the steps don't shift when somebody edits the exam during the
  // attempt.
  const [pages] = useState(() => pagesOf(definition))
  const questions = useMemo(() => questionOrder(definition, rid), [definition, rid])
  // Lives only as long as the component: after a remount a running attempt shows the start page
  // again, this time as one to continue.
  const [hasStarted, setStarted] = useState(false)
  const [isResultSeen, setResultSeen] = useState(false)

  // A sheet that is no longer being answered is checked first, so hasStarted plays no part after
  // handing in. The result page can come up only in that branch, which is why the markup may rely
  // on the sheet being there.
  const pageNow = (): PageName => {
    if (sheet && sheet.status !== ExamAnswerState.ANSWERING) {
      if (isSignUpMissing(definition, sheet)) return 'signUpPage'
      return pages.includes('resultPage') && !isResultSeen ? 'resultPage' : 'finishPage'
    }
    if (!hasStarted) return 'startPage'
    if (sheet) return 'examTakePage'
    // Started, but without a sheet yet: either the sign-up form comes first, or the start page
    // stays until the sheet arrives.
    return pages[1] === 'signUpPage' ? 'signUpPage' : 'startPage'
  }
  const page = pageNow()

  const sending = useSaving(() => {})
  // Its time runs from the press, so nobody waits for a connection first.
  const begin = (info: Cell[] | null) => {
    const begun = addExamSubmission(peer, rid, info)
    // A failed beginning leads back to the start page. If the exam's end has passed, the message
    // says so; otherwise it names the submission limit where there is one, or else just that
    // nothing was sent.
    begun.catch(() => {
      setStarted(false)
      const { endTime, submissionLimit } = definition
      if (endTime !== null && serviceNow() >= endTime) tell('modals.examCorrection.status.end')
      else tell(submissionLimit > 0 ? 'exam.settings.submissionLimitError' : 'message.notSent')
    })
    // The handler above reports the failure; this second one turns it into false, so the saving
    // state gets no rejection.
    void sending.save(() => whileOnline(begun.catch(() => false)))
  }
  // An attempt that already has a sheet only gets its sign-up answers added; otherwise sending the
  // form is what begins it.
  const signUp = (info: Cell[]) => (sheet ? void sending.save(() => updateExamSubmission(peer, rid, { info })) : begin(info))
  const start = () => {
    setStarted(true)
    if (!sheet && pages[1] !== 'signUpPage') begin(null)
  }

  // An attempt that was refused, or that an examiner deleted meanwhile, can't go on.
  const wasThere = useRef(false)
  // Remembers that a sheet was once there, so that the null before the start isn't mistaken for a
  // deletion.
  if (sheet) wasThere.current = true
  const isGone = !sheet && wasThere.current
  // Closing changes state outside this component, so it waits for the effect and doesn't happen
  // while rendering.
  useEffect(() => {
    if (isGone) closeRun(peer.id)
  }, [isGone, peer.id])

  const isSecondPress = useSecondPress()
  const names = pages.map((name) => capital(intl.formatMessage({ id: `exam.sectionsTitles.${name}` })))
  const { isBusy } = sending
  return (
    <div className="flex h-full flex-col bg-background-backgroundPaper">
      {!isNarrow && (
        <div className="shrink-0 border-dividerBorder border-b bg-background-backgroundPaper px-6 py-3">
          <div className="mx-auto max-w-2xl">
            <Steps names={names} current={pages.indexOf(page)} />
          </div>
        </div>
      )}
      <div
        className="min-h-0 flex-1 overflow-y-auto"
        onSubmitCapture={(event) => {
          // The page itself sends it, once a file is there that the first press has waited for.
          const isPressed = (event.nativeEvent as SubmitEvent).submitter !== null
          // A submit triggered by code has no submitter and passes. Only a quick second press of
          // the button is held back.
          if (!isPressed || !isSecondPress()) return
          event.preventDefault()
          // This handler runs in the capture phase, so stopping here keeps the event from reaching
          // the form's own handler further in.
          event.stopPropagation()
        }}
      >
        {page === 'startPage' && (
          <StartPage
            definition={definition}
            isContinuing={sheet !== null}
            isBusy={isBusy}
            onStart={start}
            deadline={sheet && definition.durationLimit > 0 ? deadlineOf(definition, sheet.startTime) : null}
          />
        )}
        {page === 'signUpPage' && <SignUpPage gid={peer.id} elements={definition.signUp ?? []} isBusy={isBusy} onSend={signUp} />}
        {page === 'examTakePage' && (
          <TakePage
            attempt={attemptOf(peer.id, rid, RULES)}
            questions={questions}
            hasClock={definition.durationLimit > 0}
            isMember={isMember}
          />
        )}
        {page === 'resultPage' && <ResultPage definition={definition} sheet={sheet!} onNext={() => setResultSeen(true)} />}
        {page === 'finishPage' && <FinishPage definition={definition} rid={rid} onFinish={() => closeRun(peer.id)} />}
      </div>
    </div>
  )
}
