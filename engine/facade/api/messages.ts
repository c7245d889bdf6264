/*
 * Serves what the interface does with messages once they exist: deleting, archiving, reading,
 * reacting, counting views, keeping drafts, finding mentions and commands, rendering Markdown and
 * handling clicks on links. Ids arrive in plain form and pass through long before they reach a
 * module. Content conversion and the decoding of "send:" links run inside attempt, which logs a
 * fault and gives null; Markdown has its own fallback text.
 */
import type { JsMention, LinkClick, LongArg, MessageOperations, PeerArg } from '../../../api'
import { longText } from '../../../api/exact-json'
import { contentFromBytes, contentToBytes } from '../../model/content/factory'
import type { MentionFilterResult } from '../../model/search-items'
import { loadDraft, saveDraft } from '../../modules/messages/drafts'
import { findMentions } from '../../modules/messages/mentions'
import { toContent } from '../../plain/content'
import { contentFromPlain, fromJsPeer, long, optionalLong } from '../../plain/from-plain'
import { toUserInfo } from '../../plain/peer-info'
import { logError, logWarning } from '../../runtime/log'
import { MessageViewsModel } from '../../schema'
import { base64Encode, fromBase64 } from '../../schema/binary'
import type { Core } from '../core'
import { account } from '../request'
import { renderMarkdownHtml } from '../text'

const LIKE = '👍'
const DISLIKE = '👎'
const OPENABLE = new Set(['http:', 'https:', 'mailto:', 'tel:'])

export function messageOperations(core: Core): MessageOperations {
  const { modules, run, context } = core

  // The name serves twice: as the label for run and as the method picked from the messages module.
  // Both methods must therefore take the same arguments.
  const react = (name: 'addReaction' | 'removeReaction', peer: PeerArg, rid: LongArg, code: string) =>
    run(name, ({ messages }, to, id) => messages[name](to, id, code), fromJsPeer(peer), long(rid))

  const toMention = ({ uid, mentionText, mentionMatches, secondText, secondMatches, isNick }: MentionFilterResult): JsMention => ({
    peer: toUserInfo(context, uid),
    mentionText,
    mentionMatches,
    secondText: secondText ?? null,
    secondMatches: secondMatches ?? [],
    isNick,
  })

  return {
    // One rid or a list is accepted: flat turns both 5 and [5] into [5].
    deleteMessage: (peer, rids, revoke) => account(modules).messages.deleteMessage(fromJsPeer(peer), [rids].flat().map(long), revoke),
    waitingDeletions: () => account(modules).messages.waitingDeletions().map(longText),
    archiveMessages: (peer, rids) => account(modules).messages.archiveMessage(fromJsPeer(peer), rids.map(long)),
    unarchiveMessages: (peer, rids) => account(modules).messages.unarchiveMessage(fromJsPeer(peer), rids.map(long)),
    seenMessages: (peer, rids) => run('seen', ({ messages }, to, ids) => messages.seenMessages(to, ids), fromJsPeer(peer), rids.map(long)),
    readMessages(peer, date, unreadCount = 0) {
      // A null date marks nothing. Otherwise the date is read as an exact integer first and then
      // made a number, which is what markAsRead is given.
      if (date !== null) account(modules).messages.markAsRead(fromJsPeer(peer), Number(long(date)), unreadCount)
    },
    // Likes and dislikes are ordinary reactions with a fixed emoji, so addReaction with the same
    // emoji makes the same call.
    addLike: (peer, rid) => react('addReaction', peer, rid, LIKE),
    removeLike: (peer, rid) => react('removeReaction', peer, rid, LIKE),
    addDislike: (peer, rid) => react('addReaction', peer, rid, DISLIKE),
    removeDislike: (peer, rid) => react('removeReaction', peer, rid, DISLIKE),
    addReaction: (peer, rid, emoji) => react('addReaction', peer, rid, emoji),
    removeReaction: (peer, rid, emoji) => react('removeReaction', peer, rid, emoji),
    loadViews: (peer, asked) =>
      run(
        'loadViews',
        async ({ messages }, to, query) => {
          // An empty list is answered here, without a request.
          const found = query.length > 0 ? await messages.loadViews(to, query) : []
          return found.map(({ rid, date, views }) => ({ rid: String(rid), date: String(date), views: views ?? 0 }))
        },
        fromJsPeer(peer),
        asked.map(({ rid, date, views }) => MessageViewsModel({ rid: long(rid), date: Number(long(date)), views })),
      ),

    // The bytes belong to no message, so 0 stands in for the sender and no peer is given.
    contentFromBase64: (text) => attempt(() => toContent(context, contentFromBytes(fromBase64(text)), 0, undefined)),
    contentToBase64: (given) =>
      attempt(() => {
        // A kind that can't be converted gives null without a log entry, while a thrown fault
        // gives null and is logged by attempt.
        const content = contentFromPlain(given)
        return content ? base64Encode(contentToBytes(content)) : null
      }),

    loadDraft: (peer) => loadDraft(account(modules).settings, fromJsPeer(peer)),
    loadDraftWithParentId: (peer, parentId) => loadDraft(account(modules).settings, fromJsPeer(peer), long(parentId)),
    saveDraft(peer, draft, rid, parentId) {
      // A null draft leaves the stored one alone. An empty draft without a rid is saved as a null
      // text, but with rid 12 it is saved as "" together with "12".
      if (draft === null) return
      // An emptied text is still a draft while it belongs to a message that is being edited.
      const text = draft === '' && !rid ? null : draft
      saveDraft(account(modules).settings, fromJsPeer(peer), text, rid ? String(rid) : null, optionalLong(parentId))
    },

    // The match is case-sensitive, and an empty prefix matches every command. When nothing matches
    // the answer is null, not an empty list.
    findBotCommands(uid, prefix) {
      const commands = account(modules)
        .users.model(uid)
        .botCommands.get()
        .filter(({ command }) => command.startsWith(prefix))
      return commands.length > 0 ? commands : null
    },
    findMentions(gid, query = '') {
      const found = findMentions(account(modules), gid, query)
      return found.length > 0 ? found.map(toMention) : null
    },
    renderMarkdown(text) {
      try {
        return renderMarkdownHtml(text, core.joinEndpoint)
      } catch (failure) {
        logError('Markdown', failure)
        return '[Error while processing text]'
      }
    },
    handleLinkClick,
  }

  // Sorts a click by the link's address. "send:" posts its text to the open chat. With a desktop
  // host, other addresses go to the host, except those that begin with "/" or "#". Whatever
  // remains keeps its default behaviour.
  function handleLinkClick(event: LinkClick): void {
    // A click on bold text or an icon inside the link counts too.
    const link = (event.target as Partial<Element> | null)?.closest?.('[href]')
    const address = link?.getAttribute('href') ?? ''
    if (address.startsWith('send:')) {
      // "send:hello%20there" sends "hello there". A broken percent sequence makes
      // decodeURIComponent throw, which attempt turns into null.
      const text = attempt(() => decodeURIComponent(address.slice('send:'.length)))
      // Returns before preventDefault, so without an open chat or a text the click is not taken
      // over.
      if (!core.openPeer || !text) return
      account(modules).messages.sendMessage(core.openPeer, text, null)
      event.preventDefault()
    } else if (core.host && address !== '' && !/^[/#]/.test(address)) {
      // In the desktop program following the link would lead the window away.
      event.preventDefault()
      // The URL constructor throws on what it can't parse, so canParse goes first. A relative
      // address such as "page.html" ends up as null and is only logged.
      const url = URL.canParse(address) ? new URL(address) : null
      if (url && OPENABLE.has(url.protocol)) core.host.send('open address', { url: url.href })
      else logWarning('Links', 'An address of this kind is not opened')
    }
  }
}

/**
 * Catches only what is thrown while the action runs. A promise that rejects later would pass
 * through, so actions given here must be synchronous.
 */
function attempt<Value>(action: () => Value): Value | null {
  try {
    return action()
  } catch (failure) {
    logError('JsMessenger', failure)
    return null
  }
}
