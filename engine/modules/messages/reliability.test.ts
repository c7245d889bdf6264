import { expect, test } from 'vitest'
import { LoadHistory, SendMessage } from '../../schema'
import { chat, DANIEL, SARA, screenOf } from './test-chat'

// RELIABILITY=20000 runs the long form.
const MESSAGES = Number(process.env.RELIABILITY ?? 1000)
const SEED = Number(process.env.RELIABILITY_SEED ?? 7)
const NAMES = ['sara', 'daniel']
const isOurs = (text: string) => NAMES.includes(text.split(' ')[0]!)

const here = chat()

/** All that was written in the test, as the service has it. */
function onService(): string[] {
  const [sara, daniel] = [here.gateway.account(SARA), here.gateway.account(DANIEL)]
  const texts: string[] = []
  for (let date = -(2n ** 63n), more = true; more; ) {
    const page = sara.call(LoadHistory({ peer: daniel.peer, date, loadMode: 'FORWARD', limit: 200 }))
    const messages = page.history.toSorted((a, b) => a.date - b.date)
    texts.push(...messages.map(({ message }) => ('text' in message ? message.text : '')).filter(isOurs))
    date = BigInt(messages.at(-1)!.date)
    more = page.hasMore ?? false
  }
  return texts
}

function dice(seed: number): (below: number) => number {
  let state = seed
  return (below) => {
    state = (Math.imul(state, 1103515245) + 12345) & 0x7fffffff
    return (state >>> 8) % below
  }
}

test(`${MESSAGES} messages survive cut connections, lost answers and restarts: each once, in order, the same on both sides`, async () => {
  const { sara, daniel, toDaniel, toSara } = await here.pair()
  const sides = [
    { person: sara, peer: toDaniel },
    { person: daniel, peer: toSara },
  ] as const
  const roll = dice(SEED)
  const written: { text: string; rid: bigint }[][] = [[], []]
  const deleted = new Set<string>()

  for (let sent = 0; sent < MESSAGES; ) {
    const who = roll(2)
    const { person, peer } = sides[who]!
    for (let more = 1 + roll(8); more > 0 && sent < MESSAGES; more--, sent++) {
      const text = `${NAMES[who]} ${written[who]!.length}`
      written[who]!.push({ text, rid: person.modules.messages.sendMessage(peer, text, null) })
    }
    // Taken back, whether it has left or not.
    if (roll(8) === 0) {
      const mine = written[who]!
      const { text, rid } = mine[mine.length - 1 - roll(Math.min(mine.length, 5))]!
      deleted.add(text)
      person.modules.messages.deleteMessage(peer, [rid], true)
    }
    const trouble = roll(20)
    if (trouble < 3) here.gateway.cut()
    else if (trouble < 6) here.gateway.loseAnswer()
    else if (trouble < 8) here.gateway.delay = roll(3) * 700
    // Not both at once: what was refused just before a restart is sent again, and then stands behind what followed it.
    else if (trouble < 10 && sent > MESSAGES * 0.8) here.gateway.failNext('NO_PERMISSION', SendMessage.header)
    else if (trouble < 10) {
      // The engine ends in the middle of everything, right after it has taken the last message over.
      await new Promise<void>((taken) => person.modules.messages.sender.run(taken))
      person.restart()
    }
    if (roll(3) === 0) await here.clock.pass(roll(2500))
  }
  here.gateway.delay = 0
  const screens = () => sides.map(({ person, peer }) => screenOf(person, peer))
  const isWaiting = () => screens().some((screen) => screen.some(({ state }) => state === 'PENDING'))
  await here.clock.until(() => !isWaiting(), 600_000)
  await here.clock.pass(60_000)

  const truth = onService()
  for (const [who, screen] of screens().entries()) {
    // What the service refused says so on its writer's screen, and is nowhere else.
    const [refused, said] = [true, false].map((isRefused) =>
      screen.filter(({ state }) => (state === 'ERROR') === isRefused).map(({ text }) => text),
    )
    expect(said).toEqual(truth)
    const kept = written[who]!.map(({ text }) => text).filter((text) => !refused!.includes(text) && !deleted.has(text))
    expect(truth.filter((text) => text.startsWith(NAMES[who]!))).toEqual(kept)
    expect(refused!.length).toBeLessThan(MESSAGES / 20)
    expect(sides[who]!.person.modules.preferences.getBytes('sender_pending')).toHaveLength(0)
  }
})
