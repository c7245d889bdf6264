import { asRead } from '../../api/direction'
import { createValue, type Store } from '../state'
import { answered, commaText, decimalText, formatText, numberText } from '../texts'
import { Refusal } from './judge'

/** The answer to one question of an exam or a survey, as other programs read it too. */
export interface AttemptAnswer {
  readonly q_id: string
  readonly text?: string
  /** The chosen choice. */
  readonly c_id?: string
  /** The message that carries the file; empty where it was taken away. */
  readonly f_id?: string
  /** Stars, "4.0". */
  readonly rate?: string
  /** "true" or "false". */
  readonly is_yes?: string
  readonly admin_score?: number
  readonly admin_comment?: string
}

/** What is stored of an attempt, with the own changes that are on their way. */
export interface AttemptSheet {
  answers: readonly AttemptAnswer[]
  /** Not handed in yet. */
  isOpen: boolean
  /** When its time is up; null for never. */
  deadline: number | null
}

export interface AttemptState {
  /** What was answered until now, here or on another device. */
  answers: readonly AttemptAnswer[]
  /** The question that was turned to last. */
  at: string | null
  deadline: number | null
  /** The time is up: no more is taken. */
  isOver: boolean
  /** It is being handed in. */
  isBusy: boolean
  /** Something wasn't taken: the file of a question, or the whole. */
  failure: { questionId?: string } | null
}

/** What an attempt needs of the world around it. */
export interface AttemptWorld {
  /** Answers that the sheet didn't hold yet when an earlier run of the program ended; null where nobody has taken part on this device. */
  load(): readonly AttemptAnswer[] | null
  /** Null once it has ended. */
  save(given: readonly AttemptAnswer[] | null): void
  /** The service's time. */
  now(): number
  /** False while it is guessed from this computer's clock. */
  isTimeKnown(): boolean
  /** Whether everything that happened on other devices is known here. */
  isCurrent(): boolean
  /** Whether anybody is at this device. */
  isAttended(): boolean
  /** Changes the sheet, and hands it in where there is an end. `seen` are the answers that the changed ones were made from. */
  write(answers: readonly AttemptAnswer[], seen: readonly AttemptAnswer[], endTime: number | null): Promise<void>
  /** Gives the id under which the file is sent. */
  sendFile(file: File): string
  deleteFile(f_id: string): void
  /** Resolves once the service has the file, and rejects when it was refused. */
  whenFileSent(f_id: string): Promise<void>
  /** What becomes of some work, or null when the connection is lost before. */
  whileOnline<Value>(work: Promise<Value>): Promise<Value | null>
  timeIsUp(): void
  /** The attempt is gone, with what was written in it. */
  tellDeleted(answers: readonly AttemptAnswer[]): void
}

/** When the time is up, a device on which nobody has answered lately lets the one go first on which the person may be writing. */
export const PATIENCE = 10_000
/** So long it does where nobody sits any more: he may go on elsewhere, without a network. */
export const LONG_PATIENCE = 3_600_000

/**
 * For so long an answer stands as it was typed here, whatever the sheet says. When two devices write at once, an older one may show for a
 * moment, and the caret would be lost.
 */
const FRESH = 5000

/** The answers of a sheet with those over them that it doesn't hold yet, in the order in which they were given. */
export function withAnswers(saved: readonly AttemptAnswer[], given: readonly AttemptAnswer[]): readonly AttemptAnswer[] {
  const answers = new Map(saved.map((answer) => [answer.q_id, answer]))
  for (const answer of given) answers.set(answer.q_id, { ...answers.get(answer.q_id), ...answer })
  return given.length > 0 ? [...answers.values()] : saved
}

export interface AttemptQuestion {
  readonly id: string
  readonly title: string
  readonly choices: readonly { readonly id: string; readonly title: string }[]
}

/** What somebody has answered or marked, each with its question. */
export function sheetWords(questions: readonly AttemptQuestion[], to: readonly AttemptAnswer[], from: readonly AttemptAnswer[]): string {
  const known = new Map(questions.map((question) => [question.id, question]))
  return to
    .flatMap((answer) => {
      const before = from.find(({ q_id }) => q_id === answer.q_id)
      const { title = '', choices = [] } = known.get(answer.q_id) ?? {}
      const say = <Name extends keyof AttemptAnswer>(name: Name, read: (value: NonNullable<AttemptAnswer[Name]>) => string, part = '') => {
        const value = answer[name] ?? ''
        // "Why?" stays in one piece in a line that is written from right to left.
        const question = part ? commaText([`\u2068${asRead(title)}\u2069`, formatText(`modals.examCorrection.${part}`)]) : title
        return value === (before?.[name] ?? '')
          ? []
          : answered(question, value === '' ? '' : read(value as NonNullable<AttemptAnswer[Name]>))
      }
      return [
        say('text', String),
        say('c_id', (id) => choices.find((choice) => choice.id === id)?.title ?? ''),
        say('rate', (stars) => numberText(decimalText(stars))),
        say('is_yes', (value) => formatText(`form.yesNoTypes.${value === 'true' ? 'yes' : 'no'}`)),
        // Its file stands in its discussion.
        (answer.f_id ?? '') === (before?.f_id ?? '') ? [] : title,
        say('admin_score', numberText, 'score'),
        say('admin_comment', String, 'comment'),
      ].flat()
    })
    .join('\n\n')
}

const wordsIn = (answers: readonly AttemptAnswer[]): string => answers.flatMap(({ text }) => text || []).join('\n\n')

/**
 * One attempt at an exam or a survey, from its first answer until it is handed in. It lives whatever the screen shows: pages draw it, and
 * tell it what the person does.
 */
export class Attempt {
  readonly store: Store<AttemptState>
  private readonly change: (changes: Partial<AttemptState>) => void
  private sheet: AttemptSheet | null = null
  private wasSeen = false
  /** Answered here, and not in the sheet yet, or not for long. */
  private given: readonly AttemptAnswer[]
  /** Those of them that need no other write. Newer ones of another device may have taken their place since. */
  private readonly handedOver = new WeakSet<AttemptAnswer>()
  private readonly answeredAt = new Map<string, number>()
  private lastAnsweredAt: number
  private readonly refusedFiles = new Map<string, File>()
  /** Whether the person has taken part on this device. Others hand in nothing: the one with his answers may have no network yet. */
  private isHere: boolean
  /** Whether he answers on it now. */
  private isActive: boolean
  /** Whether this device was up to date once: before that, the attempt may have ended elsewhere long ago. */
  private wasCurrent = false
  /** Handed in by the clock. Where that is refused, it is the person's turn. */
  private isTried = false
  private wasSaved = false

  constructor(private readonly world: AttemptWorld) {
    const kept = world.load()
    this.lastAnsweredAt = world.now()
    this.isHere = kept !== null
    this.given = kept ?? []
    this.isActive = this.given.length > 0
    const state = createValue<AttemptState>({
      answers: this.given,
      // Half a sentence may stand there.
      at: this.given.at(-1)?.q_id ?? null,
      ...{ deadline: null, isOver: false, isBusy: false, failure: null },
    })
    this.store = state
    this.change = (changes) => state.change((before) => ({ ...before, ...changes }))
  }

  /** Nothing more will come of it: it was handed in, or deleted. */
  get isEnded(): boolean {
    return this.wasSeen && !this.sheet?.isOpen && !this.store.getState().isBusy
  }

  /** Takes the sheet as it is now; null where there is none. */
  see(sheet: AttemptSheet | null): void {
    const isGone = this.sheet !== null && !sheet
    // After a reset of the storage it is still being loaded.
    this.wasSeen ||= sheet !== null
    this.sheet = sheet
    if (isGone) {
      const { answers } = this.store.getState()
      this.end()
      this.world.tellDeleted(answers)
    }
    if (!sheet) return
    this.letGo()
    this.change({ answers: withAnswers(sheet.answers, this.given), deadline: sheet.deadline })
    if (sheet.isOpen) this.look()
    else if (!this.store.getState().isBusy) this.close()
  }

  /** What the sheet doesn't hold yet. */
  private unsaved(): readonly AttemptAnswer[] {
    const saved = new Map(this.sheet?.answers.map((answer) => [answer.q_id, answer as unknown as Record<string, unknown>]))
    const isSaved = ({ q_id, ...answer }: AttemptAnswer) =>
      Object.entries(answer).every(([name, value]) => (saved.get(q_id)?.[name] ?? '') === value)
    return this.given.filter((answer) => !this.handedOver.has(answer) && !isSaved(answer))
  }

  /** From now on the sheet tells what was answered, and so what another device makes of it. */
  private letGo(): void {
    const unsaved = this.unsaved()
    const isFresh = ({ q_id }: AttemptAnswer) => this.world.now() - (this.answeredAt.get(q_id) ?? 0) < FRESH
    const left = this.given.filter((answer) => unsaved.includes(answer) || (this.sheet?.isOpen && isFresh(answer)))
    if (left.length < this.given.length) this.hold(left)
  }

  /** It was handed in. What was written here since then is refused, and so given back to be read. */
  private close(): void {
    const isLate = wordsIn(this.unsaved()) !== ''
    const { answers } = this.store.getState()
    this.end()
    if (isLate) this.world.write(answers, this.sheet!.answers, null).catch((error) => console.warn('Answers came too late', error))
  }

  private end(): void {
    this.hold([])
    if (this.isHere) this.world.save(null)
  }

  private hold(given: readonly AttemptAnswer[]): void {
    if (given.length > 0 || this.given.length > 0) this.world.save(given.filter((answer) => !this.handedOver.has(answer)))
    this.given = given
    this.change({ answers: withAnswers(this.sheet?.answers ?? [], given) })
  }

  /** Ends the attempt when its time is up. To be called each second, and when anything has changed. */
  look(): void {
    const { sheet, world } = this
    if (!sheet?.isOpen) return
    this.letGo()
    if (!world.isTimeKnown()) return
    this.wasCurrent ||= world.isCurrent()
    if (!this.wasCurrent) return
    const left = (sheet.deadline ?? Number.POSITIVE_INFINITY) - world.now()
    const { isOver, isBusy } = this.store.getState()
    if (left <= 0 !== isOver) {
      this.isTried = false
      this.change({ isOver: !isOver })
      if (!isOver && this.isHere) world.timeIsUp()
    }
    // Whoever stops in the middle may go on elsewhere: what is saved only later would count as newer than what he writes there. And before
    // the end the answers of all devices are in the sheet, whichever hands it in.
    const isDue = left <= PATIENCE || world.now() - this.lastAnsweredAt >= PATIENCE
    if (!isDue) this.wasSaved = false
    else if (!this.wasSaved && this.unsaved().length > 0) {
      this.wasSaved = true
      this.save()
    }
    if (left > 0 || isBusy || this.isTried || !this.isHere) return
    const isActive = this.isActive && world.isAttended()
    if (!isActive && !(world.isCurrent() && left <= -(world.isAttended() ? PATIENCE : LONG_PATIENCE))) return
    this.isTried = true
    void this.handIn()
  }

  /** The person has it before him on this device. */
  join(): void {
    if (this.isHere) return
    this.isHere = true
    this.world.save(this.given)
  }

  answer(answer: AttemptAnswer): void {
    if (this.store.getState().isOver) return
    this.join()
    this.isActive = true
    this.lastAnsweredAt = this.world.now()
    this.answeredAt.set(answer.q_id, this.lastAnsweredAt)
    this.hold(withAnswers(this.given, [answer]))
  }

  /** Goes to a question. What was answered is saved, and nobody waits for that. */
  turn(at: string): void {
    this.change({ at, failure: null })
    this.save()
  }

  private save(): void {
    if (this.unsaved().length > 0) this.write(null).catch((error) => console.warn('The answers are not saved yet', error))
  }

  private async write(endTime: number | null): Promise<void> {
    const written = this.unsaved()
    const saved = this.sheet?.answers ?? []
    for (const answer of written) this.handedOver.add(answer)
    try {
      const sent = this.world.write(withAnswers(saved, written), saved, endTime)
      this.hold(this.given)
      await sent
    } catch (error) {
      for (const answer of written) this.handedOver.delete(answer)
      // With a refusal, its writer was told what is in it.
      this.hold(error instanceof Refusal ? this.given.filter((one) => !written.includes(one)) : withAnswers(written, this.given))
      throw error
    }
  }

  private fileOf(q_id: string): string {
    return this.store.getState().answers.find((answer) => answer.q_id === q_id)?.f_id ?? ''
  }

  /** Takes a file back: nobody is to see it. */
  detach(q_id: string): void {
    if (this.store.getState().isOver) return
    const f_id = this.fileOf(q_id)
    this.answer({ q_id, f_id: '' })
    this.save()
    this.world.deleteFile(f_id)
  }

  /** Sends a file. The sheet names it at once: it goes on its way also when the page is closed. */
  attach(q_id: string, file: File): void {
    if (this.store.getState().isOver) return
    const before = this.fileOf(q_id)
    const f_id = this.world.sendFile(file)
    this.refusedFiles.delete(q_id)
    this.answer({ q_id, f_id })
    this.save()
    this.world.whenFileSent(f_id).catch((error) => {
      console.warn('A file was refused', error)
      // Another one may have been picked meanwhile.
      if (this.fileOf(q_id) !== f_id) return
      this.refusedFiles.set(q_id, file)
      this.hold(withAnswers(this.given, [{ q_id, f_id: before }]))
      this.save()
      this.change({ failure: { questionId: q_id } })
    })
  }

  /** Resolves once all files are with the service, or with the question whose file was refused. */
  private async refusedFile(): Promise<string | undefined> {
    for (const [q_id, file] of this.refusedFiles) this.attach(q_id, file)
    const outcomes = this.store.getState().answers.map(async ({ q_id, f_id }) => {
      if (!f_id) return
      return this.world.whenFileSent(f_id).then(
        () => undefined,
        () => q_id,
      )
    })
    return (await Promise.all(outcomes)).find((q_id) => q_id !== undefined)
  }

  private whenOver(): Promise<undefined> {
    return new Promise((resolve) => {
      const look = () => {
        const { isOver, isBusy } = this.store.getState()
        if (isBusy && !isOver) return
        stop()
        resolve(undefined)
      }
      const stop = this.store.subscribe(look)
      look()
    })
  }

  /** Hands the sheet in; false where that wasn't possible. Files on their way are waited for while there is time, and a connection. */
  async handIn(): Promise<boolean> {
    if (this.store.getState().isBusy) return false
    this.change({ isBusy: true, failure: null })
    try {
      const questionId = await Promise.race([this.world.whileOnline(this.refusedFile()), this.whenOver()])
      if (questionId) {
        this.change({ at: questionId, failure: { questionId } })
        return false
      }
      // Handed in elsewhere, or deleted, while this one waited.
      if (!this.sheet?.isOpen) return false
      await this.write(Math.min(this.world.now(), this.sheet.deadline ?? Number.POSITIVE_INFINITY))
      return true
    } catch (error) {
      console.error('The answers were not handed in', error)
      this.change({ failure: {} })
      return false
    } finally {
      this.change({ isBusy: false })
      // What was written meanwhile, and what happened elsewhere.
      if (this.sheet) this.see(this.sheet)
    }
  }
}
