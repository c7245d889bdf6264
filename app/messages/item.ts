import { ContentHeader } from '../../api/headers'
import type { EngineContent } from './content'
import { type JsonEnvelope, readJsonMessage } from './json'
import { unpackText } from './packed'

/** The item that a message carries; nothing for any other message, or one that can't be read. */
export function itemOf(content: EngineContent): JsonEnvelope | undefined {
  if (content.header !== ContentHeader.JSON) return undefined
  try {
    return readJsonMessage(content.compress ? unpackText(String(content.rawBytes)) : String(content.rawJson))
  } catch (error) {
    console.error('An item can not be read', error)
    return undefined
  }
}
