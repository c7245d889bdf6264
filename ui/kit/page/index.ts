import { followBack, followLeaving } from '../hooks/layers'
import { followEarlyKeys } from './early-keys'
import { followKeyboard } from './keyboard'
import { followKeys } from './keys'
import { followPresses } from './presses'
import { followTyping } from './undo'

/** What the whole page listens to, wherever somebody presses or types. Returns what ends it. */
export function listenToPage(): () => void {
  const end = new AbortController()
  const all = [
    followBack, // closes what lies over the page
    followLeaving, // asks before something is lost
    followEarlyKeys, // keeps what is typed for a dialog that isn't there yet
    followKeyboard, // knows where the keyboard was
    followKeys, // tells whoever works by keyboard from whoever types on after a press
    followPresses, // stops the second press of a double one
    followTyping, // undoes what was typed
  ]
  for (const follow of all) follow(end.signal)
  return () => end.abort()
}
