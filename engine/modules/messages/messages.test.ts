/*
 * Runs whole clients against one gateway, under a clock that the tests move on, and checks what
 * MessagesModule makes of texts, files, deletions, history, the dialog list and notifications. A
 * test mostly takes a pair of persons, acts on the module of one of them, lets time pass so that
 * requests and updates get through, and then compares lists, dialog entries and recorded events on
 * both sides. Faults, delays and cuts are set on the gateway before the step that they are to hit.
 * Gateway and clock are shared by all tests, while the persons come from the calls inside each
 * test.
 */
import { describe, expect, test, vi } from 'vitest'
import type { Content } from '../../model/content/content'
import { contentFromJson } from '../../model/content/create-json'
import { localPhoto } from '../../model/content/local-document'
import { createTextContent } from '../../model/content/text'
import { ownMessageState } from '../../model/dialog'
import { makeMessage } from '../../model/message'
import { type Peer as ChatPeer, groupPeer, userPeer } from '../../model/peer'
import {
  CreateGroup,
  DeleteMessage,
  LoadDialogs,
  LoadHistory,
  MapValue,
  MapValueItem,
  MessageRead,
  Peer,
  SendMessage,
  StringValue,
  TextMessage,
} from '../../schema'
import { ChatDropCache } from '../../schema/updates'
import { ApiModule } from '../container/api-module'
import type { NotificationHost } from '../notifications/notifications-module'
import { chat, DANIEL, type Person, SARA, screenOf } from './test-chat'

const here = chat()
/**
 * Moves the shared clock, one second unless told otherwise. What is checked right after an action,
 * without this or a settle, may still be the state from before it.
 */
const pass = (ms = 1000) => here.clock.pass(ms)
/**
 * Newest first, as the list itself is ordered. Content without a text is shown by its kind, so a
 * picture reads 'photo'.
 */
const textsOf = (person: Person, peer: ChatPeer) =>
  person.modules.messages.list(peer).ordered.map(({ content }) => ('text' in content ? content.text : content.kind))
/**
 * Takes for granted that the conversation has an entry. Where none is expected, as after
 * deleteChat, ask `dialogs.get` directly, which then gives null.
 */
const topOf = (person: Person, peer: ChatPeer) => person.modules.messages.dialogs.get(peer)!
/**
 * The newest message in memory, whoever wrote it and whether or not it has been sent. Take the id
 * before anything else is written to the same conversation, or it names the later message.
 */
const lastRid = (person: Person, peer: ChatPeer) => person.modules.messages.list(peer).head()!.rid

describe('a message', () => {
  test('goes out, arrives, is received and read, and both lists follow', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    // Space, line feed and space go in front, and one space behind, so that the bare word must
    // arrive. Null for the mentions searches the text in groups alone; for a private chat it comes
    // to an empty list.
    daniel.modules.messages.sendMessage(toSara, ' \n سلام ', null)
    await here.clock.settle()
    await pass(100)
    // The whole record is compared, so an extra event on either side fails this too: the writer
    // hears of sending and sent, the reader of one arrival.
    expect(daniel.kinds()).toEqual(['messagesend', 'messagesent'])
    expect(sara.kinds()).toEqual(['messagereceive'])
    expect(topOf(sara, toDaniel)).toMatchObject({ text: 'سلام', unreadCount: 1, senderId: daniel.uid })
    expect(sara.modules.globalState.globalCounter.get()).toBe(1)
    // Receiving and reading are two marks. Sara's client has confirmed the arrival by itself,
    // while her unread count is still 1.
    expect(ownMessageState(topOf(daniel, toSara))).toBe('RECEIVED')

    // 3 600 000 ms is one hour, so the mark lies well past the message it is meant for.
    sara.modules.messages.markAsRead(toDaniel, here.clock.now() + 3_600_000, 0)
    await pass()
    expect(sara.modules.globalState.globalCounter.get()).toBe(0)
    expect(ownMessageState(topOf(daniel, toSara))).toBe('READ')
    // The clock that runs an hour ahead has not read what comes now.
    daniel.modules.messages.sendMessage(toSara, ' \n\tبعدی ', null)
    await pass()
    // trim drops the space and the line feed, stops at the tab, which it keeps in front, and cuts
    // the space at the end. Of the four characters around the word one is left.
    expect(topOf(sara, toDaniel)).toMatchObject({ text: '\tبعدی', unreadCount: 1 })
    expect(ownMessageState(topOf(daniel, toSara))).toBe('RECEIVED')
  })

  test('shows on all devices of its writer, and what one of them reads is read on all', async () => {
    // Stands in for the notifications of the device, so that the test can count what is shown and
    // withdrawn.
    const host = { show: vi.fn<NotificationHost['show']>(), hide: vi.fn() }
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    // A second client of the same account, with a memory and a list of its own. What it knows of
    // the other one's doings comes through the service.
    const phone = await here.join(SARA, { platform: { notifications: host } })
    sara.modules.messages.sendMessage(toDaniel, 'from the desk', null)
    await pass()
    expect(screenOf(phone, toDaniel)).toMatchObject([{ text: 'from the desk', state: 'SENT' }])
    // The message came to the phone from elsewhere, yet its writer is the phone's own user, and
    // one's own words are no news.
    expect(host.show).not.toHaveBeenCalled()
    daniel.modules.messages.sendMessage(toSara, 'answer', null)
    await pass()
    expect(topOf(phone, toDaniel)).toMatchObject({ text: 'answer', unreadCount: 1 })
    expect(host.show).toHaveBeenCalledTimes(1)
    // Read at the desk, with date 0 for everything. The phone has made no mark of its own, so its
    // count and its notification can go only through what the service passes on.
    sara.modules.messages.markAsRead(toDaniel, 0, 0)
    await pass()
    expect(topOf(phone, toDaniel).unreadCount).toBe(0)
    expect(host.hide).toHaveBeenCalled()
    // Without `revoke` this deletes for the own account, which still covers its other devices. The
    // entry must fall back from 'answer' to the message before it.
    phone.modules.messages.deleteMessage(toDaniel, [lastRid(phone, toDaniel)])
    await pass()
    expect(screenOf(sara, toDaniel)).toMatchObject([{ text: 'from the desk' }])
    expect(topOf(sara, toDaniel).text).toBe('from the desk')
  })

  test('that came while its reader stood further up is unread when he leaves', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    const { events, messages } = sara.modules
    // isLookedAt needs both: the interface visible and this conversation open. With one of the two
    // events missing 'three' would be counted on arrival, and there would be nothing to hold back.
    events.postSticky({ type: 'app_visible_changed', visible: true })
    events.post({ type: 'peer_chat_opened', peer: toDaniel })
    // Comes to the date of the message just written, which is the first in `ordered`. markAsRead
    // takes such a date as its limit.
    const write = async (text: string) => {
      daniel.modules.messages.sendMessage(toSara, text, null)
      await pass()
      return messages.chats.list(toDaniel).ordered[0]!.date
    }
    const first = await write('one')
    await write('two')
    // Reads up to 'one' and says that one message, 'two', is left. That is how it looks when the
    // reader has scrolled up.
    messages.markAsRead(toDaniel, first, 1)
    await pass()
    await write('three')
    // 'three' came while the conversation was looked at, so it is held back and the count stays at
    // 1 for 'two'.
    expect(topOf(sara, toDaniel).unreadCount).toBe(1)
    events.post({ type: 'peer_chat_closed', peer: toDaniel })
    await pass()
    // Closing runs countHeldBack, which adds 'three' to 'two': 1 + 1 = 2.
    expect(topOf(sara, toDaniel).unreadCount).toBe(2)
  })

  test('is edited, gets reactions and settings, is archived and comes back', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    sara.modules.messages.sendMessage(toDaniel, 'one', null)
    await pass()
    const rid = lastRid(sara, toDaniel)
    const { messages } = sara.modules
    await sara.engine.wait(messages.editMessage(toDaniel, rid, 'two'))
    await sara.engine.wait(messages.addReaction(toDaniel, rid, '👍'))
    await pass()
    // The change has to look the same to the one who made it and to the one who was told of it, in
    // the conversation as well as in the list of dialogs.
    for (const [person, peer] of [[sara, toDaniel] as const, [daniel, toSara] as const]) {
      expect(person.modules.messages.chats.get(peer, rid)).toMatchObject({
        content: { text: 'two' },
        isEdited: true,
        reactions: [{ code: '👍', users: [sara.uid] }],
      })
      expect(topOf(person, peer).text).toBe('two')
      expect(person.kinds().at(-1)).toBe('messagechange')
    }
    await sara.engine.wait(messages.removeReaction(toDaniel, rid, '👍'))
    // With its last user gone the reaction goes as a whole. An empty list is left, not an entry
    // without users.
    expect(messages.chats.get(toDaniel, rid)?.reactions).toEqual([])

    // Archiving also forgets the same ids in the queue for unarchiving, and the other way round,
    // so that two opposite wishes don't both wait for the service.
    messages.archiveMessage(toDaniel, [rid])
    await pass()
    expect(messages.chats.get(toDaniel, rid)?.archived).toBe(true)
    messages.unarchiveMessage(toDaniel, [rid])
    await pass()
    expect(messages.chats.get(toDaniel, rid)?.archived).toBe(false)
    // No message has this id. The edit first asks the sender to wait for it, so the sender must
    // let unknown ids through at once; otherwise the service's refusal would never reach the
    // caller.
    await expect(sara.engine.wait(messages.editMessage(toDaniel, 5555n, 'x'))).rejects.toMatchObject({ tag: 'MESSAGE_NOT_FOUND' })
  })

  test('that the service refuses says so, and the list shows the one before', async () => {
    const { sara, toDaniel } = await here.pair()
    const before = topOf(sara, toDaniel).text
    // Must stand before the sending, for it applies to the next request of this kind. The header
    // picks the kind, so other requests in between don't use the failure up.
    here.gateway.failNext('NO_PERMISSION', SendMessage.header)
    sara.modules.messages.sendMessage(toDaniel, 'refused', null)
    await pass()
    expect(sara.kinds()).toEqual(['messagesend', 'messageerror'])
    // The refused message had taken the place at the top while it was on its way. The entry must
    // go back to the earlier text and no longer count as pending.
    expect(topOf(sara, toDaniel)).toMatchObject({ text: before, pending: false })
    // Also when the interface has nothing newer.
    sara.modules.messages.dialogLastMessage(toDaniel, sara.modules.messages.list(toDaniel).head()!, -1)
    await pass()
    // The message handed over was the refused one, still the newest in the conversation.
    // dialogLastMessage passes on just what isOnServer accepts, and a count of -1 leaves the
    // unread count as it is.
    expect(topOf(sara, toDaniel)).toMatchObject({ text: before, pending: false })
    // What was told once is over for the next start, as is what was sent.
    sara.modules.messages.sendMessage(toDaniel, 'taken', null)
    await pass()
    // Empties the record in place, so the events that follow go on in the same array and stand
    // there alone.
    sara.told.length = 0
    sara.restart()
    await pass()
    // The pattern takes 'messagesend' and 'messageerror' but not 'messagesent'. After a restart
    // neither the refused nor the taken message may be announced again.
    expect(sara.kinds().filter((kind) => /^message(send|error)$/.test(kind))).toEqual([])
  })

  // The rows differ in the code of the failure. With 400 the wish is dropped and the message stays
  // on both sides; with 500 it is kept in the queue and carried out after the restart. `left` is
  // what Daniel still has at the end.
  test.each([
    ['refuses, stays', 400, ['here to stay']],
    ['could not carry out, goes after the next start', 500, []],
  ])('whose deletion the service %s', async (_, code, left) => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    sara.modules.messages.sendMessage(toDaniel, 'here to stay', null)
    await pass()
    const { rid } = sara.modules.messages.chats.list(toDaniel).ordered[0]!
    here.gateway.failNext('NO_PERMISSION', DeleteMessage.header, code)
    sara.modules.messages.deleteMessage(toDaniel, [rid], true)
    await pass()
    // Only the final refusal is told to the interface. A deletion that will be tried again isn't
    // an event yet.
    expect(sara.kinds().includes('requestrefused')).toBe(code === 400)
    // In both cases the message is still here before the restart: a deletion that has not
    // succeeded doesn't take it away.
    expect(sara.modules.messages.chats.get(toDaniel, rid)).toBeTruthy()
    sara.restart()
    await pass()
    expect(textsOf(daniel, toSara)).toEqual(left)
  })

  test('of a list that is longer than the service takes at once all go', async () => {
    const { sara, toDaniel } = await here.pair()
    sara.modules.messages.sendMessage(toDaniel, 'one of many', null)
    await pass()
    const { rid } = sara.modules.messages.chats.list(toDaniel).ordered[0]!
    // Ids 1 to 600 belong to no message, and the real one is the 601st. It disappears only if the
    // queue goes on to the last part of the list, and if the unknown ids before it don't stop the
    // rest.
    sara.modules.messages.deleteMessage(toDaniel, [...Array.from({ length: 600 }, (_, id) => BigInt(id + 1)), rid], true)
    await pass()
    expect(sara.modules.messages.chats.get(toDaniel, rid)).toBeFalsy()
    expect(sara.kinds()).not.toContain('requestrefused')
  })

  test('taken back while there is no connection never arrives', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    const before = topOf(sara, toDaniel).text
    // Cut before the sending, so that the message gets no further than the sender's own store.
    here.gateway.cut()
    sara.modules.messages.sendMessage(toDaniel, 'hasty', null)
    await here.clock.settle()
    expect(topOf(sara, toDaniel)).toMatchObject({ text: 'hasty', pending: true })
    // Without `revoke` a message that had gone out would stay with Daniel. His empty list below
    // therefore shows that it was never sent, not that it was deleted there afterwards.
    sara.modules.messages.deleteMessage(toDaniel, [lastRid(sara, toDaniel)])
    await pass(60_000)
    expect(textsOf(daniel, toSara)).toEqual([])
    expect(screenOf(sara, toDaniel)).toEqual([])
    expect(topOf(sara, toDaniel)).toMatchObject({ text: before, pending: false })
  })

  test('isn’t sent a second time while its request waits, and goes out with a full storage too', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    sara.engine.storage.full = true
    // The delay is far longer than the usual second of a step, and the minute below leaves room
    // for the sender to try again while the first request is still open. One SendMessage must do
    // for all of it.
    here.gateway.delay = 25_000
    const request = vi.spyOn(sara.modules.api, 'request')
    sara.modules.messages.sendMessage(toDaniel, 'slow', null)
    await pass(60_000)
    // Other requests run through the same method, so only those that send a message are counted.
    expect(request.mock.calls.filter(([call]) => call.$ === 'SendMessage')).toHaveLength(1)
    expect(textsOf(daniel, toSara)).toEqual(['slow'])
    expect(sara.kinds()).toEqual(['messagesend', 'messagesent'])
  })

  test('calls members by their whole nick alone', async () => {
    const { sara, daniel } = await here.pair()
    // A group is needed here: for a private chat the module finds no mentions, whatever the text
    // says.
    const gid = await sara.engine.wait(sara.modules.groups.createGroup('گروه', [daniel.uid], 'GROUP'))
    await pass()
    const send = async (text: string) => {
      sara.modules.messages.sendMessage(groupPeer(gid), text, null)
      await pass()
      const { content } = sara.modules.messages.list(groupPeer(gid)).head()!
      return content.kind === 'text' ? content.mentions : null
    }
    // The Persian comma right behind the nick ends it and isn't taken for a part of it.
    expect(await send('سلام @daniel_novak، بیا')).toEqual([daniel.uid])
    // Capitals don't matter, so this is the same nick as above.
    expect(await send('@Daniel_Novak')).toEqual([daniel.uid])
    // A longer word that merely begins with the nick calls nobody.
    expect(await send('@daniel_novakovic')).toEqual([])
    // Here letters stand right before the @, as in a mail address, so it calls nobody either.
    expect(await send('mail@daniel_novak')).toEqual([])
  })
})

describe('a file', () => {
  // Checks again every 5 ms until the expectation no longer throws. This is for uploads, whose end
  // can't be tied to a fixed step of the clock.
  const soon = (check: () => void) => vi.waitFor(check, { interval: 5 })
  // Registers the file first, since the content carries the descriptor and not the file itself. It
  // is sent as a picture whatever its name says, so lists show it as 'photo'. With `rid` in the
  // extras it fills a place that expectFile has kept.
  const send = ({ modules }: Person, peer: ChatPeer, text: string, extras = {}) => {
    const file = new File([text], 'plan.txt')
    const values = { fileName: file.name, fileDescriptor: modules.files.local.register(file), fileSize: file.size }
    return modules.messages.sendFile(peer, localPhoto({ ...values, w: 4, h: 3, caption: TextMessage({ text: 'نقشه' }) }), extras)
  }

  test('arrives before what was written after it', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    const { messages } = sara.modules
    // What has reached Daniel, oldest first: the list is newest first, and toReversed turns a copy
    // of it. Everything else in the conversation is left out.
    const arrived = () =>
      textsOf(daniel, toSara)
        .filter((text) => text === 'photo' || text.startsWith('after'))
        .toReversed()
    // Keeps a place for a file that can't be sent yet. It must come before the text, for only what
    // is written afterwards stands behind it.
    messages.expectFile(toDaniel, 5n)
    messages.sendMessage(toDaniel, 'after the picture', null)
    // What is for others doesn't wait.
    messages.sendMessage(userPeer(sara.uid), 'note', null)
    await pass()
    // A second has passed without a cut or a delay, so the missing file alone keeps this text
    // back.
    expect(screenOf(sara, toDaniel)).toMatchObject([{ text: 'after the picture', state: 'PENDING' }])
    expect(screenOf(sara, userPeer(sara.uid))).toMatchObject([{ text: 'note', state: 'SENT' }])
    // The same id 5 as was announced. With another one the text would go on waiting for a file
    // that doesn't come under its own id.
    send(sara, toDaniel, 'lines', { rid: 5n })
    await soon(() => expect(arrived()).toEqual(['photo', 'after the picture']))
    expect(screenOf(sara, toDaniel).map(({ text }) => text)).toEqual(['photo', 'after the picture'])
  })

  // Each row gives the stretch without a connection in milliseconds after the sending, and the
  // seconds after which the text may pass the file. The first row has no such stretch: both ends
  // fall back to 0.
  test.each([
    ['ten seconds', [], 10],
    ['ten more where there was no connection at their beginning', [0, 1000], 20],
    ['twenty more where there was none at their end', [9000, 11_000], 30],
  ])('that does not get through holds others up for %s', async (_, [from = 0, to = 0], seconds) => {
    // This fetch never ends, so the file can neither arrive nor fail, and only the time limit can
    // let the text go.
    const { sara, daniel, toDaniel, toSara } = await here.pair({ platform: { fetch: () => new Promise(() => {}) } })
    const hasArrived = () => textsOf(daniel, toSara).includes('after it')
    const connecting = async (isSo: boolean) => {
      sara.modules.events.post({ type: 'connecting_state_changed', connecting: isSo })
      await here.clock.settle()
    }
    // For the second row the connection must already be missing when the file is sent. Setting it
    // afterwards would be too late for the beginning of the wait.
    if (to > 0 && from === 0) await connecting(true)
    send(sara, toDaniel, 'lines')
    sara.modules.messages.sendMessage(toDaniel, 'after it', null)
    await here.clock.pass(from)
    await connecting(to > 0)
    await here.clock.pass(to - from)
    await connecting(false)
    // Stops one second before the limit. For the third row 9000 + 2000 + 18 000 = 29 000 ms have
    // passed by then, and the two seconds that follow lead to 31 000, just over its 30. For the
    // first it is 9000 and 11 000.
    await here.clock.pass(seconds * 1000 - 1000 - to)
    expect(hasArrived()).toBe(false)
    await here.clock.pass(2000)
    expect(hasArrived()).toBe(true)
  })

  test('is uploaded once, also while texts are sent, and then sent', async () => {
    let uploads = 0
    const slow: typeof fetch = async (url, options) => {
      uploads++
      // The check never holds, so this lasts until its 25 seconds are over. The catch lets the
      // upload go on even if the wait ends with an error.
      await here.clock.until(() => false, 25_000).catch(() => {})
      return fetch(url, options)
    }
    const { sara, daniel, toDaniel, toSara } = await here.pair({ platform: { fetch: slow } })
    const rid = send(sara, toDaniel, 'lines')
    sara.modules.messages.sendMessage(toDaniel, 'meanwhile', null)
    await soon(() => expect(daniel.modules.messages.chats.get(toSara, rid)).not.toBeNull())
    // The text set the sender to work while the upload was still running. That must not start the
    // same upload again.
    expect(uploads).toBe(1)
    expect(daniel.modules.messages.chats.get(toSara, rid)?.content).toMatchObject({ kind: 'photo', w: 4, caption: { text: 'نقشه' } })
    expect(sara.kinds()).toContain('messagechange')
  })

  test('whose upload a restart has ended stays in the conversation as not sent', async () => {
    const { sara, toDaniel } = await here.pair({ platform: { fetch: () => new Promise(() => {}) } })
    const before = topOf(sara, toDaniel).text
    // Kept, because the error after the restart has to name this very message.
    const rid = send(sara, toDaniel, 'lines')
    await here.clock.settle()
    expect(screenOf(sara, toDaniel)).toMatchObject([{ text: 'photo', state: 'PENDING' }])
    sara.restart()
    await pass()
    expect(sara.told.find(({ kind }) => kind === 'messageerror')).toMatchObject({ message: { rid } })
    // The conversation keeps the picture, so that its writer sees what became of it, while the
    // entry in the list below goes back to the last message that the service has.
    expect(screenOf(sara, toDaniel)).toMatchObject([{ text: 'photo', state: 'ERROR' }])
    expect(topOf(sara, toDaniel)).toMatchObject({ text: before, pending: false })
  })
})

describe('deleting', () => {
  test('changes the list only where its own message goes, also when no message is in memory', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    for (const text of ['one', 'two', 'three']) {
      daniel.modules.messages.sendMessage(toSara, text, null)
      await pass()
    }
    // `ordered` is newest first, hence the names in reverse.
    const [three, two, one] = daniel.modules.messages.list(toSara).ordered.map(({ rid }) => rid)
    sara.restart()
    await pass()
    // A restart empties the conversations in memory while their entries in the list stay. From
    // here on Sara's client has to follow each deletion without knowing the message.
    expect(textsOf(sara, toDaniel)).toEqual([])
    daniel.modules.messages.archiveMessage(toSara, [one!])
    await pass()
    // 'one' was unread, so archiving it takes the count from 3 to 2, and bringing it back below
    // makes it 3 again. The shown text stays, for neither step concerns the newest message.
    expect(topOf(sara, toDaniel)).toMatchObject({ text: 'three', unreadCount: 2 })
    daniel.modules.messages.unarchiveMessage(toSara, [one!])
    await pass()
    expect(topOf(sara, toDaniel)).toMatchObject({ text: 'three', unreadCount: 3 })
    daniel.modules.messages.deleteMessage(toSara, [two!], true)
    await pass()
    expect(topOf(sara, toDaniel)).toMatchObject({ text: 'three', unreadCount: 2 })
    daniel.modules.messages.deleteMessage(toSara, [three!], true)
    await pass()
    // Now the shown message itself is gone. Memory has nothing to put in its place, so the text
    // comes from the service: askForTop loads the newest ones and takes 'one', since 'two' was
    // deleted before.
    expect(topOf(sara, toDaniel)).toMatchObject({ text: 'one', unreadCount: 1 })
    expect(topOf(daniel, toSara).text).toBe('one')
  })

  test('an own message leaves the count of others’ alone', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    daniel.modules.messages.sendMessage(toSara, 'question', null)
    await pass()
    sara.modules.messages.sendMessage(toDaniel, 'oops', null)
    await pass()
    sara.modules.messages.deleteMessage(toDaniel, [lastRid(sara, toDaniel)], true)
    await pass()
    // The count is of Daniel's messages alone. Taking an own one away for everybody brings back
    // 'question' as the text and leaves its 1.
    expect(topOf(sara, toDaniel)).toMatchObject({ text: 'question', unreadCount: 1 })
    expect(sara.kinds().at(-1)).toBe('messagedelete')
    expect(textsOf(daniel, toSara)).toEqual(['question'])
  })

  test('an own message between unread ones leaves their count alone on a device that has just started', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    const phone = await here.join(SARA)
    const write = async (from: Person, to: ChatPeer, text: string) => {
      from.modules.messages.sendMessage(to, text, null)
      await pass()
    }
    for (const text of ['one', 'two']) await write(daniel, toSara, text)
    await write(phone, toDaniel, 'mine')
    // Taken before 'three' is written, since lastRid would name that one afterwards.
    const mine = lastRid(phone, toDaniel)
    await write(daniel, toSara, 'three')
    // One device now has no messages in memory, the other still has them. The first can't look up
    // who wrote the deleted one, yet both must come to the same count: 'one', 'two' and 'three'
    // make 3.
    sara.restart()
    await pass()
    phone.modules.messages.deleteMessage(toDaniel, [mine], true)
    await pass()
    expect([sara, phone].map((person) => topOf(person, toDaniel).unreadCount)).toEqual([3, 3])
  })

  test('for oneself and for everybody, here and elsewhere, all go after a restart, and stay apart', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    const toSelf = userPeer(sara.uid)
    const { messages } = sara.modules
    // The texts are '0' to '3', by their places: '0', '1' and '3' go to Daniel and '2' to oneself.
    const [mine, ours, note, more] = [toDaniel, toDaniel, toSelf, toDaniel].map((peer, n) => messages.sendMessage(peer, `${n}`, null))
    await pass()
    here.gateway.cut()
    // '0' is deleted for oneself and '1' and '3' for everybody, in the same conversation. If the
    // queue joined them under one `revoke`, Daniel would keep too much or too little.
    messages.deleteMessage(toDaniel, [mine!], false)
    messages.deleteMessage(toDaniel, [ours!], true)
    messages.deleteMessage(toSelf, [note!], true)
    messages.deleteMessage(toDaniel, [more!], true)
    // Still cut off, so none of the deletions has reached the service when the client restarts.
    // They have to come back from storage.
    await here.clock.settle()
    sara.restart()
    await pass(60_000)
    expect(screenOf(sara, toDaniel)).toEqual([])
    // Only '0' was taken back for Sara alone, so it is the one that Daniel keeps.
    expect(textsOf(daniel, toSara)).toEqual(['0'])
    // A new device has nothing but what the service gives it. Its history shows that the deletions
    // were carried out there and not merely hidden on the first device.
    const phone = await here.join(SARA)
    for (const peer of [toDaniel, toSelf]) phone.modules.messages.loadMoreHistory(peer, { mode: 'BACKWARD' }, false, 1n)
    await pass()
    // The pattern keeps the four numbered texts apart from whatever else the two conversations
    // hold.
    expect([toDaniel, toSelf].flatMap((peer) => textsOf(phone, peer).filter((text) => /^\d$/.test(text)))).toEqual([])
  })

  test('a whole chat empties both its screen and its place in the list', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    daniel.modules.messages.sendMessage(toSara, 'old', null)
    await pass()
    await sara.engine.wait(sara.modules.messages.clearChat(toDaniel))
    // Clearing keeps the conversation in the list, with an empty entry. Deleting it, at the end,
    // takes the entry away too.
    expect(topOf(sara, toDaniel)).toMatchObject({ messageType: 'NONE', text: '', unreadCount: 0 })
    // What others do with the old ones doesn't touch the count of the new ones.
    daniel.modules.messages.sendMessage(toSara, 'new', null)
    await pass()
    // The second newest, as 'new' stands in front. Daniel still has 'old', for Sara cleared her
    // own side alone.
    const old = daniel.modules.messages.list(toSara).ordered[1]!
    daniel.modules.messages.deleteMessage(toSara, [old.rid], true)
    await pass()
    // 'old' was gone from Sara's side and no longer counted. If its deletion were subtracted once
    // more, 'new' would be shown with 0 unread.
    expect(topOf(sara, toDaniel)).toMatchObject({ text: 'new', unreadCount: 1 })
    await sara.engine.wait(sara.modules.messages.deleteChat(toDaniel))
    await pass()
    expect(sara.modules.messages.dialogs.get(toDaniel)).toBeNull()
    expect(sara.kinds()).toContain('dialogdelete')
  })
})

describe('history', () => {
  // Writes at the service itself, as Sara to Daniel, past the sender of any client. The ids run
  // from 5000 on and the texts from 'old 0', so that 'old 100' has the id 5100.
  const write = (from: Person, count: number) => {
    const account = here.gateway.account(SARA)
    const peer = here.gateway.account(DANIEL).peer
    for (let n = 0; n < count; n++) account.call(SendMessage({ peer, rid: BigInt(5000 + n), message: TextMessage({ text: `old ${n}` }) }))
    return from
  }
  // The conductor id names the load. Events carry it, and cancelLoadHistory takes it to call the
  // same load off.
  const load = (person: Person, peer: ChatPeer, conductorId: bigint, isWhole = false) =>
    person.modules.messages.loadMoreHistory(peer, { mode: 'BACKWARD' }, isWhole, conductorId)

  test('comes page by page, goes on where it ended, and then says that it is whole', async () => {
    const { sara, toDaniel } = await here.pair()
    write(sara, 30)
    await pass()
    sara.told.length = 0
    const request = vi.spyOn(sara.modules.api, 'request')
    // Filters anew at each call, so it can be used again after every step. Requests of other kinds
    // run over the same spy.
    const asked = () => request.mock.calls.map(([call]) => call).filter((call) => call.$ === 'LoadHistory') as unknown as { date: bigint }[]
    load(sara, toDaniel, 7n)
    await pass()
    // The greatest signed 64-bit number as a date stands behind every message, so the first page
    // is the newest one.
    expect(asked().map(({ date }) => date)).toEqual([2n ** 63n - 1n])
    const of = (kind: string) => sara.told.filter((event) => event.kind === kind)
    expect(of('messageload')).toMatchObject([{ messages: { length: 20 } }])
    expect(of('loadprogress').at(-1)).toMatchObject({ value: 20, maximum: 1, conductorId: 7n })
    expect(of('loadcomplete')).toMatchObject([{ conductorId: 7n, peer: toDaniel }])

    load(sara, toDaniel, 8n)
    // Who asks for the same meanwhile hears of it too.
    load(sara, toDaniel, 9n)
    await pass()
    // One request for the first load and one for the second and third together. A load that joins
    // a running one sends none of its own.
    expect(asked()).toHaveLength(2)
    // The 30 that were written and three that the conversation already held.
    expect(screenOf(sara, toDaniel)).toHaveLength(33)
    expect(of('loadcomplete').map((event) => 'conductorId' in event && event.conductorId)).toEqual([7n, 8n, 9n])
    expect(sara.modules.messages.chats.state(toDaniel).isLoaded).toBe(true)

    load(sara, toDaniel, 10n)
    await pass()
    expect(asked()).toHaveLength(2)
    // The conversation is whole, so the fourth load asks the service for nothing, but its caller
    // still has to hear that it is complete.
    expect(of('loadcomplete')).toHaveLength(4)
  })

  test('begins at any date and in any direction, beside every record, and says what is whole now', async () => {
    const { sara, toDaniel } = await here.pair()
    write(sara, 450)
    await pass()
    const { date } = await sara.engine.wait(sara.modules.messages.loadPinnedMessage(toDaniel, 5100n))
    // Comes to the lowest and highest id of the messages told, and to the ends of the last stretch
    // that was reported. The record is emptied first, or pages loaded earlier would widen the
    // range.
    const page = async (mode: 'BACKWARD' | 'FORWARD' | 'BOTH', startDate: bigint) => {
      sara.told.length = 0
      sara.modules.messages.loadMoreHistory(toDaniel, { mode, startDate }, false, 1n)
      await pass()
      const rids = sara.told.flatMap((event) => (event.kind === 'messageload' ? event.messages : [])).map(({ rid }) => Number(rid))
      const stretch = sara.told.findLast((event) => event.kind === 'loadprogress')?.stretch
      return { rids: [Math.min(...rids), Math.max(...rids)], isFrom: stretch?.from, isTo: stretch?.to }
    }
    const at = BigInt(date)
    // The second round must give the same pages as the first. A load with a start date neither
    // goes on from an earlier one nor leaves anything out because it is already here.
    for (let round = 0; round < 2; round++) {
      // A page has 50 messages and leaves out the start itself: 5050 to 5099 before 5100, and 5101
      // to 5150 after it. The stretch therefore ends or begins one millisecond beside the date.
      expect(await page('BACKWARD', at)).toEqual({ rids: [5050, 5099], isFrom: expect.any(Number), isTo: date - 1 })
      expect(await page('FORWARD', at)).toEqual({ rids: [5101, 5150], isFrom: date + 1, isTo: expect.any(Number) })
      // In both directions the start is part of the page: 24 before it, 5100 itself and 25 after
      // it make 50.
      expect(await page('BOTH', at)).toMatchObject({ rids: [5076, 5125] })
    }
    const newest = await page('BACKWARD', 2n ** 63n - 1n)
    // Null for the later end says that nothing newer is missing, where a number would say up to
    // when the stretch is known.
    expect(newest).toMatchObject({ rids: [5400, 5449], isTo: null })
    expect(await page('FORWARD', BigInt(newest.isFrom!))).toMatchObject({ isTo: null })
    // Loads with a record go on as if nothing had happened.
    sara.told.length = 0
    load(sara, toDaniel, 2n)
    await pass()
    expect(sara.told.find(({ kind }) => kind === 'messageload')).toMatchObject({ messages: { length: 20 } })
  })

  test('is given to a caller without a trace here, and is loaded back until a message', async () => {
    const { sara, toDaniel } = await here.pair()
    write(sara, 450)
    await pass()
    const { messages } = sara.modules
    const { date } = await sara.engine.wait(messages.loadPinnedMessage(toDaniel, 5020n))
    sara.restart()
    await pass()
    sara.told.length = 0
    const hot = (isWhole: boolean) => sara.modules.messages.hotLoadHistory(toDaniel, null, isWhole, 9n)
    // One page of such a load has 200 messages, not the 20 of an ordinary one.
    expect(await sara.engine.wait(hot(false))).toHaveLength(200)
    expect((await sara.engine.wait(hot(true))).length).toBeGreaterThan(450)
    // Not awaited, so that the load is still running when it is called off under the same
    // conductor id, 9.
    const cancelled = hot(true)
    sara.modules.messages.cancelLoadHistory(toDaniel, 9n)
    await expect(cancelled).rejects.toThrow('CANCELLED')
    // The record was emptied after the restart, so none of the three loads has told the interface
    // anything, and the line below finds none of their messages in memory.
    expect(sara.kinds()).toEqual([])
    expect(sara.modules.messages.list(toDaniel).count()).toBe(0)

    here.gateway.delay = 5000
    const waiting = sara.modules.messages.loadUntilSpecificMessage(toDaniel, 5020n, date)
    // Lets the search get under way before the other load is begun and cancelled. The delay keeps
    // it from ending first.
    await here.clock.settle()
    load(sara, toDaniel, 4n)
    sara.modules.messages.cancelLoadHistory(toDaniel, 4n)
    // Calling off a history load of this conversation ends a search that runs in it too, although
    // that was given no conductor id.
    await expect(sara.engine.wait(waiting)).rejects.toThrow('CANCELLED')
    here.gateway.delay = 0

    const until = (rid: bigint) => sara.engine.wait(sara.modules.messages.loadUntilSpecificMessage(toDaniel, rid, date))
    expect(await until(5020n)).toMatchObject({ rid: 5020n })
    // From 5020 to 5449 there are 430 messages. Whatever came after the wanted one has to be here
    // as well, so that no gap is left between it and the newest.
    expect(sara.modules.messages.list(toDaniel).count()).toBeGreaterThan(430)
    expect(sara.kinds().at(-1)).toBe('untilspecificcomplete')
    // No message has the id 77. The search must end with an error and an event of its own instead
    // of waiting for it.
    await expect(until(77n)).rejects.toThrow('NOT_FOUND')
    expect(sara.kinds().at(-1)).toBe('untilspecificnotfound')
    // The place is remembered, the messages are in memory only.
    sara.restart()
    await pass()
    expect(await until(5020n)).toMatchObject({ rid: 5020n })
  })

  test('asked for by id comes as often as it is asked for, in any number', async () => {
    const { sara, toDaniel } = await here.pair()
    write(sara, 450)
    await pass()
    const randomIds = Array.from({ length: 420 }, (_, n) => BigInt(5000 + n))
    const request = vi.spyOn(sara.modules.api, 'request')
    for (let round = 1; round < 3; round++) {
      sara.told.length = 0
      sara.modules.messages.loadMoreHistory(toDaniel, { mode: 'FORWARD', randomIds }, true, 5n)
      await pass()
      // Still 420 after the second round: a message that comes again takes the place of the one
      // with its id.
      expect(screenOf(sara, toDaniel)).toHaveLength(420)
      // 420 ids are more than one request takes, and each round needs three. The second asks again
      // although everything is here, which makes 3 and then 6.
      expect(request.mock.calls.filter(([call]) => call.$ === 'LoadHistory')).toHaveLength(3 * round)
    }
    load(sara, toDaniel, 6n)
    await pass()
    // Loading by id has left no mark on the ordinary record, so a plain load still begins with its
    // first page of 20.
    expect(sara.told.findLast(({ kind }) => kind === 'messageload')).toMatchObject({ messages: { length: 20 } })
  })

  test('is tried three times, and can be called off', async () => {
    const { sara, toDaniel } = await here.pair()
    // Three failures for three tries. A fourth try would succeed, so the 'loadfailed' below shows
    // that none is made.
    for (let n = 0; n < 3; n++) here.gateway.failNext('BUSY', LoadHistory.header)
    load(sara, toDaniel, 1n)
    await pass()
    expect(sara.kinds().at(-1)).toBe('loadfailed')
    here.gateway.delay = 5000
    load(sara, toDaniel, 2n, true)
    await pass()
    sara.modules.messages.cancelLoadHistory(toDaniel, 2n)
    // Long enough for the delayed answer to come in after the cancelling. It must be dropped, so
    // no 'messageload' may follow.
    await pass(60_000)
    expect(sara.kinds().at(-1)).toBe('loadcancel')
    expect(sara.kinds()).not.toContain('messageload')
  })

  test('of a feature’s group is counted first, then comes whole, from the first item on; forms bring their collections', async () => {
    const { sara } = await here.pair()
    const { groups, messages, preferences } = sara.modules
    // The description of the form's fields, which the group carries as text under 'meta-schema'.
    // It is what makes the load of this group fetch collections as well.
    const field = { type: 20, schema: [{ type: 21 }] }
    const ext = MapValue({ items: [MapValueItem({ key: 'meta-schema', value: StringValue({ text: JSON.stringify([field]) }) })] })
    const peer = groupPeer(await sara.engine.wait(groups.createGroup('فرم', [], 'FORM', undefined, ext)))
    // 203 items are three more than one page of 200 holds, so the load needs a second page with
    // just a few on it.
    for (let n = 0; n < 203; n++) messages.send(peer, contentFromJson(`{"dataType":"note","data":{"text":"${n}"}}`))
    await pass()
    sara.restart()
    await pass()
    sara.told.length = 0
    const request = vi.spyOn(sara.modules.api, 'request')
    sara.modules.messages.loadMoreHistory(peer, { mode: 'FORWARD', dataTypes: ['note'] }, true, 3n)
    await pass()
    // Receipts for what arrived are sent at a time of their own and would disturb the order that
    // is checked here.
    const asked = request.mock.calls.map(([call]) => call.$).filter((name) => name !== 'MessageReceived')
    // The collections come before the items, and each part is counted before it is loaded. The two
    // LoadHistory are the pages of 200 and 3.
    expect(asked).toEqual(['CollectionDataCount', 'LoadCollectionData', 'HistoryCount', 'LoadHistory', 'LoadHistory'])
    expect(screenOf(sara, peer)).toHaveLength(203)
    const progress = sara.told.flatMap((event) => (event.kind === 'loadprogress' ? [[event.value, event.maximum]] : []))
    // The last three steps belong to the items: nothing yet, then 200, then all 203. The progress
    // of the collections comes before them.
    expect(progress.slice(-3)).toEqual([
      [0, 203],
      [200, 203],
      [203, 203],
    ])
    expect(sara.kinds().at(-1)).toBe('loadcomplete')
    expect(preferences.getBool('collection_data_loaded', false)).toBe(true)

    // Makes the collections count as not loaded, so that the next load begins with them. With the
    // delay it is still there when it is called off, and that must be told as cancelled and not as
    // failed.
    preferences.putBool('collection_data_loaded', false)
    here.gateway.delay = 5000
    sara.modules.messages.loadMoreHistory(peer, { mode: 'FORWARD', dataTypes: ['task'] }, true, 4n)
    await pass()
    sara.modules.messages.cancelLoadHistory(peer, 4n)
    await pass(60_000)
    here.gateway.delay = 0
    expect(sara.kinds()).toContain('collectioncancel')
    expect(sara.kinds()).not.toContain('collectionfailed')
    // A part of the conversation isn't the whole.
    expect(sara.modules.messages.chats.state(peer).isLoaded).toBe(false)
  })

  test('that the service has replaced is loaded anew, and what it never got stays', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    daniel.modules.messages.sendMessage(toSara, 'unread', null)
    await pass()
    load(sara, toDaniel, 1n, true)
    here.gateway.failNext('NO_PERMISSION', SendMessage.header)
    // The failure was set just before, so this one is refused by the service, while the one below
    // waits because the connection is cut. These are the two ways in which a message can be here
    // and nowhere else.
    const refused = sara.modules.messages.sendMessage(toDaniel, 'refused', null)
    await pass()
    here.gateway.cut()
    sara.modules.messages.sendMessage(toDaniel, 'waiting', null)
    await here.clock.settle()
    const drop = ChatDropCache({ peer: Peer({ type: 'PRIVATE', id: toDaniel.peerId }) })
    // Given to the module directly, since the connection is cut and the update could not come from
    // the service.
    await sara.modules.messages.applyUpdate({ ...drop, updateDate: 0 })
    await here.clock.settle()
    const own = [
      { text: 'refused', state: 'ERROR' },
      { text: 'waiting', state: 'PENDING' },
    ]
    // Daniel's message and the rest of the loaded history are gone. What is left has no other
    // copy, so dropping it would lose it.
    expect(screenOf(sara, toDaniel)).toMatchObject(own)
    expect(sara.modules.messages.chats.get(toDaniel, refused)).toMatchObject({ messageState: 'ERROR' })
    await pass(60_000)
    // The three that the conversation held before, then 'unread', 'refused' and 'waiting'.
    expect(screenOf(sara, toDaniel)).toHaveLength(6)
    expect(topOf(sara, toDaniel).unreadCount).toBe(1)
  })

  test('an older page lowers no mark', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    write(sara, 1)
    const last = here.gateway.account(SARA)
    // Daniel reads at the service, up to a date 10 ms ahead, which takes in the message just
    // written.
    here.gateway.account(DANIEL).call(MessageRead({ peer: last.peer, date: here.clock.now() + 10 }))
    await pass()
    const { outReadDate } = sara.modules.messages.chats.state(toDaniel)
    expect(outReadDate).toBeGreaterThan(0)
    load(sara, toDaniel, 1n, true)
    await pass()
    // The loaded page may bring an older mark with it. Whoever has once read up to a date has
    // still read up to it, so the mark may only go forward.
    expect(sara.modules.messages.chats.state(toDaniel).outReadDate).toBeGreaterThanOrEqual(outReadDate)
    expect(await daniel.engine.wait(daniel.modules.messages.loadPinnedMessage(toSara, 5000n))).toMatchObject({ content: { text: 'old 0' } })
    await expect(daniel.engine.wait(daniel.modules.messages.loadPinnedMessage(toSara, 4711n))).rejects.toThrow('NOT_FOUND')
  })
})

describe('the list of chats', () => {
  test('shows new groups, new names, and nobody’s unread twice', async () => {
    const { sara, daniel } = await here.pair()
    const gid = await sara.engine.wait(sara.modules.groups.createGroup('پروژه', [daniel.uid], 'GROUP'))
    // The last argument puts this group under the first one, whose entry in the list then also
    // shows what is written in it.
    const child = await sara.engine.wait(sara.modules.groups.createGroup('زیرگروه', [daniel.uid], 'GROUP', gid))
    await pass()
    await sara.engine.wait(sara.modules.groups.editGroupTitle(gid, 'پروژهٔ نو'))
    await pass(1)
    sara.modules.messages.sendMessage(groupPeer(child), 'یک', null)
    await pass()
    expect(topOf(daniel, groupPeer(gid))).toMatchObject({ dialogTitle: 'پروژهٔ نو', child: { text: 'یک' } })
    const unread = () => daniel.modules.messages.dialogs.list.ordered.map(({ unreadCount }) => unreadCount)
    const total = () => daniel.modules.globalState.globalCounter.get()
    // The total adds up each entry's own count. What a parent shows for its child stands in a
    // field of its own, or the child would be counted twice.
    expect(total()).toBe(unread().reduce((sum, count) => sum + count, 0))
    const before = total()
    const message = daniel.modules.messages.list(groupPeer(child)).head()!
    await daniel.modules.messages.addMessage(groupPeer(child), message)
    // The same message was given a second time, and its id is already known here, so it must not
    // count again.
    expect(total()).toBe(before)
    daniel.modules.settings.changeBool(`category.generic.notification.chat.GROUP_${child}.enabled`, false)
    // The module counts anew one second after a setting has changed, so the usual step of one
    // second might end too early.
    await pass(2000)
    expect(topOf(daniel, groupPeer(gid)).childUnreadCount).toBe(0)
    // A muted group keeps its own unread count in the list, but the total leaves it out.
    expect(total()).toBe(before! - topOf(daniel, groupPeer(child)).unreadCount)
  })

  test('goes on with what the service has, although the own clock is fast', async () => {
    const { sara, toDaniel } = await here.pair()
    const { dialogs } = sara.modules.messages
    const now = here.clock.now()
    const message = (after: number, content: Content) =>
      makeMessage({ rid: BigInt(after), date: now + after, senderId: toDaniel.peerId, messageState: 'UNKNOWN', content })
    // An own message dated ten minutes ahead, as a fast clock would do it. Going by dates alone,
    // nothing from the service could replace it for ten minutes.
    dialogs.onPending(toDaniel, { rid: 9n, date: now + 600_000, content: createTextContent('mine', null, []) })
    dialogs.onMessage(toDaniel, message(1000, { kind: 'serviceUserLeft' } as Content))
    dialogs.onMessage(toDaniel, message(2000, createTextContent('news', null, [])))
    expect(topOf(sara, toDaniel).text).toBe('news')
  })

  test('shows a new contact’s first message where a fast clock has dated what was refused before', async () => {
    const { sara, daniel, toDaniel, toSara } = await here.pair()
    await sara.engine.wait(sara.modules.messages.clearChat(toDaniel))
    // Bound before the spy is set. The replacement calls it, and would call itself without end if
    // it looked the method up anew.
    const now = here.clock.now.bind(here.clock)
    vi.spyOn(sara.modules.surroundings.clock, 'now').mockImplementation(() => now() + 600_000)
    here.gateway.failNext('NO_PERMISSION', SendMessage.header)
    const refused = sara.modules.messages.sendMessage(toDaniel, 'refused', null)
    await pass()
    // From here on dates are right again, so 'hello' is dated almost ten minutes before the
    // refused message.
    vi.mocked(here.clock.now).mockRestore()
    sara.modules.messages.deleteMessage(toDaniel, [refused])
    await pass()
    daniel.modules.messages.sendMessage(toSara, 'hello', null)
    await pass()
    // The refused message is deleted and its conversation was empty before. Its later date must
    // not remain in the entry, or 'hello' would look older than what stands there.
    expect(topOf(sara, toDaniel)).toMatchObject({ text: 'hello', unreadCount: 1 })
  })

  test('is loaded ten at a time at the first start, also over a failure, and never again', async () => {
    const sara = here.gateway.account(SARA)
    // Made at the service before Sara's client exists, so that it finds them all at its first
    // start. With two other conversations they make 25.
    for (let n = 0; n < 23; n++) sara.call(CreateGroup({ rid: BigInt(9000 + n), title: `Group ${n}`, users: [] }))
    here.gateway.failNext('BUSY', 104)
    const person = await here.join(SARA)
    await pass(5000)
    const progress = () => person.told.flatMap((event) => (event.kind === 'dialogsloadprogress' ? [[event.value, event.maximum]] : []))
    // The total is known only with the first answer, hence the step from 1 to 25. Pages of ten
    // then lead to 10, 20 and 25, and the failed request leaves no step of its own.
    expect(progress()).toEqual([
      [0, 1],
      [0, 25],
      [10, 25],
      [20, 25],
      [25, 25],
    ])
    expect(person.kinds()).toContain('dialogsloadcomplete')
    expect(person.modules.messages.dialogs.list.count()).toBe(25)
    person.told.length = 0
    person.restart()
    await pass()
    // The second start takes the list from storage, so no loading is told although all 25 are
    // there.
    expect(progress()).toEqual([])
    expect(person.modules.messages.dialogs.list.count()).toBe(25)
  })
})

test('the list of conversations is whole also where the service has once answered without them', async () => {
  const { sara } = await here.pair()
  const request = ApiModule.prototype.request
  let faults = 2
  // Set on the prototype, for the module of the new client doesn't exist before it joins. The
  // first two answers to LoadDialogs are empty but no failures; other calls pass through and don't
  // lower the number, as the name is compared first.
  const spy = vi.spyOn(ApiModule.prototype, 'request').mockImplementation(function (this: ApiModule, call, ...more) {
    return (call.$ === 'LoadDialogs' && faults-- > 0 ? Promise.resolve(LoadDialogs.answer({})) : request.call(this, call, ...more)) as never
  })
  const phone = await here.join(SARA)
  await pass(5000)
  spy.mockRestore()
  expect(phone.modules.messages.dialogs.list.count()).toBe(sara.modules.messages.dialogs.list.count())
})

test('notifications are shown, kept together while much is loading, and withdrawn when the chat is read', async () => {
  const host = { show: vi.fn<NotificationHost['show']>(), hide: vi.fn() }
  const { sara, daniel, toDaniel, toSara } = await here.pair({ platform: { notifications: host } })
  daniel.modules.messages.sendMessage(toSara, 'یک', null)
  await pass()
  expect(host.show.mock.calls).toMatchObject([
    [[{ peer: toDaniel, senderName: 'Daniel Novak', messages: [{ summary: { text: 'یک' } }] }], false],
  ])
  host.show.mockClear()
  // Stopped rather than cut off, so that both messages come in one difference when the client is
  // back.
  sara.engine.stop()
  for (const text of ['دو', 'سه']) daniel.modules.messages.sendMessage(toSara, text, null)
  await pass()
  sara.restart()
  await pass()
  // The module holds notifications back from the start of a difference to its end, so two missed
  // messages are shown in one step, together with the first, which is still unread.
  expect(host.show).toHaveBeenCalledTimes(1)
  expect(host.show.mock.calls[0]![0][0]!.messages.map(({ summary }) => summary.text)).toEqual(['یک', 'دو', 'سه'])
  // A slow device tells late that it has read the first one: the last is still news.
  const dates = host.show.mock.calls[0]![0][0]!.messages.map(({ date }) => date)
  host.hide.mockClear()
  sara.modules.messages.markAsRead(toDaniel, dates[0]!, 2)
  await pass()
  // Two messages are still unread, so the notification stays. It goes with the last of them,
  // below.
  expect(host.hide).not.toHaveBeenCalled()
  sara.modules.messages.markAsRead(toDaniel, 0, 0)
  await pass()
  expect(host.hide).toHaveBeenCalled()

  // What was taken back can no longer be read there, though others have written since.
  daniel.modules.messages.sendMessage(toSara, 'رمز', null)
  const maryam = await here.join('09123333333')
  maryam.modules.messages.sendMessage(userPeer(sara.uid), 'سلام', null)
  await pass()
  host.hide.mockClear()
  daniel.modules.messages.deleteMessage(toSara, [lastRid(daniel, toSara)], true)
  await pass()
  // Exactly one call, for this conversation. The third person's message is newer and still unread,
  // so its notification must stay.
  expect(host.hide.mock.calls).toEqual([[toDaniel]])
  // What is left there is no news.
  for (const text of ['چهار', 'پنج']) daniel.modules.messages.sendMessage(toSara, text, null)
  await pass()
  daniel.modules.messages.deleteMessage(toSara, [lastRid(daniel, toSara)], true)
  await pass()
  // The one that is left is shown again without the deleted one. The second argument is true here,
  // where it was false for a message that had just come.
  expect(host.show.mock.lastCall).toMatchObject([[{ messages: [{ summary: { text: 'چهار' } }] }], true])
  for (const peer of [userPeer(maryam.uid), toDaniel]) sara.modules.messages.markAsRead(peer, 0, 0)
  await pass()
  host.show.mockClear()
  sara.modules.settings.changeBool(`category.generic.notification.chat.PRIVATE_${daniel.uid}.enabled`, false)
  daniel.modules.messages.sendMessage(toSara, 'بی‌صدا', null)
  // Covers the second that the module waits after a changed setting before it counts again.
  await pass(2000)
  expect(host.show).not.toHaveBeenCalled()
  expect(sara.modules.globalState.globalCounter.get()).toBe(0)
  // A muted conversation still counts for itself. It is left out of the total and shows no
  // notification.
  expect(topOf(sara, userPeer(daniel.uid)).unreadCount).toBe(1)
})
