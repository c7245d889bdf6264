// The engine's log lines. The page may install a handler; without one, lines go to the console.

export type LogLevel = 'd' | 'v' | 'w' | 'e'
export type LogHandler = (tag: string, level: LogLevel, text: string) => void

let handler: LogHandler | null = null

export function setLogHandler(next: LogHandler | null): void {
  handler = next
}

export const logDebug = (tag: string, text: string): void => line('d', tag, text)
export const logVerbose = (tag: string, text: string): void => line('v', tag, text)
export const logWarning = (tag: string, text: string): void => line('w', tag, text)

/** The failure's message and its stack, a frame a line. */
export function logError(tag: string, failure: unknown): void {
  const error = asError(failure)
  const frames = (error.stack ?? '').split('\n').filter((frame) => /^\s+at |@/.test(frame))
  line('e', tag, `${error.message}\n${frames.map((frame) => `${frame.trim()}\n`).join('')}`)
}

export function asError(failure: unknown): Error {
  return failure instanceof Error ? failure : new Error(String(failure))
}

const CONSOLE = { d: console.log, v: console.info, w: console.warn, e: console.error } as const

function line(level: LogLevel, tag: string, text: string): void {
  try {
    if (handler) handler(tag, level, text)
    else CONSOLE[level](`${logTime(new Date())}[${level.toUpperCase()}] ${tag}:${text}`)
  } catch (failure) {
    console.error(failure)
  }
}

function logTime(time: Date): string {
  const two = (value: number) => String(value).padStart(2, '0')
  const milliseconds = String(time.getMilliseconds()).padStart(3, '0')
  return `${two(time.getHours())}:${two(time.getMinutes())}:${two(time.getSeconds())}.${milliseconds}0`
}

/** Says how long each step of a start-up took; a step is reported when the next one begins. */
export class TimingTrace {
  private step: { name: string; start: number } | null = null

  constructor(
    private readonly tag: string,
    private readonly clock: { steady(): number },
  ) {}

  section(name: string): void {
    const now = this.clock.steady()
    if (this.step) logDebug(this.tag, `${this.step.name} loaded in ${now - this.step.start} ms`)
    this.step = { name, start: now }
  }
}
