import { peerFromPath } from '../../../app/peers/routes'
import { topLayer } from '../hooks/layers'
import { hasJustPressed, isCommand, isText, isTyping, isWriting, isWrittenIn, lastDoneAt, lastKey, layerOf, WAIT, whenSeen } from './hands'

// Hands are quicker than a screen. What is typed while a dialog or a conversation is on its way belongs into its first field. And when a
// dialog without a field comes over what somebody is writing, the next letters are no answer to it: they go back to where they were meant.
// Letters wait as long as it takes, on a slow computer too. They are let go by what somebody does, never because time has passed; those
// that nothing comes for go where typing goes otherwise.

interface Early {
  text: string
  /** Where the letters belong, if that is known. */
  field: Element | null
  /**
   * So long, and on as long as somebody types, a dialog without a field takes no letters. Without end while something is on its way, 0 once
   * somebody has done something else.
   */
  until: number
  /** Somebody has pressed a button for what comes, and may go on with the keyboard at once. */
  isMeant: boolean
}
let early: Early | null = null

/** What is on its way. */
const coming = new Set<object>()
/** The address whose page is drawn. */
let shown: string | null = null
const pathHere = () => location.hash.split('?')[0]!
const isPageComing = () => shown !== null && shown !== pathHere()
/** What was typed for conversations that somebody left before they were drawn, by address. It waits there. */
const left = new Map<string, string>()
const isComing = () => coming.size > 0 || isPageComing()

function wait(): () => void {
  const what = {}
  coming.add(what)
  early!.until = Number.POSITIVE_INFINITY
  return () => {
    coming.delete(what)
    settle()
  }
}

/** To be called when a dialog begins to open: it is being fetched, or drawn. Returns what to call when it is in front, or doesn't come. */
export function expectDialog(): () => void {
  const field = isWrittenIn(document.activeElement) ? document.activeElement : null
  // Letters may wait already, for what has opened this one.
  const isWaiting = early && early.until > (early.text ? 0 : performance.now())
  if (!isWaiting) early = { text: '', field, until: 0, isMeant: hasJustPressed() && !isTyping() }
  return wait()
}

/** The same for the field of a conversation that the address names, now or once the given answer has come. */
export function expectField(answer?: Promise<unknown>): void {
  if (!answer && !isPageComing()) return
  early = { text: '', field: null, until: 0, isMeant: true }
  // An input method writes wherever the keyboard is, and the last conversation is still there.
  const { activeElement } = document
  if (!answer && isWrittenIn(activeElement) && activeElement!.closest('main')) (activeElement as HTMLElement).blur()
  const end = wait()
  if (answer) answer.then(end, end)
  else end()
}

/** To be called when the page of another address is drawn, and before it can take the keyboard. Returns what ends that. */
export function showPage(): () => void {
  shown = pathHere()
  const text = left.get(shown)
  if (text) {
    left.delete(shown)
    early = { text: text + (early?.text ?? ''), field: null, until: Number.POSITIVE_INFINITY, isMeant: true }
  }
  settle()
  return () => {
    shown = null
  }
}

/** Whatever was on its way is there, or won't come. */
function settle(): void {
  const settled = early
  whenSeen(() => {
    if (!early || early !== settled || early.until !== Number.POSITIVE_INFINITY || isComing()) return
    early.until = performance.now() + (early.isMeant ? WAIT.look : WAIT.word)
    findField()
  })
}

/** For words that were typed for it before it was expected. */
export function typeAhead(text: string): void {
  if (!text) return
  early ??= { text: '', field: null, until: 0, isMeant: true }
  early.text += text
  if (!isComing()) findField()
}

/** Whether something is on its way, and will have the keyboard. */
export const isDialogExpected = (): boolean => early?.until === Number.POSITIVE_INFINITY && isComing()

/** A dialog is gone, and the keyboard is back where it was. Another one may be on its way already. */
export function forgetEarlyKeys(): void {
  if (!early || isDialogExpected()) return
  if (early.text) findField()
  else early = null
}

/** Those who take what is typed beside their field. Each gives it when it can now. */
export const takers = new Set<() => HTMLElement | null>()

function taker(): HTMLElement | null {
  for (const take of takers) {
    const field = take()
    if (field) return field
  }
  return null
}

/** Letters that wait for no other field go where typing goes otherwise. */
function findField(): void {
  if (!early?.text || early.field?.isConnected) return
  const field = taker()
  if (field && field === document.activeElement) give(field)
  else field?.focus({ preventScroll: true })
}

/** A menu that closes gives the keyboard back to the page, though what was chosen there opens a dialog with a field of its own. */
const isPassing = (field: Element | null): boolean => isDialogExpected() && field !== early!.field && !field?.closest('[role=dialog]')

/** What was typed at a dialog that was closing, and when the last thing before it was done. */
let late = { text: '', after: 0 }

/** Whether a letter is typed at a dialog that somebody has just closed. It belongs to where the keyboard goes back to. */
export function isLate(event: KeyboardEvent): boolean {
  const { activeElement } = document
  if (!isText(event.key) || isCommand(event) || isWrittenIn(activeElement) || taker()) return false
  // A busy page draws the end of a dialog some letters later.
  const last = lastKey()
  const isClosed = last?.event.key === 'Escape' && last.layer === layerOf(activeElement) && last.layer?.matches('[role=dialog]')
  if (!isClosed && !activeElement?.closest('[data-exiting]')) return false
  const after = lastDoneAt()
  late = { text: (late.after === after ? late.text : '') + event.key, after }
  return true
}

/** To be called when the keyboard is back. */
export function giveLate(): void {
  // Unless somebody has done something else since.
  if (!late.text || late.after !== lastDoneAt() || !isWrittenIn(document.activeElement)) return
  const { text } = late
  late = { text: '', after: 0 }
  document.execCommand('insertText', false, text)
}

const MODIFIERS = ['Shift', 'AltGraph', 'CapsLock', 'Control', 'Alt', 'Meta']

/** Whether a key is for what comes, and kept for it. */
export function isEarly(event: KeyboardEvent): boolean {
  const { activeElement } = document
  // Several of these together choose another language.
  if (!early || MODIFIERS.includes(event.key)) return false
  if ((isWrittenIn(activeElement) && !isPassing(activeElement)) || taker()) {
    // The field may have had the keyboard before its letters could be given: they stand before this one.
    if (activeElement === taker()) findField()
    return false
  }
  if (keep(event, early)) return true
  if (!isWriting(event)) letGo()
  return false
}

function keep(event: KeyboardEvent, early: Early): boolean {
  // When it was pressed: a busy page hears of it later.
  const { key, timeStamp } = event
  if (early.until < timeStamp || isCommand(event)) return false
  if (isText(key)) early.text += key
  else if (key === 'Backspace') early.text = [...early.text].slice(0, -1).join('')
  // Whoever goes through a dialog's buttons has seen it. So has whoever answers what he has called for, unless he was writing.
  else if (key !== 'Enter' || (early.isMeant && !early.text && !isDialogExpected())) return false
  // Two messages don't run together. Nothing is sent that its writer hasn't seen.
  else if (early.text && !early.field) early.text += '\n'
  early.until = Math.max(early.until, timeStamp + WAIT.word)
  return true
}

/** Somebody does something else. What was typed for a dialog that isn't there yet goes with it. */
function letGo(): void {
  if (!early) return
  if (early.text && !early.field && coming.size === 0 && isPageComing() && peerFromPath(pathHere().slice(1)))
    left.set(pathHere(), early.text)
  if (!early.field && (isDialogExpected() || !topLayer())) early.text = ''
  early.until = 0
}

function onFocus({ target }: FocusEvent): void {
  if (!early) return
  if (!isWrittenIn(target as Element)) {
    // Unless letters wait for a field: a button gets the keyboard back for a moment before that has it.
    if (!isDialogExpected() && !early.text && !(target as Element).matches('[role=dialog]')) early.until = 0
  } else if (!isPassing(target as Element)) give(target as Element)
}

function give(target: Element): void {
  const { field, until } = early!
  const isNew = field !== target
  // Once somebody has done something else, the next field isn't the one that they were typed for.
  if (isNew && until === 0 && taker() !== target) return void (early = null)
  queueMicrotask(() => {
    // What lies over it may have taken the keyboard back.
    if (!early || document.activeElement !== target) return
    const { text } = early
    early = null
    if (isNew) toEnd(target)
    if (text) document.execCommand('insertText', false, text)
  })
}

/** Browsers put the caret before a text that stands there already. */
function toEnd(field: Element): void {
  if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return
  const { length } = field.value
  // Null where a field knows no caret, as those for e-mail addresses.
  if (length > 0 && field.selectionStart === 0 && field.selectionEnd === 0) field.setSelectionRange(length, length)
}

export function followEarlyKeys(signal: AbortSignal): void {
  const options = { capture: true, signal }
  window.addEventListener('focusin', onFocus, options)
  window.addEventListener('pointerdown', letGo, options)
}
