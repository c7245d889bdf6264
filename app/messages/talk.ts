import { ContentHeader } from '../../api/headers'
import { LOCK, SAID, WITHHELD } from '../../api/items'
import { itemOf } from './item'
import { decodeExt, type MessageRow, type UiExt, type UiMessage } from './message'

/** A file that an item shows among its fields, such as an answer in a form. It is sent under the item, and is no comment on it. */
export const isPart = (ext: UiExt | null | undefined): boolean => ext?.attachment === 'file'

/** A line of the service, such as who changed what in an item. */
export const isNote = ({ content }: Pick<UiMessage, 'content'>): boolean => content.content.startsWith('service')

/** Whether only the place of a message came here: it is hidden from this person, or the item to which it belongs. */
export const isHidden = ({ content }: Pick<UiMessage, 'content'>): boolean =>
  content.content === 'service' ? content.text === LOCK : content.content === 'json' && WITHHELD in content.data

/** Whether somebody says this. Items, notes of their changes and the files that belong to them are no talk: they count nowhere. */
export const isTalk = ({ content, ext }: Pick<UiMessage, 'content' | 'ext'>): boolean =>
  !isNote({ content }) && (content.content !== 'json' || SAID.has(content.dataType)) && !isPart(ext)

/** The same of a message as it is stored. */
export const isTalkRow = ({ message, ext }: Pick<MessageRow, 'message' | 'ext'>): boolean =>
  message.header !== ContentHeader.SERVICE &&
  (message.header !== ContentHeader.JSON || SAID.has(itemOf(message)?.dataType)) &&
  !isPart(decodeExt(ext))

/** What a discussion shows as such. */
export const onlyComments = (messages: readonly UiMessage[]): readonly UiMessage[] => messages.filter(isTalk)
