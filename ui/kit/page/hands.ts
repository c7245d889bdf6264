// What somebody's hands did last. Rules only read it. What was kept from the page wasn't done.

/**
 * Waiting times in milliseconds. They count from when somebody did something, or from the first moment in which a thing could be seen. A slow
 * computer gets round to it later.
 */
export const WAIT = {
  /** Between two words. */
  word: 1000,
  /** As long as a double press takes. */
  doublePress: 400,
  /** Until somebody has seen what he called for. */
  look: 250,
  /** Until menus and dialogs that close have moved the keyboard. */
  settled: 60,
} as const

/** Runs once what is drawn now can be seen, or so long after that. */
export const whenSeen = (run: () => void, delay = 0): void => void requestAnimationFrame(() => setTimeout(run, delay))

const WRITTEN_IN = 'textarea, [contenteditable=true], input:not([type=checkbox], [type=radio], [type=range], [type=file])'
export const isWrittenIn = (element: Element | null): boolean => element?.matches(WRITTEN_IN) ?? false
export const fieldsIn = (element: Element): HTMLElement[] => [...element.querySelectorAll<HTMLElement>(WRITTEN_IN)]

export const MODIFIERS = ['Shift', 'AltGraph', 'CapsLock', 'Control', 'Alt', 'Meta']

/** Leads from one thing to the next. */
export const isMove = ({ key }: KeyboardEvent): boolean => /^(Tab|Arrow|Home|End|Page)/.test(key)

/** Named keys begin with a capital; a Persian one may write two letters. */
export const isText = (key: string): boolean => key.length === 1 || !/^[A-Z]/.test(key)

/** Ctrl and the like make a command of a key. The AltGr of many keyboards leads to further letters. */
export const isCommand = (event: KeyboardEvent): boolean =>
  (event.ctrlKey || event.metaKey || event.altKey) && !event.getModifierState('AltGraph')

/** Whether a key writes something. A dead key begins a letter, and those of an input method have no name yet. */
export const isWriting = (event: KeyboardEvent): boolean =>
  !isCommand(event) && (isText(event.key) || event.key === 'Dead' || event.keyCode === 229)

const LAYERS = '[role=menu],[role=dialog],[role=listbox]'
/** The menu or dialog that something lies in; null on the page itself. */
export const layerOf = (target: EventTarget | null): Element | null => (target instanceof Element ? target.closest(LAYERS) : null)

interface Deed<Kind extends Event> {
  event: Kind
  /** Where it was done. */
  layer: Element | null
}
let key: Deed<KeyboardEvent> | null = null
let press: Deed<MouseEvent> | null = null
let touchedAt = 0
let actedAt = 0
let inputAt = 0
/** What people only pressed has the keyboard by chance, also when a dialog or menu that closes gives it back. */
const pressed = new WeakSet<EventTarget>()

/** The last key, unless somebody has pressed something since. */
export const lastKey = (): Deed<KeyboardEvent> | null => key
/** What was pressed last. */
export const lastPress = (): Deed<MouseEvent> | null => press
/** When the last thing was done, which a busy page may hear of much later. */
export const lastDoneAt = (): number => (key ?? press)?.event.timeStamp ?? 0
/** When somebody has pressed anything last, also what was kept from the page; 0 for never. */
export const lastTouchedAt = (): number => touchedAt
/** When somebody filled in something last, by the page's clock. */
export const lastInputAt = (): number => inputAt
/** Whether the last thing that somebody did was done by keyboard. */
export const wasKey = (): boolean => key !== null
/** Whether somebody is in the middle of writing. Enter ends that, as a press does. */
export const isTyping = (): boolean => inputAt > actedAt && performance.now() - inputAt < WAIT.word
/** Whether what happens now may well follow from a press. */
export const hasJustPressed = (): boolean => performance.now() - actedAt < WAIT.word
/** Whether somebody came there by a press, and has not gone there by keyboard since. */
export const isPressed = (element: Element): boolean => pressed.has(element)

/** Of every key and press. A modifier does nothing by itself, and one that is held down repeats itself in the next page. */
export function noteTouch(event: KeyboardEvent | MouseEvent): void {
  if (!('key' in event && MODIFIERS.includes(event.key))) touchedAt = event.timeStamp
}

export function noteKey(event: KeyboardEvent): void {
  key = { event, layer: layerOf(event.target) }
  if (event.key === 'Enter' || (event.key === ' ' && !isWrittenIn(event.target as Element))) actedAt = performance.now()
}

export function notePress(event: MouseEvent): void {
  key = null
  press = { event, layer: layerOf(event.target) }
  actedAt = performance.now()
  for (const target of event.composedPath()) pressed.add(target)
}

export function followHands(signal: AbortSignal): void {
  const options = { capture: true, signal }
  window.addEventListener('input', () => (inputAt = performance.now()), options)
  window.addEventListener('focusin', ({ target }) => target && key && isMove(key.event) && pressed.delete(target), options)
}
