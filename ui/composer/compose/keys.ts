interface PressedKey {
  key: string
  ctrlKey: boolean
  metaKey: boolean
  shiftKey: boolean
  keyCode: number
  isComposing: boolean
}

/** While an input method composes a word, its keys are its own: Enter takes the word and must not send the message. */
export const isOfInputMethod = ({ isComposing, keyCode }: Pick<PressedKey, 'isComposing' | 'keyCode'>): boolean =>
  isComposing || keyCode === 229

/** What Enter does: the person chose whether it sends by itself or together with Ctrl or Shift; the other way is a new line. */
export function enterMeans(pressed: PressedKey, isSendByEnterEnabled: boolean): 'send' | 'line' | null {
  if (pressed.key !== 'Enter' || isOfInputMethod(pressed)) return null
  const isHeld = pressed.ctrlKey || pressed.metaKey || pressed.shiftKey
  return isHeld === isSendByEnterEnabled ? 'line' : 'send'
}
