import { expect, test } from 'vitest'
import type { Peer } from '../../model/peer'
import { chat, type Person, SARA } from './test-chat'

const SEED = Number(process.env.RELIABILITY_SEED ?? 3)
const here = chat()

/** What an engine holds of a conversation. */
const held = ({ modules }: Person, peer: Peer) => {
  const messages = modules.messages.list(peer).ordered.filter(({ content }) => content.kind === 'text' && content.text.startsWith('#'))
  return messages.map(({ rid, content, reactions, isEdited, archived, messageState }) => ({
    rid,
    text: content.kind === 'text' && content.text,
    reactions: reactions.map(({ code, users }) => `${code}${users.toSorted()}`).sort(),
    isEdited,
    archived,
    isSent: messageState !== 'PENDING' && messageState !== 'ERROR',
  }))
}
const lineOf = ({ modules }: Person, peer: Peer) => {
  const { text, unreadCount, pending } = modules.messages.dialogs.get(peer)!
  return { text, unreadCount, pending }
}

test('edits, reactions, archiving, deletions and reading in any order, over broken connections, leave what the service has', async () => {
  const { sara, daniel, toDaniel, toSara } = await here.pair()
  const phone = await here.join(SARA)
  const sides = [
    { person: sara, peer: toDaniel },
    { person: phone, peer: toDaniel },
    { person: daniel, peer: toSara },
  ]
  let state = SEED
  const roll = (below: number) => {
    state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff
    return (state >>> 8) % below
  }
  const pick = <T>(some: readonly T[]): T | undefined => some[roll(some.length)]
  const ignore = () => {}

  for (let step = 0; step < 600; step++) {
    const { person, peer } = pick(sides)!
    const { messages } = person.modules
    const mine = messages
      .list(peer)
      .ordered.slice(0, 12)
      .filter(({ senderId }) => senderId === person.uid)
    const any = pick(messages.list(peer).ordered.slice(0, 12))
    const own = pick(mine)
    const action = roll(12)
    if (action < 5 || !any) messages.sendMessage(peer, `#${step}`, null)
    else if (action < 7 && own) messages.editMessage(peer, own.rid, `#${step} edited`).catch(ignore)
    else if (action === 7) messages.addReaction(peer, any.rid, pick(['👍', '❤'])!).catch(ignore)
    else if (action === 8) messages.removeReaction(peer, any.rid, pick(['👍', '❤'])!).catch(ignore)
    else if (action === 9 && own) messages.deleteMessage(peer, [own.rid], true)
    else if (action === 10 && own) messages.archiveMessage(peer, [own.rid])
    else if (action === 11) messages.markAsRead(peer, 0, 0)
    const trouble = roll(25)
    if (trouble === 0) here.gateway.cut()
    if (trouble === 1) here.gateway.loseAnswer()
    if (trouble === 2) here.gateway.delay = roll(3) * 900
    if (roll(4) === 0) await here.clock.pass(roll(1500))
  }
  here.gateway.delay = 0
  await here.clock.pass(120_000)

  const fresh = await here.join(SARA)
  fresh.modules.messages.loadMoreHistory(toDaniel, { mode: 'BACKWARD' }, true, 1n)
  fresh.modules.messages.loadMoreHistory(toDaniel, { mode: 'BACKWARD', justArchive: true }, true, 2n)
  await here.clock.pass(10_000)
  const truth = held(fresh, toDaniel)
  expect(truth.length).toBeGreaterThan(100)
  for (const { person, peer } of sides) expect(held(person, peer)).toEqual(truth)
  for (const person of [sara, phone]) expect(lineOf(person, toDaniel)).toEqual(lineOf(fresh, toDaniel))
})
