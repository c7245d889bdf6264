/*
 * Nests the entities found in a text and writes the tree back as a string, so that a lost, doubled
 * or misplaced stretch makes a difference.
 */
import { expect, test } from 'vitest'
import { findEntities } from './entities'
import { type EntityNode, organizeEntities } from './entity-tree'

/** What shows, with marks written as "bold(…)". */
function shown(text: string): string {
  const draw = (nodes: readonly EntityNode[], from: number, to: number): string => {
    let at = from
    const parts = nodes.map((node) => {
      const before = text.slice(at, node.from)
      at = node.to
      // The markers drop out here: in "a *b* c" the node covers 2 to 5, but 3 to 4 is drawn.
      return `${before}${node.type}(${draw(node.children, node.start, node.end)})`
    })
    return parts.join('') + text.slice(at, to)
  }
  return draw(organizeEntities(findEntities(text)), 0, text.length)
}

// A mark that begins inside another and ends beyond it, like "_b* c_", is taken at neither level
// and stays text.
test.each([
  ['plain', 'plain'],
  ['a *b* c', 'a bold(b) c'],
  ['*hi @ali x*', 'bold(hi mention(@ali) x)'],
  ['*a _b_ c* d', 'bold(a italic(b) c) d'],
  ['*see example.com/x* now', 'bold(see url(example.com/x)) now'],
  ['*a _b* c_ d', 'bold(a _b) c_ d'],
  ['```a *b* c```', 'code(a *b* c)'],
  ['[Start](send:/start)', 'markdown_link(Start)'],
  ['[see](example.com) it', '[see](url(example.com)) it'],
  ['[go @ali now](send:x)', 'markdown_link(go mention(@ali) now)'],
])('%j shows as %j: nothing is lost or doubled', (text, expected) => expect(shown(text)).toBe(expected))
