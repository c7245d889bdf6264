import type { UiContent } from '../../../app/messages/content'
import { numberText } from '../../../app/texts'
import { lineOf } from './cards/data'

type Text = (id: string) => string

const KINDS: Record<string, string> = {
  task: 'contentTypes.task',
  transaction: 'contentTypes.transaction',
  album: 'common.album',
  time_track: 'compose.timeTrack',
  voucher: 'compose.voucher',
  wg_form: 'groupTypes.form.title',
  forwarded_form: 'groupTypes.form.title',
}

/** The name of an item for people: what kind it is, what it is called, and its amount. */
export function itemTitle(content: Extract<UiContent, { content: 'json' }>, text: Text): { kind: string; title: string; detail: string } {
  const { dataType, data } = content
  const kind = KINDS[dataType]
  const form = data.form as { name?: unknown } | null | undefined
  const title = lineOf(data._title) || lineOf(data.title) || lineOf(data.name) || lineOf(form?.name)
  const line = lineOf(data.text)
  if (!kind) return { kind: title ? line : '', title: title || line, detail: '' }
  return { kind: text(kind), title, detail: dataType === 'transaction' ? numberText(lineOf(data.amount)) : '' }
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
      return [kind, title || detail].filter(Boolean).join(', ') || text('replySource.json')
    }
    default:
      return text(`contentTypes.${content!.content}`)
  }
}

/** The same for the pinned message, which first says what it is. */
export function summarizePinned(content: UiContent, text: Text): string {
  const parts = (...words: readonly (string | null | undefined)[]) => words.filter(Boolean).join(', ')
  const caption = 'caption' in content ? content.caption?.text : ''
  switch (content.content) {
    case 'photo':
    case 'animation':
    case 'voice':
      return parts(text(`contentTypes.${content.content}`), caption)
    case 'video':
      return parts(text('replySource.video'), caption)
    case 'document':
      return parts(text('contentTypes.document'), content.fileName, caption)
    case 'contact':
      return parts(text('contentTypes.contact'), content.name)
    case 'user':
      return parts(text('contentTypes.user'), content.completeName)
    case 'longpost':
      return parts(text('contentTypes.longPost'), content.title)
    case 'json': {
      const { kind, title, detail } = itemTitle(content, text)
      return parts(kind, title, detail) || text('replySource.json')
    }
    default:
      return summarize(content, text)
  }
}
