import { itemWords } from '../../../api/items'
import type { UiContent } from '../../../app/messages/content'
import { localizeDigits, numberText } from '../../../app/texts'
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

const NUMBER = /^[+#\d.]+$/

/** The same for what a search has found. Where the words aren't in that line, the one that holds them follows. */
export function summarizeFound(content: UiContent | null, text: Text, isFound: (line: string) => boolean): string {
  const summary = summarize(content, text)
  if (!content || isFound(summary)) return summary
  const lines = [
    describe(content, text).more ?? '',
    'fileName' in content ? content.fileName : '',
    ...itemWords(content.content === 'json' ? content.data : { ...content }).flatMap((words) => words.split('\n')),
  ]
  const line = lines.find((one) => one && isFound(one))
  return line ? `${summary}${text('comma')} ${NUMBER.test(line) ? localizeDigits(line) : line}` : summary
}

/** The same for the pinned message, which first says what it is. */
export function summarizePinned(content: UiContent, text: Text): string {
  const { kind, words, more } = describe(content, text)
  return [kind, words, more].filter(Boolean).join(`${text('comma')} `)
}
