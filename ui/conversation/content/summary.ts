import type { UiContent } from '../../../app/messages/content'
import { numberText } from '../../../app/texts'
import { cardOf } from './cards/cards'
import { lineOf } from './cards/data'

type Text = (id: string) => string

/** The name of an item for people: what kind it is, what it is called, and its amount. */
export function itemTitle(content: Extract<UiContent, { content: 'json' }>, text: Text): { kind: string; title: string; detail: string } {
  const { dataType, data } = content
  const nameId = cardOf(content)?.nameId
  const form = data.form as { name?: unknown } | null | undefined
  const title = lineOf(data._title) || lineOf(data.title) || lineOf(data.name) || lineOf(form?.name)
  const line = lineOf(data.text)
  if (!nameId) return { kind: title ? line : '', title: title || line, detail: '' }
  return { kind: text(nameId), title, detail: dataType === 'transaction' ? numberText(lineOf(data.amount)) : '' }
}

/** What a content is, what it says, and what the pinned message adds. Either of the first two may be empty. */
function describe(content: UiContent, text: Text): { kind: string; words: string; more?: string } {
  switch (content.content) {
    case 'text':
    case 'service':
    case 'servicegroupact':
      return { kind: '', words: content.text }
    case 'photo':
    case 'animation':
    case 'voice':
      return { kind: text(`contentTypes.${content.content}`), words: content.caption?.text ?? '' }
    case 'video':
      return { kind: text('replySource.video'), words: content.caption?.text ?? '' }
    case 'document':
      return { kind: text('contentTypes.document'), words: content.fileName, more: content.caption?.text ?? '' }
    case 'contact':
      return { kind: text('contentTypes.contact'), words: content.name }
    case 'user':
      return { kind: text('contentTypes.user'), words: content.completeName }
    case 'longpost':
      return { kind: text('contentTypes.longPost'), words: content.title ?? '' }
    case 'json': {
      const { kind, title, detail } = itemTitle(content, text)
      const words = [kind, title || detail].filter(Boolean).join(`${text('comma')} `) || text('replySource.json')
      return { kind: '', words, more: title && detail }
    }
    case 'sticker':
    case 'location':
    case 'unsupported':
      return { kind: text(`contentTypes.${content.content}`), words: '' }
  }
}

/** One line that says what a message holds, for quotes, search results and the like. */
export function summarize(content: UiContent | null, text: Text): string {
  if (!content) return text('deletedRepliedToMessage')
  const { kind, words } = describe(content, text)
  return words || kind
}

/** The same for the pinned message, which first says what it is. */
export function summarizePinned(content: UiContent, text: Text): string {
  const { kind, words, more } = describe(content, text)
  return [kind, words, more].filter(Boolean).join(`${text('comma')} `)
}
