/*
 * Passes on who is online and who is typing, without writing any of it to the store. Online times
 * and watches go to service.presence, watches being tied to the session that asked; typing goes
 * straight to the devices of those who may read the chat.
 */
import * as messages from '../../engine/schema/messages'
import type { OutPeer } from '../../engine/schema/structs'
import { Typing, TypingStop } from '../../engine/schema/updates'
import * as rpc from '../../engine/schema/users'
import { devicesOf, tellWeakly } from '../changes'
import { ownChat, peerSeenBy, peopleIn } from '../chats'
import { adminsOf, groupNamed, isHeardByAll } from '../groups'
import { on } from '../handlers'
import { hasBlocked, userNamed } from '../people'
import type { Context } from '../service'

/**
 * The longest time one SetOnline lasts: a request for 3,600,000 is cut to 600,000 and added to the
 * present time. Going offline passes undefined instead.
 */
const LONGEST = 10 * 60_000
const MOST_AT_ONCE = 500

function tellTyping(context: Context, request: { peer: OutPeer }, change: typeof Typing | typeof TypingStop): void {
  const { service, me } = context
  const { key, group, member } = ownChat(context, request.peer)
  // Whose messages only administrators read is seen writing only by them.
  const readers = group && !isHeardByAll(group, member) ? adminsOf(service, group.id) : peopleIn(service, key)
  for (const user of readers) {
    // The change is built per reader, because the same chat has a different peer from each side.
    if (user !== me) tellWeakly(service, devicesOf(service, user), change({ peer: peerSeenBy(key, user), uid: me, typingType: 'TEXT' }))
  }
}

export const presenceMethods = [
  on(rpc.SetOnline, ({ service, me, login }, request) =>
    service.presence.set(me, login, request.isOnline ? service.now() + Math.min(Number(request.timeout), LONGEST) : undefined),
  ),
  on(rpc.SubscribeToOnline, (context, request) => {
    for (const peer of request.users.slice(0, MOST_AT_ONCE)) {
      const user = userNamed(context, peer)
      // Unknown users and those who have blocked the caller are skipped silently; the client isn't
      // told which ones.
      if (user && !hasBlocked(context.service, user.id, context.me)) context.service.presence.watch('user', user.id, context.session)
    }
  }),
  on(rpc.SubscribeFromOnline, ({ service, session }, request) => {
    // Ending a watch needs no lookup and no limit, since it concerns nothing but this session.
    for (const peer of request.users) service.presence.unwatch('user', peer.uid, session)
  }),
  on(rpc.SubscribeToGroupOnline, (context, request) => {
    for (const peer of request.groups.slice(0, MOST_AT_ONCE)) {
      const group = groupNamed(context, peer)
      if (group) context.service.presence.watch('group', group.id, context.session)
    }
  }),
  on(rpc.SubscribeFromGroupOnline, ({ service, session }, request) => {
    for (const peer of request.groups) service.presence.unwatch('group', peer.groupId, session)
  }),
  on(messages.Typing, (context, request) => tellTyping(context, request, Typing)),
  on(messages.StopTyping, (context, request) => tellTyping(context, request, TypingStop)),
]
