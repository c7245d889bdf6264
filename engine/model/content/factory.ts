// From a message of the service to its content, and from contents to bytes and back.
import { isEndless } from '../../../api/limits'
import { logError } from '../../runtime/log'
import * as api from '../../schema'
import { bytes, CodecException, decode, encode, i32, of, struct } from '../../schema/codec'
import { type Content, makeContent, remote } from './content'
import { documentContent, localContent } from './document'
import { jsonContent } from './json-kinds'
import { decodeLocalDocument, encodeLocalDocument } from './local-document'
import { serviceContent } from './service'
import { stickerContent } from './sticker'
import { textContent } from './text'

// Contents can be packed into contents; who needs more levels than this wants to do harm.
const DEEPEST = 4

/** Never throws: one message that can't be read must not cost a page of history. */
export const contentFromApi = (message: api.MessageContentUnion): Content => fromApi(message, 0)

function fromApi(message: api.MessageContentUnion, depth: number): Content {
  // Not even stored: whoever reads it later would have to go through all of it again.
  if (isEndless(message)) return makeContent('unsupported', {}, remote(api.UnsupportedMessage({})))
  try {
    switch (message.$) {
      case 'TextMessage':
        return textContent(message)
      case 'ServiceMessage':
        return serviceContent(message)
      case 'DocumentMessage':
        return documentContent(message)
      case 'StickerMessage':
        return stickerContent(message)
      case 'JsonMessage':
        return jsonContent(message, (data) => fromBytes(data, depth + 1))
    }
  } catch (error) {
    logError('Content', error)
  }
  return makeContent('unsupported', {}, remote(message))
}

export const unsupportedContent = (): Content => contentFromApi(api.UnsupportedMessage({}))

// ---- Stored form --------------------------------------------------------------------------------------------------
// It leaves the device inside forwarded forms, so its numbers are as fixed as those of the service's records.

const VERSION = 1
const Stored = struct('Content', { version: i32(32).opt, container: bytes(33) })
const Container = struct('ContentContainer', { kind: i32(1), content: bytes(2) })
const Remote = struct('RemoteContentContainer', { kind: i32(1), message: of(2, api.MessageContentUnion) })
const LOCAL = 0
const REMOTE = 1

export function contentToBytes({ contentContainer: container }: Content): Uint8Array {
  const data =
    container.kind === 'local'
      ? encode(Container, Container({ kind: LOCAL, content: encodeLocalDocument(container.content) }))
      : encode(Remote, Remote({ kind: REMOTE, message: container.message }))
  return encode(Stored, Stored({ version: VERSION, container: data }))
}

export const contentFromBytes = (data: Uint8Array): Content => fromBytes(data, 0)

function fromBytes(data: Uint8Array, depth: number): Content {
  if (depth > DEEPEST) throw new CodecException('Contents are packed too deep')
  const { version, container } = decode(Stored, data)
  if (!version) throw new Error('Unsupported obsolete format')
  const { kind, content } = decode(Container, container)
  if (kind === LOCAL) return localContent(decodeLocalDocument(content))
  if (kind === REMOTE) return fromApi(decode(Remote, container).message, depth)
  throw new CodecException('Unknown type')
}
