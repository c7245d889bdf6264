import type { UiContent } from '../../../app/messages/content'

type Text = (id: string) => string

const KINDS: Record<string, string> = {
  task: 'contentTypes.task',
  transaction: 'contentTypes.transaction',
  album: 'common.album',
}

const textOf = (value: unknown): string => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')

/** The name of an item for people: what kind it is, what it is called, and its amount. */
export function itemTitle(content: Extract<UiContent, { content: 'json' }>, text: Text): { kind: string; title: string; detail: string } {
  const { dataType, data } = content
  const kind = KINDS[dataType]
  const title = textOf(data._title) || textOf(data.title) || textOf(data.name)
  const line = textOf(data.text)
  if (!kind) return { kind: title ? line : '', title: title || line || text('replySource.json'), detail: '' }
  return { kind: text(kind), title, detail: dataType === 'transaction' ? textOf(data.amount) : '' }
}

/** One line that says what a message holds, for quotes, the pinned message and the like. */
export function summarize(content: UiContent | null, text: Text): string {
  switch (content?.content) {
    case undefined:
      return text('deletedRepliedToMessage')
    case 'text':
    case 'service':
    case 'servicegroupact':
      return content.text
    case 'photo':
    case 'video':
    case 'animation':
    case 'voice': {
      const kind = content.content === 'video' ? 'replySource.video' : `contentTypes.${content.content}`
      return content.caption?.text || text(kind)
    }
    case 'document':
      return content.fileName
    case 'contact':
      return content.name || text('contentTypes.contact')
    case 'user':
      return content.completeName || text('contentTypes.user')
    case 'longpost':
      return content.title || text('contentTypes.longPost')
    case 'json': {
      const { kind, title, detail } = itemTitle(content, text)
      return [kind, title || detail].filter(Boolean).join(', ')
    }
    default:
      return text(`contentTypes.${content!.content}`)
  }
}
