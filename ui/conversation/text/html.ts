/*
 * Turns a text into HTML by walking its entity tree, escaping the plain stretches and putting tags
 * around the marked ones.
 */
import { applyTextFilters } from '../../kit/text/filters'
import { findEntities, type TextEntity } from './entities'
import { type EntityNode, organizeEntities } from './entity-tree'

/**
 * Types without an entry, such as mentions and links, show their text without tags.
 */
const ELEMENTS: Partial<Record<TextEntity['type'], [start: string, end: string]>> = {
  bold: ['<b>', '</b>'],
  italic: ['<i>', '</i>'],
  code: ['<code class="text-entity-code">', '</code>'],
}

const plain = (text: string): string => applyTextFilters(text, ['escape_html', 'emoji_html', 'br_html']).join('')

/** A text with its marks as HTML, markers included. Nothing that its writer wrote is taken for HTML. */
export function textToHtml(text: string, entities: readonly TextEntity[] = findEntities(text)): string {
  const draw = (nodes: readonly EntityNode[], from: number, to: number): string => {
    let html = ''
    let at = from
    for (const node of nodes) {
      const [start, end] = ELEMENTS[node.type] ?? ['', '']
      // Children are drawn from `from` to `to`, not `start` to `end`, which keeps the markers:
      // "*b*" becomes "<b>*b*</b>".
      html += plain(text.slice(at, node.from)) + start + draw(node.children, node.from, node.to) + end
      at = node.to
    }
    return html + plain(text.slice(at, to))
  }
  return draw(organizeEntities(entities), 0, text.length)
}
