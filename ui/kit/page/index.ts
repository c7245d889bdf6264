import { followBack, followLeaving } from '../hooks/layers'
import { followCopying } from './copying'
import { followEarlyKeys, isEarly, isLate } from './early-keys'
import { followFiles } from './files'
import { followHands, noteKey, notePress, noteTouch } from './hands'
import { followKeyboard } from './keyboard'
import { followMovingRows } from './moving-rows'
import { followPresses, isEndOfWord, isSecondEnter, isSecondPress } from './presses'
import { keepReadingPlace } from './reading-place'
import { followScrolling } from './scrolling'
import { followTyping } from './undo'

/**
 * What may keep a key from the page, in this order. What is open on it comes behind: a menu that somebody types beside, the message field,
 * then whatever has the keyboard.
 */
const KEPT_KEYS = [
  isEarly, // for a dialog or conversation that isn't there yet
  isLate, // at a dialog that is closing
  isEndOfWord, // behind letters that were typed at a button
  isSecondEnter, // where the first has closed a dialog
]
/** The same for a press. */
const KEPT_PRESSES = [
  isSecondPress, // where the first has changed what lies there
]

/** Returns what ends it. */
export function listenToPage(): () => void {
  const end = new AbortController()
  const options = { capture: true, signal: end.signal }
  const keep = (event: Event) => {
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  const all = [
    followBack, // closes what lies over the page
    followLeaving, // asks before something is lost
    followHands, // knows what they did last
    followEarlyKeys, // gives what was typed early to its field
    followKeyboard, // knows where the keyboard was
    followPresses, // ends a press that was kept
    followTyping, // undoes what was typed
    followCopying, // copies words, not pieces of the page
    followScrolling, // scrolls text that takes no focus
    followFiles, // refuses them where nothing takes them
    keepReadingPlace, // where the browser doesn't
  ]
  for (const name of ['keydown', 'pointerdown'] as const) window.addEventListener(name, noteTouch, options)
  // First of all: it may lead a press to another place.
  followMovingRows(end.signal)
  window.addEventListener('keydown', (event) => (KEPT_KEYS.some((isKept) => isKept(event)) ? keep(event) : noteKey(event)), options)
  window.addEventListener(
    'pointerdown',
    (event) => (KEPT_PRESSES.some((isKept) => isKept(event)) ? keep(event) : notePress(event)),
    options,
  )
  for (const follow of all) follow(end.signal)
  return () => end.abort()
}
