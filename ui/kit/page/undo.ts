// Undo takes back what was typed in one go. Browsers do that too, but only while nothing else on the page changes between two
// keys, and in a chat something always does. So the texts to go back to are kept here; the browser says when, or the keys do: Firefox
// forgets that there is anything to undo when the direction of a field changes, as it does with the first word in another language.

import { letterOf } from './keyboard'

type Field = HTMLInputElement | HTMLTextAreaElement

interface Typed {
  /** The texts that undo and redo lead to, the next one last. */
  undo: string[]
  redo: string[]
  /** How the last change left the field: typing goes on from there, anything else begins anew. */
  text?: string
  caret?: number | null
}

/** Each is the whole text. */
const MOST = 100

const fields = new WeakMap<Field, Typed>()

function typedIn(field: Field): Typed {
  let typed = fields.get(field)
  if (!typed) fields.set(field, (typed = { undo: [], redo: [] }))
  return typed
}

const isField = (target: EventTarget | null): target is Field =>
  target instanceof HTMLTextAreaElement || (target instanceof HTMLInputElement && target.selectionStart !== null)

const TYPING = /^(insert(Text|LineBreak|CompositionText|FromComposition)|delete(Content(Backward|Forward)|CompositionText))$/

type Way = 'undo' | 'redo'

let isTravelling = false

function isKnown(field: Field, way: Way): boolean {
  const typed = typedIn(field)
  // What the program wrote, such as a draft, leads back to nothing that was typed.
  if (typed.text !== field.value) Object.assign(typed, { undo: [], redo: [] })
  return typed[way].length > 0
}

/** What the field's own menu and the keys for it do. */
export function travel(field: Field, way: Way): void {
  if (!isKnown(field, way)) return void document.execCommand(way)
  const typed = typedIn(field)
  const target = typed[way].pop()!
  const before = field.value
  // Also one step of the browser's own history, which knows whether there is anything left to undo.
  isTravelling = true
  document.execCommand(way)
  isTravelling = false
  if (field.value !== target) replace(field, target)
  typed[way === 'undo' ? 'redo' : 'undo'].push(before)
  typed.text = target
  typed.caret = -1
  field.dispatchEvent(new InputEvent('input', { bubbles: true, inputType: way === 'undo' ? 'historyUndo' : 'historyRedo' }))
}

/** Leaves alone what both texts begin and end with, so that the caret stands where something changed. */
function replace(field: Field, text: string) {
  const old = field.value
  const most = Math.min(old.length, text.length)
  let start = 0
  while (start < most && old[start] === text[start]) start++
  let end = 0
  while (end < most - start && old.at(-1 - end) === text.at(-1 - end)) end++
  field.setRangeText(text.slice(start, text.length - end), start, old.length - end, 'end')
}

/** To be called before the program puts in a text as if it had been typed; the browser announces only what people type. */
export function beginChange(field: Field): void {
  const typed = typedIn(field)
  // Safari announces what the program puts in as well: the same text twice would be a step that changes nothing.
  if (typed.undo.at(-1) !== field.value) typed.undo.push(field.value)
  if (typed.undo.length > MOST) typed.undo.shift()
  typed.redo = []
  typed.caret = -1
}

/** To be called when a field has written what was typed in its own way, such as in groups: undo leads back from there. */
export function noteRewritten(field: Field): void {
  Object.assign(typedIn(field), { text: field.value, caret: field.selectionEnd })
}

function onKeyDown(event: KeyboardEvent) {
  const { target: field, ctrlKey, metaKey, shiftKey, altKey } = event
  if (!isField(field) || field.readOnly || altKey || event.isComposing || !(ctrlKey || metaKey)) return
  const letter = letterOf(event)
  const way = letter === 'z' ? (shiftKey ? 'redo' : 'undo') : letter === 'y' && ctrlKey && !shiftKey ? 'redo' : null
  if (!way || !isKnown(field, way)) return
  event.preventDefault()
  travel(field, way)
}

function onBeforeInput(event: InputEvent) {
  const { target: field, inputType } = event
  if (!isField(field)) return
  if (inputType === 'historyUndo' || inputType === 'historyRedo') {
    const way = inputType === 'historyUndo' ? 'undo' : 'redo'
    // Safari also announces the browser's own step that `travel` takes.
    if (isTravelling || !event.cancelable || !isKnown(field, way)) return
    event.preventDefault()
    return travel(field, way)
  }
  const typed = typedIn(field)
  const isAtCaret = field.selectionStart === typed.caret && field.selectionEnd === typed.caret
  const goesOn = typed.text === field.value && TYPING.test(inputType) && (isAtCaret || event.isComposing)
  if (!goesOn) beginChange(field)
}

function onInput(event: Event) {
  const { target: field } = event
  if (!isField(field)) return
  // The field tells once, when it has arrived.
  if (isTravelling) return event.stopImmediatePropagation()
  const isTyping = event instanceof InputEvent && TYPING.test(event.inputType)
  Object.assign(typedIn(field), { text: field.value, caret: isTyping ? field.selectionEnd : -1 })
}

function onFocus({ target }: Event) {
  if (isField(target)) typedIn(target).caret = -1
}

export function followTyping(signal: AbortSignal): void {
  const options = { capture: true, signal }
  document.addEventListener('keydown', onKeyDown, options)
  document.addEventListener('beforeinput', onBeforeInput, options)
  document.addEventListener('input', onInput, options)
  document.addEventListener('focusin', onFocus, options)
}
