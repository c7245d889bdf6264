import type { EntityType, TextEntity } from './entities'

/** A marked stretch of a text with what is marked inside it. `start` to `end` is what shows, without the markers. */
export interface EntityNode {
  type: EntityType
  /** The whole stretch, markers included. */
  from: number
  to: number
  start: number
  end: number
  url?: string
  children: readonly EntityNode[]
}

/** Lays entities inside those that they begin in. Together with the plain text between them they cover the text exactly once. */
export function organizeEntities(entities: readonly TextEntity[]): EntityNode[] {
  return nest(entities, 0, Number.POSITIVE_INFINITY)
}

function nest(entities: readonly TextEntity[], from: number, to: number): EntityNode[] {
  const nodes: EntityNode[] = []
  let at = from
  entities.forEach((entity, index) => {
    const { type, offset } = entity
    const whole = offset + entity.length
    // An address may run over the marker that ends the stretch around it; anything else that crosses an end is no mark.
    if (offset < at || offset >= to || (whole > to && type !== 'url')) return
    const end = Math.min(whole, to)
    nodes.push(toNode(entity, end, entities.slice(index + 1, lastInside(entities, index, end))))
    at = end
  })
  return nodes
}

function lastInside(entities: readonly TextEntity[], index: number, end: number): number {
  let last = index + 1
  while (last < entities.length && entities[last]!.offset < end) last++
  return last
}

function toNode({ type, offset, length, inner, url }: TextEntity, to: number, inside: readonly TextEntity[]): EntityNode {
  const node = { type, from: offset, to, start: offset, end: to, children: [] }
  switch (type) {
    case 'url':
      return { ...node, url: inner.slice(0, to - offset) }
    case 'code': {
      const fence = (length - inner.length) / 2
      return { ...node, start: offset + fence, end: to - fence }
    }
    case 'bold':
    case 'italic':
      return { ...node, start: offset + 1, end: to - 1, children: nest(inside, offset + 1, to - 1) }
    case 'markdown_link': {
      const labelEnd = offset + 1 + inner.length
      return { ...node, start: offset + 1, end: labelEnd, url, children: nest(inside, offset + 1, labelEnd) }
    }
    case 'mention':
      return { ...node, ...(url && { url }) }
    default:
      return node
  }
}
