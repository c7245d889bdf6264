import { removeVS16s } from '../../../emoji-data/regex'

export const PICTURES = './emoji-data/img-apple-64/'

const names = new Map<string, string>()

/** Code points of an emoji in lower-case hexadecimal, joined by "-": the name of its picture. */
export function nativeToUnified(native: string): string {
  let name = names.get(native)
  if (name === undefined) {
    name = [...removeVS16s(native)]
      .map((character) => character.codePointAt(0)!)
      .filter((point) => point < 0xd800 || point > 0xdfff) // half a character
      .map((point) => point.toString(16).padStart(4, '0'))
      .join('-')
    names.set(native, name)
  }
  return name
}

export const emojiPath = (native: string): string => `${PICTURES}${nativeToUnified(native)}.png`

let isSupported: boolean | undefined

/** Apple's systems draw every emoji themselves and look right with their own; elsewhere pictures are shown. */
export function isEmojiSupported(): boolean {
  isSupported ??= /Mac|iPhone|iPad/.test(navigator.platform) && drawsJoinedEmoji()
  return isSupported
}

function drawsJoinedEmoji(): boolean {
  const context = document.createElement('canvas').getContext('2d')
  if (!context) return false
  context.font = '32px sans-serif'
  // A recent sequence as wide as one emoji is known to the system.
  return context.measureText('🐦‍🔥').width <= context.measureText('🐦').width * 1.2
}
