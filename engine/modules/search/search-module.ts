/*
 * Keeps a local list of conversations and contacts for the search by title, and asks the service
 * for peers and messages. Changed dialogs and contacts are written into the list as they are
 * reported. Both remote searches take the same path: request, store the users and groups that came
 * along, load the missing ones, and only then convert the results, so that the caller gets peers
 * whose data has been dealt with.
 */
import type { Dialog } from '../../model/dialog'
import { type Peer, peerFromApi, uniqueId, userPeer } from '../../model/peer'
import {
  decodePeerSearchItem,
  encodePeerSearchItem,
  type MessageSearchHit,
  messageSearchHit,
  type PeerSearchItem,
} from '../../model/search-items'
import { displayName } from '../../model/user'
import type { JsListEngine } from '../../runtime/storage/list-engine'
import * as api from '../../schema'
import { CoreModule } from '../container/core-module'
import type { Modules } from '../container/modules'
import { DEFAULT_OPTIMIZATIONS as optimizations } from '../container/optimizations'

/** Contacts stand after all conversations, whose keys are dates: a date doesn't grow this small again. */
const CONTACTS_FROM = 2n ** 32n

/** Finds people, groups and messages: those at hand by title, all others through the service. */
export class SearchModule extends CoreModule {
  /** Conversations and contacts by title. */
  readonly list: JsListEngine<PeerSearchItem>

  constructor(modules: Modules) {
    super(modules)
    this.list = modules.provider.listEngine('search', {
      // Derived from the peer alone, so a contact with whom there is also a conversation has one
      // id, whichever method adds him.
      id: ({ peer }) => uniqueId(peer),
      sort: ({ sortKey }) => sortKey,
      encode: encodePeerSearchItem,
      decode: decodePeerSearchItem,
    })
  }

  onDialogsChanged(dialogs: readonly Dialog[]): void {
    this.list.addOrUpdateItems(
      dialogs.map(({ peer, sortDate, dialogTitle, dialogAvatar }) => ({
        peer,
        sortKey: BigInt(sortDate),
        title: dialogTitle,
        avatar: dialogAvatar,
      })),
    )
  }

  /** All contacts, in the order in which they are shown. */
  onContactsChanged(uids: readonly number[]): void {
    this.list.addOrUpdateItems(
      uids.flatMap((uid, place) => {
        // A contact whose user isn't known is left out, but the others keep their places. With the
        // second of three unknown, the keys are 4294967296 and 4294967298: the gap does no harm,
        // as only the order counts.
        const user = this.modules.users.get(uid)
        return user ? { peer: userPeer(uid), sortKey: CONTACTS_FROM + BigInt(place), title: displayName(user), avatar: user.avatar } : []
      }),
    )
  }

  async findPeers(query: string): Promise<Peer[]> {
    const answer = await this.request(api.PeerSearch({ query: [api.SearchPieceText({ query })], optimizations }))
    // Both steps are awaited before the return. If either fails, the whole search rejects, even
    // though the results are already there.
    await this.modules.updates.storeUsersAndGroups(answer.users, answer.groups)
    await this.modules.updates.loadMissingPeers(answer.userOutPeers, answer.groupOutPeers)
    return answer.searchResults.map(({ peer }) => peerFromApi(peer))
  }

  findAllText = (peer: Peer, query: string) => this.findMessages(peer, api.SearchPieceText({ query }))
  findAllDocs = (peer: Peer) => this.findMessages(peer, api.SearchPeerContentType({ contentType: 'DOCUMENTS' }))
  findAllLinks = (peer: Peer) => this.findMessages(peer, api.SearchPeerContentType({ contentType: 'LINKS' }))
  findAllPhotos = (peer: Peer) => this.findMessages(peer, api.SearchPeerContentType({ contentType: 'PHOTOS' }))

  private async findMessages(peer: Peer, condition: api.SearchConditionUnion): Promise<MessageSearchHit[]> {
    // Both conditions must hold: the hit lies in this conversation and matches the text or the
    // kind of content. As the method is async, an error thrown while the query is built also
    // reaches the caller as a rejection.
    const query = api.SearchAndCondition({ andQuery: [api.SearchPeerCondition({ peer: this.outPeer(peer) }), condition] })
    const answer = await this.request(api.MessageSearch({ query, optimizations }))
    await this.modules.updates.storeUsersAndGroups(answer.users, answer.groups)
    await this.modules.updates.loadMissingPeers(answer.userOutPeers, answer.groupOutPeers)
    return answer.searchResults.map(({ result }) => messageSearchHit(result))
  }
}
