import * as api from '../../schema'
import { makeContent, remote, type TextContent } from './content'

export interface TextKinds {
  text: {
    text: string
    /** Markdown, coloured paragraphs or a command, as it came. */
    textMessageEx: api.TextExUnion | undefined
    /** Ids of the users who are mentioned. */
    mentions: readonly number[]
  }
}

export const textContent = (message: api.TextMessage): TextContent =>
  makeContent('text', { text: message.text, textMessageEx: message.ext, mentions: message.mentions }, remote(message))

export const createTextContent = (text: string, markdown?: string | null, mentions?: readonly number[] | null): TextContent =>
  textContent(api.TextMessage({ text, mentions: mentions ?? [], ext: markdown ? api.TextExMarkdown({ markdown }) : undefined }))

/** A caption is the bare text with its mentions. */
export const captionContent = (message: api.TextMessage | undefined): TextContent | undefined =>
  message && createTextContent(message.text, null, message.mentions)
export const captionMessage = (caption: TextContent | undefined): api.TextMessage | undefined =>
  caption && api.TextMessage({ text: caption.text, mentions: caption.mentions })
