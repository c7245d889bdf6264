/*
 * Tests two decisions about direction: isRtlText judges a text as a whole, hasLinesApart whether
 * its lines go separate ways.
 */
import { expect, test } from 'vitest'
import { asRead, isRtlText } from '../../../api/direction'
import { hasLinesApart } from './direction'

test.each([
  ['سلام dear', true],
  ['Hello سلام', false],
  ['123 سلام', true],
  ['🎉 (۱۲) سلام', true],
  ['!hello', false],
  ['• خرید چسب، تا فردا!', true],
  ['PDF قرارداد رو فرستادم.', true],
  ['Excel رو باز کن و Sheet دوم رو ببین، بعد Save کن', true],
  ['Photoshop نصب کن', true],
  ['OK، ممنون از شما!', true],
  ['Please write «سلام» at the top.', false],
  ['@daniel_novak https://example.com/a بیا ببین', true],
  ['www.example.com را ببین', true],
  ['@daniel_novak come', false],
  ['https://example.com', false],
  ['```\nif (a) b()\n```', false],
  ['', false],
  ['🎉🎉', false],
])('%j: right to left is %s, also where its first letter decides', (text, expected) => {
  expect(isRtlText(text)).toBe(expected)
  // Skips whatever is neither a letter nor U+200F, then wants an Arabic letter or that mark. "PDF
  // قرارداد" begins with a Latin letter, so it passes only if asRead puts something in front.
  expect(/^[^\p{L}\u200f]*[\p{Script=Arabic}\u200f]/u.test(asRead(text))).toBe(expected)
})

// The tab in "Dell 5540\t98,000" makes columns, hence false; one behind "•" is a list mark and is
// ignored.
test.each([
  ['در باز است.\nThe door is open.', true],
  ['The door is open.\nدر باز است.\nAPI را ببین.', true],
  ['گزارش:\nPDF را فرستادم.', false],
  ['گزارش:\nPDF را فرستادم.\nThe report is there.', false],
  ['سلام\n@sara_ahmadi خوبی؟', false],
  ['The door\nis open.', false],
  ['نام\tقیمت\nDell 5540\t98,000', false],
  ['•\tدر باز است.\n•\tThe door is open.', true],
  ['در باز است.', false],
])('%j: its lines have directions of their own: %s', (text, expected) => expect(hasLinesApart(text)).toBe(expected))
