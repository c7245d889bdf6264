import { useMemo } from 'react'
import { Api, type JsGroup } from '../../api'
import { writeJson } from '../../api/exact-json'
import { text } from '../../api/read'
import { serviceNow } from '../../app/account/service-time'
import { type AttemptAnswer, sheetWords } from '../../app/features/attempt'
import { type AttemptRules, followAttempts, startOf } from '../../app/features/attempts'
import type { FeatureCode } from '../../app/features/feature'
import { asText, changedColumns, type Data, lines, rows, settled, singleOf } from '../../app/features/fields'
import { dispatchFeature, readFeature, useFeatureState } from '../../app/features/group-items'
import { sendHeldFilesLater } from '../../app/features/held-files'
import { changeItem } from '../../app/features/items'
import { type Circumstances, type ItemRules, Refusal } from '../../app/features/judge'
import { flag, groupItems, type Item, last, merged, number } from '../../app/features/plain-items'
import type { JsonEnvelope } from '../../app/messages/json'
import { answerReceiver, isGroupAdmin } from '../../app/peers/group'
import type { UiPeer } from '../../app/peers/peer'
import { formatText } from '../../app/texts'
import { answerWords } from '../../ui/elements/form/answer-words'
import { type Cell, isRecord, readCells, readList } from '../../ui/elements/form/element'
import { definitionOf } from './definition'
import { deadlineOf } from './scores'

export const ExamAnswerState = { ANSWERING: 0, ANSWERED: 1, CORRECTED: 2 } as const

export type ExamAnswer = AttemptAnswer

/** One attempt of a participant: the answer sheet. */
export interface Sheet {
  rid: string
  senderId: number
  startTime: number
  endTime: number | null
  status: number
  adminPassed: boolean
  /** Answers of the sign-up form. */
  info: readonly Cell[]
  /** Whether the form was sent, if with nothing in it. */
  hasSignedUp: boolean
  answers: readonly ExamAnswer[]
  isNew: boolean
}

const submission = {
  start_time: last(number),
  end_time: merged(number, settled),
  status: last(number),
  info: merged(text, asText(rows('tag'))),
  answers: merged(text, asText(rows('q_id', { admin_comment: lines }))),
  // "Failed" is a decision, too, and none is none.
  admin_passed: merged(
    flag,
    singleOf((stored) => stored),
  ),
}
const items = groupItems({ submission }, { submission: { admit } })

type State = Awaited<ReturnType<typeof items.code.read>> & {
  /** The attempt on the screen, from its first page to its last. */
  run?: string | null
  /** One whose sign-up form the person didn't want to fill in. */
  left?: string | null
}
type Action = { type: 'OPEN_RUN'; rid: string } | { type: 'CLOSE_RUN'; isLeft: boolean }

/** What the examiners write in a sheet. */
const MARKS = ['admin_score', 'admin_comment', 'admin_passed']

/** Answers stand as they were handed in, and only examiners give marks. */
function admit({ data }: JsonEnvelope, change: Data, { peer }: Circumstances): Data | Refusal {
  const isExaminer = isGroupAdmin(Api.getGroup(peer.id))
  const { answers, ...others } = change
  const inAnswers = changedColumns(answers).filter((name) => name !== 'q_id')
  // Where the exam asks for it last, the sign-up form comes after the answers.
  const ofSheet = Object.keys(others).filter((name) => name !== 'info' || data.info)
  if (!isExaminer && [...inAnswers, ...ofSheet].some((name) => MARKS.includes(name))) return new Refusal('exam.refused.marks')
  const isOpen = (Number(data.status) || ExamAnswerState.ANSWERING) === ExamAnswerState.ANSWERING
  // Two devices may hand in at the same moment. It is done then, and nobody has to read about it.
  if (!isOpen && !isExaminer && inAnswers.length === 0 && !('info' in others)) return {}
  const isByParticipant = inAnswers.some((name) => !MARKS.includes(name)) || (!isExaminer && ofSheet.length > 0)
  return isByParticipant && !isOpen ? new Refusal('exam.refused.handedIn') : change
}

/** What somebody has answered, marked or decided, with the name of each question. */
const wordsIn =
  (group: Pick<JsGroup, 'ext'>): ItemRules['words'] =>
  (to, from) => {
    const { questions, signUp } = definitionOf(group)
    const [is, was] = [to, from].map(({ info, answers }) => ({ info: readCells(readList(info)), answers: readAnswers(text(answers)) }))
    const result =
      'admin_passed' in to && to.admin_passed !== from.admin_passed && formatText(`exam.submission.status.2.${flag(to.admin_passed)}`)
    return [answerWords(signUp ?? [], is!.info, was!.info), sheetWords(questions, is!.answers, was!.answers), result]
      .filter(Boolean)
      .join('\n\n')
  }

export const readAnswers = (stored: string): readonly ExamAnswer[] =>
  readList(stored).flatMap((entry) => {
    if (!isRecord(entry) || entry.q_id === undefined) return []
    const answer = Object.fromEntries(Object.entries(entry).flatMap(([name, value]) => (value === null ? [] : [[name, String(value)]])))
    return [
      { ...answer, ...(answer.admin_score !== undefined && { admin_score: Number(answer.admin_score) || 0 }) } as unknown as ExamAnswer,
    ]
  })

export const RULES: AttemptRules = {
  readAnswers,
  deadlineOf: (group, startTime) => deadlineOf(definitionOf(group), startTime),
  timeUpTextId: 'modals.info.examTimeOutMessage',
  questionsOf: (group) => definitionOf(group).questions,
  whyRefused: (group) =>
    serviceNow() >= (definitionOf(group).endTime ?? Infinity) ? 'modals.examCorrection.status.end' : 'message.notSent',
}

export default {
  ...items.code,
  rules: (group) => ({
    submission: { ...items.code.rules.submission, words: wordsIn(group), whyRefused: RULES.whyRefused(group) },
  }),
  attempts: RULES,
  async process(database, events) {
    await items.code.process(database, events)
    followAttempts(events)
  },
  reduce(state, action) {
    switch (action.type) {
      case 'OPEN_RUN':
        return { ...state, run: action.rid }
      case 'CLOSE_RUN':
        return { ...state, run: null, left: action.isLeft ? (state.run ?? null) : (state.left ?? null) }
    }
  },
} as FeatureCode<never, State, Action>

/** A sheet is read once and not with every answer that somebody else gives. */
const known = new WeakMap<object, Sheet>()

function toSheet(item: Item<typeof submission>): Sheet {
  const sheet = known.get(item) ?? {
    rid: item.rid,
    senderId: item.senderId,
    startTime: startOf(item),
    endTime: item.end_time || null,
    status: item.status,
    adminPassed: item.admin_passed,
    info: readCells(readList(item.info)),
    hasSignedUp: item.info !== '',
    answers: readAnswers(item.answers),
    isNew: item.isNew,
  }
  known.set(item, sheet)
  return sheet
}

export interface Exam {
  /** The newest first. */
  sheets: readonly Sheet[]
  run: string | null
  left: string | null
}

const newestFirst = (a: Sheet, b: Sheet): number => b.startTime - a.startTime

/** All sheets that came until now, also while the exam isn't shown. */
export async function readSheets(peer: Pick<UiPeer, 'id'>): Promise<readonly Sheet[]> {
  const state = await readFeature<State>(peer.id)
  return (state?.submission ?? []).map(toSheet).sort(newestFirst)
}

/** Null until it was read. */
export function useExam(group: { id: number }): Exam | null {
  const state = useFeatureState<State>(group)
  return useMemo(
    () =>
      state && {
        sheets: state.submission.map(toSheet).sort(newestFirst),
        run: state.run ?? null,
        left: state.left ?? null,
      },
    [state],
  )
}

const dispatch = (gid: number, action: Action): void => void dispatchFeature(gid, action)
export const openRun = (gid: number, rid: string): void => dispatch(gid, { type: 'OPEN_RUN', rid })
export const closeRun = (gid: number, isLeft = false): void => dispatch(gid, { type: 'CLOSE_RUN', isLeft })

/** The files of a sign-up form belong to its sheet: who may see them is who may see that. */
function withFiles(sheet: Promise<void>, peer: UiPeer, rid: string, info: readonly Cell[] | null | undefined): Promise<void> {
  if (info) sendHeldFilesLater({ peer, submissionId: rid, senderId: Api.getUid() }, writeJson(info))
  return sheet
}

/** Begins an attempt. */
export function addExamSubmission(peer: UiPeer, rid: string, info: readonly Cell[] | null): Promise<void> {
  const fields = { start_time: serviceNow(), status: ExamAnswerState.ANSWERING, ...(info && { info: writeJson(info) }) }
  const { sent } = items.add(peer, 'submission', fields, { rid, receiver: answerReceiver(peer.id) })
  return withFiles(sent, peer, rid, info)
}

export interface SheetChanges {
  info?: readonly Cell[]
  answers?: readonly ExamAnswer[]
  status?: number
  endTime?: number
  adminPassed?: boolean
}

/** `seen` are the answers that the changed ones were made from. */
export const updateExamSubmission = (
  peer: UiPeer,
  rid: string,
  { info, answers, status, endTime, adminPassed }: SheetChanges,
  seen?: readonly ExamAnswer[],
): Promise<void> => {
  const changes = {
    ...(info && { info: writeJson(info) }),
    ...(answers && { answers: writeJson(answers) }),
    ...(status !== undefined && { status }),
    ...(endTime !== undefined && { end_time: endTime }),
    ...(adminPassed !== undefined && { admin_passed: adminPassed }),
  }
  return withFiles(changeItem(peer, rid, changes, seen && { seen: { answers: writeJson(seen) } }), peer, rid, info)
}

export const deleteExamSubmission = (peer: UiPeer, rid: string): void => void items.remove(peer, [rid])
