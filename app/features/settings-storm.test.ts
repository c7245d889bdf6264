import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { JsGroup } from '../../api'
import { type Data, rows } from './fields'
import type { Whole } from './settings'

// Administrators who change the questions of one exam in the same moments and go as soon as theirs is saved, each in a program of his own.
// The service and the lines are only played here.

const QUESTIONS: Whole<readonly Data[]> = {
  key: 'questions',
  field: rows('id'),
  read: (stored) => JSON.parse(stored ?? '[]'),
  write: (questions) => JSON.stringify(questions),
}
const FIRST = Array.from({ length: 12 }, (_, at): Data => ({ id: `q${at}`, title: 'Why?' }))
const GID = 1

const open = async () => {
  vi.resetModules()
  const [{ applyOperations }, settings] = [await import('../../api'), await import('./settings')]
  return { applyOperations, ...settings }
}
type Program = Awaited<ReturnType<typeof open>>

interface Weather {
  /** How many milliseconds each is away from the service. */
  far: readonly number[]
  /** Milliseconds in which all save, and how often. */
  within: number
  saves: number
  /** Lines break meanwhile, so that requests are asked again and answers come late. */
  isBroken?: boolean
}

class Storm {
  readonly versions = [QUESTIONS.write(FIRST, undefined)]
  readonly pages: Page[]

  constructor(
    private chance: number,
    programs: readonly Program[],
    { far }: Weather,
  ) {
    this.pages = far.map((ms, at) => new Page(this, programs[at]!, ms))
  }

  random(below: number): number {
    this.chance = (this.chance * 1103515245 + 12345) % 2147483648
    return Math.floor((this.chance / 2147483648) * below)
  }
}

interface Request {
  text: string
  /** Its version, once the service has taken it. */
  version?: number
  answer: () => void
}

class Page {
  /** How many versions it has heard of. */
  private heard = 1
  private readonly last = { up: 0, down: 0 }
  private line = 1
  private isOnline = true
  private readonly asked = new Set<Request>()
  /** How many saves are still to come. After the last one the page is closed. */
  left = 0

  constructor(
    private readonly storm: Storm,
    readonly program: Program,
    private readonly far: number,
  ) {
    program.applyOperations({
      getGroup: () => ({ canEditAdmins: true, ext: { questions: this.text } }) as unknown as JsGroup,
      bindConnectState: (deliver) => {
        deliver('online')
        return { unbind() {} }
      },
      createExtString: (_, value) => value as never,
      addGroupExt: (_, value) =>
        new Promise((answer) => {
          if (this.left === 0) return
          const request = { text: String(value), answer }
          this.asked.add(request)
          this.ask(request)
        }),
    })
  }

  get text(): string {
    return this.storm.versions[this.heard - 1]!
  }

  /** What is under way when the line breaks is lost, or has arrived without an answer. */
  private send(way: 'up' | 'down', run: () => void): void {
    const { line, last } = this
    if (!this.isOnline) return
    last[way] = Math.max(last[way], Date.now() + this.far + this.storm.random(3))
    setTimeout(() => (line === this.line || (way === 'up' && this.storm.random(2) === 0)) && run(), last[way] - Date.now())
  }

  private ask(request: Request): void {
    this.send('up', () => {
      const { versions, pages } = this.storm
      request.version ??= versions.push(request.text)
      for (const page of pages) page.tell()
    })
  }

  /** Everything up to now, in order, and then the answers. */
  private tell(): void {
    const until = this.storm.versions.length
    this.send('down', () => {
      while (this.heard < until) {
        this.program.hearSettings(GID)
        this.heard++
      }
      for (const request of this.asked) if (request.version && request.version <= this.heard && this.asked.delete(request)) request.answer()
    })
  }

  cut(ms: number): void {
    if (!this.isOnline) return
    this.line++
    this.isOnline = false
    setTimeout(() => {
      this.isOnline = true
      this.send('up', () => this.tell())
      for (const request of this.asked) if (!request.version) this.ask(request)
    }, ms)
  }

  async save(change: (questions: readonly Data[]) => readonly Data[]): Promise<void> {
    const from = QUESTIONS.read(this.text)
    await this.program.amendSetting(GID, QUESTIONS, [{ from, to: change(from) }])
    this.left--
  }
}

let programs: Program[]
beforeAll(async () => {
  programs = [await open(), await open(), await open(), await open()]
  vi.useFakeTimers()
})
afterAll(() => void vi.useRealTimers())

test.each<[string, Weather]>([
  ['two in the same second', { far: [30, 80], within: 500, saves: 2 }],
  ['one of them 5 s away', { far: [30, 5000], within: 5000, saves: 2 }],
  ['three', { far: [30, 50, 80], within: 200, saves: 3 }],
  ['three again and again', { far: [30, 50, 2000], within: 3000, saves: 6 }],
  ['four again and again', { far: [30, 50, 80, 300], within: 1000, saves: 8 }],
  ['three over lines that break', { far: [30, 200, 800], within: 4000, saves: 6, isBroken: true }],
])('what administrators save in the same moments all stays: %s', async (_, weather) => {
  for (let seed = 1; seed <= 50; seed++) {
    const storm = new Storm(seed * 7919, programs, weather)
    const expected = new Map(FIRST.map(({ id, title }) => [id, title]))
    for (let count = 0; count < weather.saves; count++) {
      const page = storm.pages[count % storm.pages.length]!
      const [id, title] = [`q${count}`, `${count}?`]
      page.left++
      const kind = storm.random(3)
      if (kind === 0) expected.delete(id)
      else expected.set(kind === 1 ? id : `new ${id}`, title)
      setTimeout(() => {
        void page.save((questions) => {
          if (kind === 0) return questions.filter((one) => one.id !== id)
          if (kind === 2) return [...questions, { id: `new ${id}`, title }]
          return questions.map((one) => (one.id === id ? { ...one, title } : one))
        })
      }, storm.random(weather.within))
      if (weather.isBroken) setTimeout(() => page.cut([50, 1000, 5000][storm.random(3)]!), storm.random(weather.within + 1000))
    }
    await vi.advanceTimersByTimeAsync(120_000)
    const found = QUESTIONS.read(storm.versions.at(-1)).map(({ id, title }) => [id, title])
    expect(Object.fromEntries(found), `seed ${seed}`).toEqual(Object.fromEntries(expected))
  }
})
