// What people went to by keyboard, they work with by keyboard. What they only pressed has it by chance, also when a dialog or menu that
// closes gives it back: whoever types then means the field that is written in.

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

/** They take no letters. On a closed list they choose something. */
const BUTTONS = 'button:not([aria-haspopup=listbox]), a, [role=button], [type=checkbox], [type=radio]'
/** Between two words. */
const PAUSE = 1000
let letterAt = Number.NEGATIVE_INFINITY

/** Letters at a button were meant for a field that somebody takes for open: the space or Enter behind them presses nothing. */
function holdBack(event: KeyboardEvent): void {
  const { key, target, timeStamp } = event
  const isButton = target instanceof Element && target.matches(BUTTONS)
  if (key !== ' ' && key !== 'Enter') letterAt = isButton && isWriting(event) ? timeStamp : Number.NEGATIVE_INFINITY
  else if (isButton && timeStamp - letterAt < PAUSE) {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
}

const pressed = new WeakSet<EventTarget>()
let isKeyLast = false

export function followKeys(signal: AbortSignal): void {
  const options = { capture: true, signal }
  let isMoving = false
  const onKey = (event: KeyboardEvent) => {
    isKeyLast = true
    isMoving = isMove(event)
    holdBack(event)
  }
  const onPress = (event: PointerEvent) => {
    isKeyLast = isMoving = false
    for (const target of event.composedPath()) pressed.add(target)
  }
  const onFocus = ({ target }: FocusEvent) => {
    if (isMoving && target) pressed.delete(target)
  }
  window.addEventListener('keydown', onKey, options)
  window.addEventListener('pointerdown', onPress, options)
  window.addEventListener('focusin', onFocus, options)
}

/** Whether somebody came by a press, and has not gone there by keyboard since. */
export const isPressed = (element: Element): boolean => pressed.has(element)

/** Whether the last thing that somebody did was done by keyboard. */
export const wasKey = (): boolean => isKeyLast
