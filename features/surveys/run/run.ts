import { useEffect, useMemo, useRef, useState } from 'react'
import { Api } from '../../../api'
import { whileOnline } from '../../../app/account/online'
import { serviceNow } from '../../../app/account/service-time'
import { changeItem } from '../../../app/features/items'
import { Refusal } from '../../../app/features/outbox'
import { tell } from '../../../app/notices'
import { answerReceiver } from '../../../app/peers/group'
import type { UiPeer } from '../../../app/peers/peer'
import { equal } from '../../../app/state'
import { SharedDB } from '../../../app/storage/shared'
import type { Survey } from '../definition'
import { type Answer, type Answers, FINISHED, isUnfinished, readAnswers, type Sheet, sheets, writeAnswers } from '../sheets'

interface Run {
  rid: string
  startedAt: number
  /** Resolves once the service has the sheet. */
  sent: Promise<void>
}

const keyOf = (peer: UiPeer, rid: string) => `${peer.key} ${rid}`

/** Answers given on this device that the sheet doesn't hold yet. */
async function unsaved(peer: UiPeer, rid: string): Promise<Answers> {
  try {
    return readAnswers((await SharedDB.getTempData(keyOf(peer, rid)))?.data ?? '')
  } catch (error) {
    console.warn('Unsaved answers can not be read', error)
    return {}
  }
}

const keep = (peer: UiPeer, rid: string, answers: Answers): void =>
  void SharedDB.setTempData(keyOf(peer, rid), writeAnswers(answers)).catch((error) => console.warn('Answers can not be kept', error))

/** One participant on the way through a survey. The sheet is saved after every question, and a later visit goes on with it. */
export function useRun(peer: UiPeer, survey: Survey, all: readonly Sheet[]) {
  const [run, setRun] = useState<Run | null>(null)
  const [given, setGiven] = useState<Answers>({})
  const [at, setAt] = useState(0)
  const [isBusy, setBusy] = useState(false)
  const unfinished = all.find((sheet) => sheet.senderId === Api.getUid() && isUnfinished(sheet))
  // What is answered on another device comes with the sheet.
  const sheet = all.find(({ rid }) => rid === run?.rid)
  const written = sheet?.answers
  const saved = useMemo(() => readAnswers(written ?? ''), [written])
  const answers = useMemo(() => ({ ...saved, ...given }), [saved, given])
  const latest = useRef({ run, answers, sheet })
  latest.current = { run, answers, sheet }
  const hold = (next: Answers) => {
    setGiven(next)
    if (run) keep(peer, run.rid, next)
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: whenever the sheet has changed
  useEffect(() => {
    const left = Object.entries(given).filter(([question, answer]) => !equal(answer, saved[question]))
    if (left.length < Object.keys(given).length) hold(Object.fromEntries(left))
  }, [saved])

  // It may be finished there, too. What was written here since then is refused, and given back to be read.
  const isOver = sheet !== undefined && !isUnfinished(sheet) && !isBusy
  // biome-ignore lint/correctness/useExhaustiveDependencies: once
  useEffect(() => {
    if (!isOver) return
    setRun(null)
    if (Object.values(given).some(({ text }) => text))
      changeItem(peer, sheet.rid, { answers: writeAnswers(answers) }, { seen: { answers: writeAnswers(saved) } }).catch((error) =>
        console.warn('Answers came too late', error),
      )
  }, [isOver])

  const begin = async () => {
    if (unfinished) {
      const own = await unsaved(peer, unfinished.rid)
      const held = { ...readAnswers(unfinished.answers), ...own }
      setGiven(own)
      const open = survey.questions.findIndex(({ id }) => !held[id])
      setAt(open < 0 ? survey.questions.length - 1 : open)
      return setRun({ rid: unfinished.rid, startedAt: Number(unfinished.start_time) || unfinished.date, sent: Promise.resolve() })
    }
    const startedAt = serviceNow()
    const { rid, sent } = sheets.add(
      peer,
      'submission',
      { start_time: String(startedAt), status: 0 },
      { receiver: answerReceiver(peer.id) },
    )
    setGiven({})
    setAt(0)
    setRun({ rid, startedAt, sent })
    // Members see no answers but their own, so only the service knows that there are enough.
    sent.catch(() => {
      setRun((now) => (now?.rid === rid ? null : now))
      tell(survey.submission_limit > 0 ? 'survey.exceeded' : 'message.notSent')
    })
  }

  const save = async (fields: object = {}) => {
    const { run: now, answers: all, sheet: stored } = latest.current
    if (!now) return
    // A change of what is stored here outlives the program, also while the sheet itself is on its way.
    if (!stored) await now.sent
    await changeItem(peer, now.rid, { start_time: now.startedAt, status: 0, answers: writeAnswers(all), ...fields })
  }

  /** Whether the service has the whole sheet, or gets it once there is a connection. */
  const finish = async (): Promise<'sent' | 'kept' | 'failed'> => {
    const { run: now } = latest.current
    if (!now) return 'failed'
    setBusy(true)
    const failed = (error: unknown) => {
      console.error('The answers were not sent', error)
      // Its reason was told already, with what was written.
      if (!(error instanceof Refusal)) tell('message.notSent')
    }
    try {
      const sent = save({ end_time: serviceNow(), status: FINISHED }).then(() => {
        void SharedDB.removeTempData(keyOf(peer, now.rid)).catch(() => {})
        return true
      })
      const hasArrived = await whileOnline(sent)
      if (!hasArrived) sent.catch(failed)
      setRun(null)
      return hasArrived ? 'sent' : 'kept'
    } catch (error) {
      failed(error)
      return 'failed'
    } finally {
      setBusy(false)
    }
  }

  const ends = run && survey.duration_limit > 0 ? run.startedAt + survey.duration_limit * 60_000 : null

  return {
    isRunning: run !== null,
    hasUnfinished: unfinished !== undefined,
    answers,
    at,
    isBusy,
    ends,
    begin,
    finish,
    answer(question: string, answer: Answer) {
      hold({ ...given, [question]: answer })
    },
    goTo(next: number) {
      setAt(next)
      // The next question doesn't wait for this. What can't be saved now goes with the next answer.
      save().catch((error) => console.warn('The answers are saved later', error))
    },
  }
}
