/*
 * Holds the stored emoji data against the picture files beside it and checks the helpers that read
 * it. The catalogue is expanded once, and the first test counts its parts and looks up each
 * picture on disk; the others cover tag sequences, the expression for emoji in texts, and the
 * moving pictures of the reactions.
 */
import { existsSync } from 'node:fs'
import path from 'node:path'
import { describe, expect, test } from 'vitest'
import catalogue from './catalogue.json'
import { EXCLUDE_EMOJIS, uncompressEmoji, unifiedToNative } from './expand'
import { reactionEmojis } from './reactions'
import { EmojiRegex, removeVS16s } from './regex'

const { categories, emojis } = uncompressEmoji(catalogue)

test('the catalogue holds eight categories of emoji, each known once and with its picture', () => {
  expect(categories.map(({ id, emojis: ids }) => [id, ids.length])).toEqual([
    ['people', 527],
    ['nature', 153],
    ['foods', 135],
    ['activity', 85],
    ['places', 218],
    ['objects', 262],
    ['symbols', 220],
    ['flags', 268],
  ])
  // This is the sum of the eight counts above. The map is keyed by first short name, so two emoji
  // sharing one would make it smaller than the lists.
  expect(emojis.size).toBe(1868)
  expect(EXCLUDE_EMOJIS.some((id) => emojis.has(id))).toBe(false)
  const missing = [...emojis.values()].filter(({ native }) => {
    // File names have at least four digits for each code point: "©" is a9 and becomes "00a9".
    const name = [...removeVS16s(native)].map((character) => character.codePointAt(0)!.toString(16).padStart(4, '0')).join('-')
    return !existsSync(path.join(import.meta.dirname, 'img-apple-64', `${name}.png`))
  })
  expect(missing).toEqual([])
})

test('a tag sequence becomes one flag', () => {
  expect(unifiedToNative('1F3F4-E0067-E0062-E0073-E0063-E0074-E007F')).toBe('🏴󠁧󠁢󠁳󠁣󠁴󠁿')
})

describe('what counts as an emoji', () => {
  test.each([
    ['\u{1F170}\uFE0F', ['\u{1F170}\uFE0F']],
    ['\u{1F170}', []],
    ['\u00A9 \u00A9\uFE0F', ['\u00A9\uFE0F']],
    ['\u2764 \u2764\uFE0F', ['\u2764', '\u2764\uFE0F']],
    ['\u2764\uFE0E', []],
    ['#\uFE0F\u20E3 1\u20E3 # 1', ['#\uFE0F\u20E3', '1\u20E3']],
    ['a\uFE0F', ['\uFE0F']],
    ['👩🏽‍💻🇮🇷👨‍👩‍👧', ['👩🏽‍💻', '🇮🇷', '👨‍👩‍👧']],
    ['سلام ۱۲۳ :)', []],
  ])('%j', (text, expected) => {
    // With the `g` flag `match` returns null, not an empty list, when nothing is found.
    expect(text.match(EmojiRegex) ?? []).toEqual(expected)
  })
})

test('every reaction with a moving picture has its file', () => {
  // Reactions without a moving picture drop out here, as no file is expected for them.
  const names = new Set(reactionEmojis.map(({ animationName }) => animationName).filter(Boolean))
  expect(reactionEmojis).toHaveLength(51)
  expect([...names].filter((name) => !existsSync(path.join(import.meta.dirname, 'animated', `${name}.webp`)))).toEqual([])
})
