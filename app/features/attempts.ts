import { Api, type JsGroup } from '../../api'
import { writeJson } from '../../api/exact-json'
import { lasting } from '../../api/lasting'
import { ConnectionStore } from '../account/live'
import { whileOnline } from '../account/online'
import { isServiceTimeKnown, ServiceSecondsStore, serviceNow } from '../account/service-time'
import { getCurrentPeer } from '../chat/dialogs'
import { isAttended } from '../frame/looked-at'
import type { Question } from '../modals'
import { groupStore } from '../peers/live'
import { groupPeer } from '../peers/peer'
import { tellAtLength, tellDeleted, tellRefusal } from '../refusals'
import { readStoredJson, removeStored, writeStored } from '../storage/local'
import { capital, formatText } from '../texts'
import { sendFileAs, whenFileArrived } from './answer-files'
import { Attempt, type AttemptAnswer, type AttemptQuestion, type AttemptSheet, sheetWords } from './attempt'
import { type ItemEvent, removedBy } from './feature'
import { featureState } from './group-items'
import { changeItem } from './items'
import { featureOf } from './registry'

// The own attempts at exams and surveys that are under way. They go on wherever the person is, and after a start of the program.

/** What an exam and a survey do differently. */
export interface AttemptRules {
  readAnswers(stored: string): readonly AttemptAnswer[]
  /** When the time of an attempt is up; null for never. */
  deadlineOf(group: JsGroup, startTime: number): number | null
  timeUpTextId: string
  questionsOf(group: Pick<JsGroup, 'ext'>): readonly AttemptQuestion[]
  /** Why the service may have refused a new sheet, as the id of a text. */
  whyRefused(group: Pick<JsGroup, 'ext'>): string
}

/** What both store of an attempt. */
interface StoredSheet {
  readonly rid: string
  /** Epoch milliseconds. */
  readonly date: number
  readonly start_time: number | string
  readonly end_time: number | string
  readonly status: number
  readonly answers: string
  /** The service hasn't taken it yet. */
  readonly isNew: boolean
}

export const startOf = ({ start_time, date }: Pick<StoredSheet, 'start_time' | 'date'>): number => Number(start_time) || date

/** Whether it isn't handed in yet. */
export const isAnswering = ({ status, end_time }: { status?: unknown; end_time?: unknown }): boolean => !Number(status) && !Number(end_time)

const STORED = lasting('account', 'attempts')
const ANSWERS = lasting('unsent', 'attempt-answers ')
const answersKey = (rid: string): string => ANSWERS + rid

let running: Readonly<Record<string, number>> | undefined
/** Groups by the sheets that the own user is answering in them. Not read before the storage has back what a crash took from it. */
const underWay = () => (running ??= readStoredJson<Record<string, number>>(STORED, {}))

const HERE = lasting('account', 'attempts-here')
let here: readonly string[] | undefined
/** Sheets in which he has taken part on this device. Without a list all were begun with an older version, which ended them on any device. */
const takenHere = () => here ?? keepHere(readStoredJson(HERE, null) ?? Object.keys(underWay()))

function keepHere(rids: readonly string[]): readonly string[] {
  here = rids
  writeStored(HERE, JSON.stringify(rids))
  return rids
}

const attempts = new Map<string, Attempt>()

/** The attempt with this sheet. It lives until it is handed in. */
export function attemptOf(gid: number, rid: string, rules: AttemptRules): Attempt {
  const known = attempts.get(rid)
  if (known) return known
  const peer = groupPeer(gid)
  const key = answersKey(rid)
  const group = groupStore(gid)
  const items = featureState<{ submission: readonly StoredSheet[] }>(gid)
  const sheet = () => items.getState()?.submission.find((one) => one.rid === rid)
  const startedAt = () => {
    const stored = sheet()
    return stored && { start_time: startOf(stored) }
  }
  const files = new Map<string, Promise<void>>()
  const attempt = new Attempt({
    load: () => readStoredJson(key, takenHere().includes(rid) ? [] : null),
    save(given) {
      if (given?.length) writeStored(key, JSON.stringify(given))
      else removeStored(key)
      if (takenHere().includes(rid) === (given !== null)) return
      keepHere(given ? [...takenHere(), rid] : takenHere().filter((other) => other !== rid))
    },
    now: serviceNow,
    isTimeKnown: isServiceTimeKnown,
    isCurrent: () => ConnectionStore.getState() === 'online',
    isAttended,
    write: (answers, seen, endTime) =>
      changeItem(
        peer,
        rid,
        { answers: writeJson(answers), ...startedAt(), ...(endTime !== null && { status: 1, end_time: endTime }) },
        // Examiners hear of what is handed in, not of every answer.
        { seen: { answers: writeJson(seen) }, isQuiet: endTime === null },
      ),
    sendFile(file) {
      const id = Api.createRandomId()
      const sent = sendFileAs(id, { peer, submissionId: rid, senderId: Api.getUid() }, file)
      sent.catch(() => {}) // `whenFileSent` tells
      files.set(id, sent)
      return id
    },
    deleteFile: (id) => Api.deleteMessage(peer, id, true),
    whenFileSent: (id) => files.get(id) ?? whenFileArrived(peer, id),
    whileOnline,
    timeIsUp() {
      const { timeUpTextId: textId } = rules
      const isHere = getCurrentPeer()?.key === peer.key
      tellAtLength(isHere ? capital(formatText(textId)) : `${group.getState()?.name}\n${formatText(textId)}`)
    },
    tellDeleted(answers) {
      const here = group.getState()!
      const words = sheetWords(rules.questionsOf(here), answers, [])
      if (seen?.stored?.isNew && words) tellRefusal({ textId: rules.whyRefused(here), words })
      else tellDeleted(words)
    },
  })
  attempts.set(rid, attempt)

  let stops: readonly (() => void)[] = []
  let seen: { stored: StoredSheet | undefined; group: JsGroup } | undefined
  const look = () => {
    const now = { stored: sheet(), group: group.getState()! }
    // Until it was read.
    if (!items.getState() || !now.group) return
    if (seen?.stored === now.stored && seen?.group === now.group) attempt.look()
    else attempt.see(now.stored ? sheetOf(now.stored, now.group, rules) : null)
    seen = now
    if (!attempt.isEnded || stops.length === 0) return
    for (const stop of stops) stop()
    attempts.delete(rid)
  }
  stops = [items, group, ConnectionStore, ServiceSecondsStore].map(({ subscribe }) => subscribe(look))
  look()
  return attempt
}

const sheetOf = (stored: StoredSheet, group: JsGroup, { readAnswers, deadlineOf }: AttemptRules): AttemptSheet => ({
  answers: readAnswers(stored.answers),
  isOpen: isAnswering(stored),
  deadline: deadlineOf(group, startOf(stored)),
})

/** Takes what happened to sheets, on whatever device. */
export function followAttempts(events: readonly ItemEvent[]): void {
  const next = new Map(Object.entries(underWay()))
  for (const gone of removedBy(events)) next.delete(gone)
  for (const { peer, rid, item, senderId, kind } of events) {
    if (kind === 'dialogdelete') for (const [own, gid] of next) if (gid === peer.id) next.delete(own)
    if (!item || senderId !== Api.getUid()) continue
    if (isAnswering(item.data) && kind !== 'messageerror') next.set(rid, peer.id)
    else next.delete(rid)
  }
  const isSame = next.size === Object.keys(underWay()).length && [...next.keys()].every((rid) => rid in underWay())
  if (isSame) return
  running = Object.fromEntries(next)
  writeStored(STORED, JSON.stringify(running))
  resumeAttempts()
}

/** Goes on with all that are under way. */
export function resumeAttempts(): void {
  // Before others are under way.
  takenHere()
  for (const [rid, gid] of Object.entries(underWay())) if (!attempts.has(rid)) void resume(gid, rid)
}

async function resume(gid: number, rid: string): Promise<void> {
  try {
    const { type } = Api.getGroup(gid) ?? (await Api.loadAndGetGroup(gid))
    const { attempts: rules } = (await featureOf(type)?.code?.()) ?? {}
    if (rules && rid in underWay()) attemptOf(gid, rid, rules)
  } catch (error) {
    console.warn('An attempt goes on once its page is opened', error)
  }
}

/** What is asked before a question is deleted: the answers to it go from all sheets. */
export function deletionOf(q_id: string, sheets: readonly (readonly AttemptAnswer[])[]): Question {
  const count = sheets.filter((answers) => answers.some((answer) => answer.q_id === q_id)).length
  return count > 0 ? { id: 'modals.confirm.deleteAnsweredQuestion', values: { count } } : 'modals.confirm.deleteQuestion'
}
