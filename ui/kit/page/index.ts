import { followBack, followLeaving } from '../hooks/layers'
import { followEarlyKeys } from './early-keys'
import { followKeyboard } from './keyboard'
import { followKeys } from './keys'
import { followPresses } from './presses'
import { followTyping } from './undo'

/** What the whole page listens to, wherever somebody presses or types. Returns what ends it. */
export function listenToPage(): () => void {
  const end = new AbortController()
  for (const follow of [followBack, followLeaving, followEarlyKeys, followKeyboard, followKeys, followPresses, followTyping])
    follow(end.signal)
  return () => end.abort()
}
