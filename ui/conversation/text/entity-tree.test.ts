import { describe, expect, test } from 'vitest'
import { hasLinesApart, isRtlText } from './direction'
import { findEntities } from './entities'
import { type EntityNode, organizeEntities } from './entity-tree'

/** What shows, with marks written as "bold(…)". */
function shown(text: string): string {
  const draw = (nodes: readonly EntityNode[], from: number, to: number): string => {
    let at = from
    const parts = nodes.map((node) => {
      const before = text.slice(at, node.from)
      at = node.to
      return `${before}${node.type}(${draw(node.children, node.start, node.end)})`
    })
    return parts.join('') + text.slice(at, to)
  }
  return draw(organizeEntities(findEntities(text)), 0, text.length)
}

test.each([
  ['plain', 'plain'],
  ['a *b* c', 'a bold(b) c'],
  ['*hi @ali x*', 'bold(hi mention(@ali) x)'],
  ['*a _b_ c* d', 'bold(a italic(b) c) d'],
  ['*see example.com/x* now', 'bold(see url(example.com/x)) now'],
  ['*a _b* c_ d', 'bold(a _b) c_ d'],
  ['```a *b* c```', 'code(a *b* c)'],
  ['[Start](send:/start)', 'markdown_link(Start)'],
  ['[see](example.com) it', 'markdown_link(url(example.com)) it'],
  ['[go @ali now](send:x)', 'markdown_link(go mention(@ali) now)'],
])('%j shows as %j: nothing is lost or doubled', (text, expected) => expect(shown(text)).toBe(expected))

describe('direction', () => {
  test.each([
    ['سلام dear', true],
    ['Hello سلام', false],
    ['123 سلام', true],
    ['🎉 (۱۲) سلام', true],
    ['!hello', true],
    ['@daniel_novak https://example.com/a بیا ببین', true],
    ['@daniel_novak come', false],
    ['https://example.com', false],
    ['', false],
    ['🎉🎉', false],
  ])('%j: right to left is %s', (text, expected) => expect(isRtlText(text)).toBe(expected))
})

test.each([
  ['در باز است.\nThe door is open.', true],
  ['The door is open.\nدر باز است.\nAPI را ببین.', true],
  ['گزارش:\nPDF را فرستادم.', false],
  ['سلام\n@sara_ahmadi خوبی؟', true],
  ['در باز است.', false],
])('%j: its lines have directions of their own: %s', (text, expected) => expect(hasLinesApart(text)).toBe(expected))
