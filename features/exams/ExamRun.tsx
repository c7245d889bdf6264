import { useEffect, useMemo, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../api'
import { whileOnline } from '../../app/account/online'
import { serviceNow, useIsPast } from '../../app/account/service-time'
import { openModal } from '../../app/modals'
import type { UiPeer } from '../../app/peers/peer'
import { tellDeleted } from '../../app/refusals'
import { equal } from '../../app/state'
import { capital } from '../../app/texts'
import type { Cell } from '../../ui/elements/form/element'
import { sendAnswerFile } from '../../ui/elements/form/place'
import { useSaving } from '../../ui/elements/use-saving'
import { Steps } from '../../ui/kit/components/fields/choices'
import { useBreakpoint } from '../../ui/kit/hooks/layout'
import { type ExamDefinition, pagesOf, questionOrder } from './definition'
import { FinishPage, ResultPage, SignUpPage, StartPage } from './run-pages'
import { keepAnswers, keptAnswers, PATIENCE } from './running'
import { deadlineOf } from './scores'
import {
  addExamSubmission,
  closeRun,
  type ExamAnswer,
  ExamAnswerState,
  endRun,
  type Sheet,
  updateExamSubmission,
  withAnswers,
} from './sheets'
import { type Failure, TakePage } from './TakePage'

export interface ExamRunProps {
  peer: UiPeer
  definition: ExamDefinition
  rid: string
  /** Null until the attempt has begun. */
  sheet: Sheet | null
  isEnding: boolean
}

/** One attempt, from the start page to the last one. */
export function ExamRun({ peer, definition, rid, sheet, isEnding }: ExamRunProps) {
  const intl = useIntl()
  const isNarrow = useBreakpoint() === 'mobile'
  const [isContinuing] = useState(sheet !== null)
  const [pages] = useState(() => pagesOf(definition))
  const questions = useMemo(() => questionOrder(definition, rid), [definition, rid])
  const [at, setAt] = useState(0)
  const [isSending, setSending] = useState(false)
  const [failure, setFailure] = useState<Failure | null>(null)
  const [given, setGiven] = useState<readonly ExamAnswer[]>(() => keptAnswers(rid))
  const [files, setFiles] = useState<Readonly<Record<string, File | null>>>({})
  // What is answered on another device comes with the sheet.
  const saved = sheet?.answers
  const answers = useMemo(() => withAnswers(saved ?? [], given), [saved, given])
  const isOpen = sheet?.status === ExamAnswerState.ANSWERING
  const latest = useRef({ saved, answers, given, files, isOpen })
  latest.current = { saved, answers, given, files, isOpen }
  const keep = (next: readonly ExamAnswer[]) => {
    latest.current.given = next
    setGiven(next)
    keepAnswers(rid, next)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever the sheet has changed
  useEffect(() => {
    const left = given.filter((one) => !saved?.some((other) => equal(one, other)))
    if (left.length < given.length) keep(left)
  }, [saved])

  const page = pages[at] ?? 'finishPage'
  const goTo = (name: (typeof pages)[number]) => setAt(pages.indexOf(name))

  const answer = (one: ExamAnswer) => {
    latest.current.answers = withAnswers(latest.current.answers, [one])
    keep(withAnswers(latest.current.given, [one]))
  }

  const signingUp = useSaving(() => setAt((before) => before + 1))
  const isBusy = isSending || signingUp.isBusy
  // Its time runs from the press, so nobody waits for a connection first.
  const begin = (info: Cell[] | null) => void signingUp.save(() => whileOnline(addExamSubmission(peer, rid, info)))
  const signUp = (info: Cell[]) => (sheet ? void signingUp.save(() => updateExamSubmission(peer, rid, { info })) : begin(info))

  const sendFile = async (q_id: string, file: File): Promise<boolean> => {
    try {
      const f_id = await sendAnswerFile({ peer, submissionId: rid, senderId: Api.getUid() }, file)
      // Another one may have been picked meanwhile.
      if (latest.current.files[q_id] !== file) return true
      answer({ q_id, f_id })
      setFiles(({ [q_id]: _, ...others }) => others)
      return true
    } catch (error) {
      console.error('A file was not sent', error)
      setFailure({ questionId: q_id })
      return false
    }
  }
  const sendFiles = async (): Promise<boolean> => {
    const sent = await Promise.all(Object.entries(latest.current.files).map(([q_id, file]) => !file || sendFile(q_id, file)))
    return !sent.includes(false)
  }

  // Nobody waits for it: what isn't taken now goes along with the next answer, and is kept here as well.
  const save = () => {
    const { saved = [], answers, given } = latest.current
    if (given.every((one) => saved.some((other) => equal(one, other)))) return
    updateExamSubmission(peer, rid, { answers }, saved).catch((error) => console.warn('The answers are not saved yet', error))
  }
  const saveFiles = () => {
    if (Object.values(latest.current.files).some((file) => file !== null)) void sendFiles().then(save)
  }
  const turn = () => {
    setFailure(null)
    save()
    saveFiles()
  }
  // Whoever looks at another conversation meanwhile has picked them all the same.
  // biome-ignore lint/correctness/useExhaustiveDependencies: at the end alone
  useEffect(() => () => void (latest.current.isOpen && saveFiles()), [])

  const deadline = sheet && deadlineOf(definition, sheet.startTime)
  /** Hands the sheet in. Where the time is up, a file that can't be sent doesn't hold it. */
  const send = async (isLate: boolean): Promise<boolean> => {
    setSending(true)
    setFailure(null)
    try {
      if (!(await sendFiles()) && !isLate) return false
      const endTime = Math.min(serviceNow(), deadline ?? Number.POSITIVE_INFINITY)
      const changes = { answers: latest.current.answers, status: ExamAnswerState.ANSWERED, endTime }
      await updateExamSubmission(peer, rid, changes, latest.current.saved ?? [])
      keepAnswers(rid, [])
      return true
    } catch (error) {
      console.error('The answers were not sent', error)
      setFailure({})
      return false
    } finally {
      setSending(false)
    }
  }
  const afterQuestions = () => setAt(pages.indexOf('examTakePage') + 1)

  const isTimeUp = useIsPast(deadline ?? null)
  const isOver = isOpen && isTimeUp
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the time is up
  useEffect(() => {
    if (!isOver) return
    openModal('info', { textId: 'modals.info.examTimeOutMessage' })
    const { given, files } = latest.current
    const hasOwn = given.length > 0 || Object.values(files).some((file) => file !== null)
    const timer = setTimeout(() => void send(true).then((isSent) => isSent && afterQuestions()), hasOwn ? 0 : PATIENCE)
    return () => clearTimeout(timer)
  }, [isOver])

  const isHandedIn = sheet !== null && !isOpen
  // biome-ignore lint/correctness/useExhaustiveDependencies: once, here or on another device
  useEffect(() => {
    if (!isHandedIn) return
    if (page === 'examTakePage') afterQuestions()
    if (isSending) return
    // Written here and handed in elsewhere: it is refused, and given back to be read.
    if (given.some((one) => one.text && one.text !== saved?.find(({ q_id }) => q_id === one.q_id)?.text))
      updateExamSubmission(peer, rid, { answers }, saved).catch((error) => console.warn('Answers came too late', error))
    keep([])
  }, [isHandedIn])

  // An attempt that was refused, or that an examiner deleted meanwhile, can't go on. What was written in it stays in sight.
  const written = useRef<readonly ExamAnswer[] | null>(null)
  if (sheet) written.current = answers
  const isGone = !sheet && written.current !== null
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => {
    if (!isGone) return
    tellDeleted(written.current!.flatMap(({ text }) => text || []).join('\n\n'))
    keep([])
    closeRun(peer.id)
  }, [isGone])

  // biome-ignore lint/correctness/useExhaustiveDependencies: once, when the person ends it
  useEffect(() => {
    if (!isEnding) return
    if (isOpen) void send(false).then((isSent) => isSent && closeRun(peer.id))
    else closeRun(peer.id)
  }, [isEnding])

  const start = () => {
    const next = pages[at + 1]
    if (isContinuing) goTo('examTakePage')
    else if (next === 'signUpPage') goTo(next)
    else begin(null)
  }

  const names = pages.map((name) => capital(intl.formatMessage({ id: `exam.sectionsTitles.${name}` })))
  return (
    <div className="flex h-full flex-col bg-background-backgroundPaper">
      {!isNarrow && (
        <div className="shrink-0 border-dividerBorder border-b bg-background-backgroundPaper px-6 py-3">
          <div className="mx-auto max-w-2xl">
            <Steps names={names} current={at} />
          </div>
        </div>
      )}
      <div className="min-h-0 flex-1 overflow-y-auto">
        {page === 'startPage' && <StartPage definition={definition} isContinuing={isContinuing} isBusy={isBusy} onStart={start} />}
        {page === 'signUpPage' && <SignUpPage gid={peer.id} elements={definition.signUp ?? []} isBusy={isBusy} onSend={signUp} />}
        {page === 'examTakePage' && (
          <TakePage
            questions={questions}
            answers={answers}
            files={files}
            onAnswer={(one) => !isOver && answer(one)}
            onFile={(id, file) => setFiles((before) => ({ ...before, [id]: file }))}
            onTurn={turn}
            onSend={() => void send(false).then((isSent) => isSent && afterQuestions())}
            isBusy={isBusy}
            failure={failure}
            deadline={definition.durationLimit > 0 ? deadline : null}
          />
        )}
        {page === 'resultPage' && <ResultPage definition={definition} answers={answers} onNext={() => setAt(at + 1)} />}
        {page === 'finishPage' && <FinishPage definition={definition} rid={rid} isBusy={isBusy} onFinish={() => endRun(peer.id)} />}
      </div>
    </div>
  )
}
