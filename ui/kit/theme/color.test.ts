// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { blackOrWhiteText, readableTextClass, setBrandColor, stripAlpha } from './color'
import { colorToName, nameToColor } from './palettes'

/**
 * Reads the inline style of the root element, where setBrandColor writes. The names stand in the
 * same order as the expected lists below.
 */
const published = () =>
  ['--brand-color', '--brand-lch-lightness', '--brand-lch-chroma', '--brand-lch-hue'].map((name) =>
    document.documentElement.style.getPropertyValue(name),
  )

// Lightness is rounded to three places before it becomes a percentage, hence 0.655 and "65.5%".
// White and black have no hue, so chroma and hue are exactly 0.
test.each([
  ['#4f8ef5', ['#4f8ef5', '65.5%', '0.167', '259.739']],
  ['#fff', ['#fff', '100%', '0', '0']],
  ['rgb(0, 0, 0)', ['rgb(0, 0, 0)', '0%', '0', '0']],
])('the brand colour %s reaches the stylesheet as numbers', (color, expected) => {
  setBrandColor(color)
  expect(published()).toEqual(expected)
})

test('an unreadable colour leaves the page as it was', () => {
  setBrandColor('#4f8ef5')
  // brandColors parses the whole colour before the first property is set, so an error leaves the
  // earlier values in place.
  expect(() => setBrandColor('none of these')).toThrow('Not a colour')
  expect(published()[0]).toBe('#4f8ef5')
})

// The middle cases lie on either side of the limit of 65.156: #4f8ef5 has a lightness of about
// 59.5, #2eb77c about 66.4.
test.each([
  ['#000000', 'white'],
  ['#ffffff', 'black'],
  ['#fff3b0', 'black'],
  ['#4f8ef5', 'white'],
  ['#2eb77c', 'black'],
  ['#e53935', 'white'],
])('on %s the text is %s', (color, expected) => {
  expect(blackOrWhiteText(color)).toBe(expected)
})

test('colours travel between their written forms', () => {
  expect([stripAlpha('#80ff0000'), stripAlpha('#ff0000')]).toEqual(['#ff0000', '#ff0000'])
  // The lookup by colour is case-sensitive, and an inherited property such as toString doesn't
  // count as a name.
  expect([colorToName('#2196f3'), colorToName('#2196F3'), nameToColor('teal'), nameToColor('toString')]).toEqual([
    'blue',
    undefined,
    '#009688',
    undefined,
  ])
  expect([readableTextClass('#132029'), readableTextClass('#fdd835')]).toEqual(['text-gray-100', 'text-gray-900'])
})
