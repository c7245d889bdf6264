/*
 * Checks which texts count as emoji alone and which colour strings reach a bubble.
 */
import { expect, test } from 'vitest'
import { bubbleColor, isOnlyEmoji } from './look'

// The heart fails because of the variation selector after it, which the pattern doesn't match.
test.each([
  ['👍', true],
  ['👍👍🎉', true],
  ['👍👍🎉🎉', false],
  ['👍a', false],
  ['❤️', false],
  ['', false],
])('%j is shown as emoji alone: %s', (text, expected) => expect(isOnlyEmoji(text)).toBe(expected))

test.each([
  ['#ff102030', '#102030'],
  ['#102030', '#102030'],
  ['red;background:url(//x)', null],
])('the colour %j is drawn as %j', (bc, expected) => expect(bubbleColor({ ext: { bc } })).toBe(expected))
