/*
 * Takes requests about calls and meetings in a chat. Calls are handed on to service.calls, which
 * keeps their state; the code here settles which chat is meant and, when one starts, whether the
 * user may call there. A meeting is kept in the store instead, as one meta row per chat with a
 * copy in the group's row. Starting and ending it change these rows, tell the people of the chat
 * and post a service message, whereas joining or rejecting is told to the starter alone.
 */
import * as rpc from '../../engine/schema/calls'
import {
  type OutPeer,
  ServiceExMeetEnded,
  ServiceExMeetRejected,
  ServiceExMeetStarted,
  type ServiceExUnion,
  ServiceMessage,
} from '../../engine/schema/structs'
import * as update from '../../engine/schema/updates'
import { tell } from '../changes'
import { isUnwanted, ownChat, peerSeenBy, peopleIn } from '../chats'
import { maySend } from '../groups'
import { on } from '../handlers'
import { post } from '../messages'
import { type Context, randomToken, refuse } from '../service'

/** Whoever may only read doesn't make everybody's devices ring, nor add lines about it. */
function callingChat(context: Context, peer: OutPeer): ReturnType<typeof ownChat> {
  const chat = ownChat(context, peer)
  // A call leaves a message.
  if (isUnwanted(context, chat)) refuse('USER_IS_BLOCKED')
  // A chat between two has no group and passes at once; in a group, the right to send decides.
  return !chat.group || maySend(chat.group, chat.member) ? chat : refuse('NO_PERMISSION')
}

/**
 * An omitted timeout counts as 18000. The request carries a bigint, while service.calls is given a
 * number.
 */
const lasts = (timeout: bigint | undefined) => Number(timeout ?? 18_000n)

// ---- Meetings -----------------------------------------------------------------------------------------------------------

interface Meet {
  id: string
  /**
   * The id of the user who started it. This one may end the meeting in a group without being an
   * admin, and hears who joins or rejects.
   */
  by: number
  started: number
}

/**
 * Sets these keys apart from others in the meta table; the chat's key follows it.
 */
const META = 'meet '
/**
 * Gives undefined if no meeting runs in the chat.
 */
const runningIn = ({ store }: Context, key: string): Meet | undefined => {
  const row = store.get<{ value: string }>('SELECT value FROM meta WHERE key = ?', META + key)
  return row && (JSON.parse(row.value) as Meet)
}

function sayOfMeet(context: Context, key: string, text: string, ext: ServiceExUnion): void {
  post(context.service, key, { sender: context.me, content: ServiceMessage({ text, ext }) })
}

const startMeet = on(rpc.StartMeet, (context, request) => {
  const { service, store, me } = context
  const chat = callingChat(context, request.peer)
  const running = runningIn(context, chat.key)
  // Whoever starts a meeting where one is running gets that one's data, with its id and first
  // starter. Only a new one is stored, told and posted, so two people pressing the button end up
  // in the same meeting.
  const meetData = JSON.stringify(running ?? { id: randomToken(), by: me, started: service.now() })
  if (!running) {
    store.run('INSERT INTO meta (key, value) VALUES (?, ?)', META + chat.key, meetData)
    // The group's row carries the same text as the meta row. endMeet has to clear both, or the
    // group would go on showing a meeting.
    if (chat.group) store.run('UPDATE groups SET meet = ? WHERE id = ?', meetData, chat.group.id)
    // Told one by one, since the peer differs: in a chat between two, each sees the other.
    for (const user of peopleIn(service, chat.key))
      tell(service, [user], update.MeetStarted({ peer: peerSeenBy(chat.key, user), meetData }))
    sayOfMeet(context, chat.key, 'Started a meeting', ServiceExMeetStarted({ uid: me }))
  }
  return rpc.StartMeet.answer({ meetData })
})

const endMeet = on(rpc.EndMeet, (context, request) => {
  const { service, store, me } = context
  // Unlike starting, ending doesn't go through callingChat, so the right to send isn't asked for.
  const chat = ownChat(context, request.peer)
  const running = runningIn(context, chat.key)
  // Without a running meeting this still answers normally, so a second request to end it does no
  // harm.
  if (running) {
    // Between two people either may end it; in a group, only the starter or an admin.
    if (chat.group && running.by !== me && !chat.member?.is_admin) refuse('NO_PERMISSION')
    store.run('DELETE FROM meta WHERE key = ?', META + chat.key)
    if (chat.group) store.run('UPDATE groups SET meet = NULL WHERE id = ?', chat.group.id)
    for (const user of peopleIn(service, chat.key))
      tell(service, [user], update.MeetEnded({ peer: peerSeenBy(chat.key, user), meetId: running.id }))
    sayOfMeet(context, chat.key, 'Ended the meeting', ServiceExMeetEnded({ uid: me }))
  }
  return rpc.EndMeet.answer({})
})

/** Those in the meeting hear who else comes, or doesn't. */
function respond(context: Context, peer: OutPeer, change: typeof update.MeetJoined | typeof update.MeetRejected): string {
  const chat = ownChat(context, peer)
  const running = runningIn(context, chat.key) ?? refuse('MEET_NOT_FOUND')
  // The peer is given as the starter sees it, not as the one who responds does.
  tell(context.service, [running.by], change({ peer: peerSeenBy(chat.key, running.by), meetId: running.id }))
  return running.id
}

export const callMethods = [
  on(rpc.DoCall, (context, request) => {
    const { service, me, session } = context
    const chat = callingChat(context, request.peer)
    // In a group there is no other, so this test and the next concern only chats between two.
    if (chat.other?.id === me) refuse('USER_INVALID')
    if (chat.other?.is_deleted) refuse('USER_NOT_FOUND')
    // The people are those in the chat at this moment; the list is handed over once, with the
    // start.
    const { call, device } = service.calls.start(
      me,
      session,
      chat.key,
      peopleIn(service, chat.key),
      request.isVideoPreferred,
      lasts(request.timeout),
    )
    return rpc.DoCall.answer({ callId: call.id, eventBusId: call.bus, deviceId: device })
  }),
  on(rpc.GetCallInfo, ({ service, me }, request) => {
    const call = service.calls.find(request.callId, me)
    return rpc.GetCallInfo.answer({ peer: peerSeenBy(call.chat, me), eventBusId: call.bus, isVideoPreferred: call.isVideo })
  }),
  on(rpc.JoinCall, ({ service, me, session }, request) => service.calls.answer(request.callId, me, session)),
  on(rpc.RejectCall, ({ service, me, session }, request) => service.calls.reject(request.callId, me, session)),
  on(rpc.JoinEventBus, ({ service, me, session }, request) =>
    rpc.JoinEventBus.answer({ deviceId: service.calls.join(request.id, me, session, lasts(request.timeout)) }),
  ),
  on(rpc.KeepAliveEventBus, ({ service, me, session }, request) =>
    service.calls.keepAlive(request.id, me, session, lasts(request.timeout)),
  ),
  on(rpc.PostToEventBus, ({ service, me, session }, request) =>
    service.calls.post(request.id, me, session, request.destinations, request.message),
  ),
  startMeet,
  endMeet,
  on(rpc.JoinedMeet, (context, request) => rpc.JoinedMeet.answer({ meetId: respond(context, request.peer, update.MeetJoined) })),
  on(rpc.RejectMeet, (context, request) => {
    // Declining leaves a message in the chat, so it needs the same right as calling. Joining posts
    // nothing and does without.
    const { key } = callingChat(context, request.peer)
    // Goes before the message: if no meeting runs, it refuses with MEET_NOT_FOUND and nothing is
    // posted.
    respond(context, request.peer, update.MeetRejected)
    sayOfMeet(context, key, 'Declined the meeting', ServiceExMeetRejected({ uid: context.me }))
  }),
]
