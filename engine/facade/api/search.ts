/*
 * Answers searches for peers, users and messages, changes the own sticker packs and reads data
 * collections. Searches go through run to a module, and what comes back is mapped to plain
 * objects, with message ids as text. The two collection calls build schema requests themselves and
 * send them through the modules' api.
 */
import type { JsMessageResult, SearchOperations } from '../../../api'
import type { MessageSearchHit } from '../../model/search-items'
import { toContent } from '../../plain/content'
import { fromJsPeer, long, optionalLong } from '../../plain/from-plain'
import { toUserInfo } from '../../plain/peer-info'
import { toUser } from '../../plain/user'
import { gunzip } from '../../runtime/gzip'
import { asError, logWarning } from '../../runtime/log'
import * as api from '../../schema'
import { decode } from '../../schema/codec'
import type { Core } from '../core'
import { toPeerResults, toStickerPack } from '../lists'
import { account } from '../request'

export function searchOperations({ modules, run, context, texts }: Core): SearchOperations {
  // The date is formatted to text here, whereas searchInDialog passes its items' dates on
  // unchanged.
  const toHit = ({ peer, rid, senderId, date, content }: MessageSearchHit): JsMessageResult => ({
    rid: String(rid),
    sender: toUserInfo(context, senderId),
    date: texts.formatDate(date),
    content: toContent(context, content, senderId, peer),
  })
  /** The own packs change when the service says so. */
  const unheard = (failure: unknown) => logWarning('Stickers', asError(failure).message)

  return {
    getStickerPack: (id, accessHash) =>
      run('getStickerPack', async ({ stickers }) => toStickerPack(context, await stickers.loadPack(id, long(accessHash)))),
    // Not awaited, so the caller gets no outcome. The catch turns a failure into a warning;
    // without it the rejection would go unhandled. Removing a pack works the same way.
    addStickerPack: (id, accessHash) => void account(modules).stickers.addPack(id, long(accessHash)).catch(unheard),
    removeStickerPack: (id, accessHash) => void account(modules).stickers.removePack(id, long(accessHash)).catch(unheard),

    findPeers: (query) => run('findPeers', async ({ search }) => toPeerResults(context, await search.findPeers(query))),
    // The query is made a string first, so a number is searched by its digits. Each user found
    // must be known to the context by then, as the assertion is not checked at run time.
    findUsers: (query) =>
      run('findUsers', async ({ contacts }) =>
        (await contacts.findUsers(String(query))).map(({ uid }) => toUser(context, context.user(uid)!)),
      ),
    findAllText: (peer, query) => run('findAllText', async ({ search }) => (await search.findAllText(fromJsPeer(peer), query)).map(toHit)),
    findAllDocs: (peer) => run('findAllText', async ({ search }) => (await search.findAllDocs(fromJsPeer(peer))).map(toHit)),
    findAllLinks: (peer) => run('findAllText', async ({ search }) => (await search.findAllLinks(fromJsPeer(peer))).map(toHit)),
    findAllPhotos: (peer) => run('findAllText', async ({ search }) => (await search.findAllPhotos(fromJsPeer(peer))).map(toHit)),
    // Only parentId is converted before run; the peer is converted inside the action. In the
    // result a missing parentId becomes null.
    searchInDialog: (peer, phrase, offset, limit, parentId) =>
      run(
        'searchInDialog',
        async ({ messages }, parent) => {
          const { items, count } = await messages.searchInDialog(fromJsPeer(peer), phrase, offset, limit, parent)
          return {
            count,
            items: items.map((item) => ({
              rid: String(item.randomId),
              sender: toUserInfo(context, item.senderId),
              parentId: item.parentId === undefined ? null : String(item.parentId),
              messageType: String(item.messageType),
              date: item.date,
              content: item.content,
              contentType: item.contentType,
            })),
          }
        },
        optionalLong(parentId),
      ),

    getData: (gid) => run('getData', ({ users }) => users.getData(gid)),
    getCollectionDataCount: (type) =>
      run('getCollectionDataCount', async (all) => ({ count: (await all.api.request(api.CollectionDataCount({ type }))).value })),
    loadCollectionData: (afterId, type, limit, zip) =>
      run('loadCollectionData', async (all) => {
        // A null zip is turned into undefined, which leaves the field out of the request.
        const answer = await all.api.request(api.LoadCollectionData({ afterId, type, limit, zip: zip ?? undefined }))
        // When zipped holds bytes, they unpack to a whole encoded answer of the same schema, and
        // the items are taken from that one. An absent or empty zipped means that the outer answer
        // carries the items itself.
        const { items } = answer.zipped?.length ? decode(api.LoadCollectionData.answer, gunzip(answer.zipped)) : answer
        // The defaults turn missing fields into null. The item's type is renamed to keep it apart
        // from the type that was asked for.
        return items.map(({ id, value = null, parentId = null, type: kind = null }) => ({ id, value, parentId, type: kind }))
      }),
  }
}
