// The JSON form of contents, in which messages reach the interface. A content's fields already bear its names and stand
// in its order; here are the few that are no plain values.
import * as api from '../../schema'
import { avatarJson } from '../avatar'
import { apiJson, written } from '../entity-json'
import { fileReferenceJson } from '../file-reference'
import { stickerImageJson } from '../sticker'
import type { Content, ContentContainer } from './content'
import type { FileSource } from './document'
import { rawJson } from './json-kinds'
import { localRecord } from './local-document'

/**
 * Builds a new object and leaves the content untouched. Plain fields are copied as they are,
 * special then replaces those that need a JSON form of their own, and the counter and the
 * container close the object.
 */
export function contentJson(content: Content): object {
  const { updatedCounter, contentContainer } = content
  // Copied by hand: whole pages of history pass through here, and a rest pattern makes this twice as slow.
  const json: Record<string, unknown> = {}
  for (const [name, value] of Object.entries(content)) {
    // These three are held back: the kind isn't written under this name, and the other two would
    // otherwise keep their place in front instead of coming last.
    if (name !== 'kind' && name !== 'updatedCounter' && name !== 'contentContainer') json[name] = value
  }
  // Assigning to a name that exists keeps its position, so a photo still begins with w, h and
  // source although source is replaced here. New names such as rawJson go to the end. When special
  // returns undefined, Object.assign skips it.
  return Object.assign(json, special(content), { updatedCounter, contentContainer: containerJson(contentContainer) })
}

function special(content: Content): object | undefined {
  switch (content.kind) {
    case 'document':
    case 'photo':
    case 'video':
    case 'voice':
    case 'animation':
      // A caption is a content itself and takes the same way through contentJson. Without one,
      // undefined is passed on.
      return { source: sourceJson(content.source), caption: content.caption && contentJson(content.caption) }
    case 'sticker':
      return { image256: stickerImageJson(content.image256), image512: stickerImageJson(content.image512) }
    case 'text':
      return { textMessageEx: apiJson(api.TextExUnion, content.textMessageEx) }
    case 'serviceAvatarChanged':
      return { newAvatar: content.newAvatar && avatarJson(content.newAvatar) }
    case 'serviceExtChanged':
      return { newExt: apiJson(api.MapValueItem, content.newExt) }
    case 'contact':
    case 'user':
    case 'location':
    case 'json':
      return { rawJson: rawJson(content) }
    case 'forwarded_form': {
      // Each attachment is a whole content, so this calls back into contentJson and goes as deep
      // as the forms are nested. The ids remain the keys.
      const attachments = content.attachments && new Map([...content.attachments].map(([id, one]) => [id, contentJson(one)]))
      return { attachments, rawJson: rawJson(content) }
    }
    case 'longpost':
    case 'voucher':
    case 'task':
    case 'transaction':
    case 'admin_tag':
    case 'admin_list':
    case 'admin_source':
    case 'present':
    case 'time_track':
      // For these kinds the name is written after all, as dataType.
      return { dataType: content.kind, rawJson: rawJson(content) }
    case 'wg_form':
      return { fields: written(content.fields), dataType: content.kind, rawJson: rawJson(content) }
    // The fields go out as copied. A new kind with records or bytes among its fields needs a case
    // above.
    default:
      return undefined
  }
}

/**
 * The kind of the source is dropped. The presence of a fileReference tells which sources have
 * something to convert.
 */
function sourceJson({ kind, ...source }: FileSource): object {
  return 'fileReference' in source ? { ...source, fileReference: fileReferenceJson(source.fileReference) } : source
}

/**
 * A remote container is written through the union of messages. For the others, localRecord finds
 * the record type that fits the content.
 */
const containerJson = (container: ContentContainer): object => {
  if (container.kind === 'remote') return { message: apiJson(api.MessageContentUnion, container.message) }
  return { content: apiJson(localRecord(container.content), container.content) }
}
