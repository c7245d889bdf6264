import { expect, test } from 'vitest'
import { ownMessageState } from '../../model/dialog'
import { groupPeer } from '../../model/peer'
import { chat, type Person, SARA } from './test-chat'

const here = chat()

const listOf = ({ modules }: Person) =>
  modules.messages.dialogs.list.ordered.map((dialog) => {
    const { dialogTitle, text, unreadCount, sortDate } = dialog
    return { dialogTitle, text, unreadCount, sortDate, state: ownMessageState(dialog) }
  })

test('a device that slept shows the list that the others followed', async () => {
  const { sara, daniel, toSara } = await here.pair()
  const phone = await here.join(SARA)
  phone.engine.stop()
  const { groups, messages } = sara.modules
  const make = (title: string) => sara.engine.wait(groups.createGroup(title, [daniel.uid], 'GROUP'))

  // The last that happened is that somebody left.
  const left = await make('left')
  await here.clock.pass(1000)
  await daniel.engine.wait(daniel.modules.groups.leaveAndDeleteGroup(left))
  const emptied = groupPeer(await make('emptied'))
  messages.sendMessage(emptied, 'not for long', null)
  await here.clock.pass(1000)
  await sara.engine.wait(messages.clearChat(emptied))
  // Daniel has it before the phone knows the group.
  const received = groupPeer(await make('received'))
  messages.sendMessage(received, 'has it', null)
  daniel.modules.messages.sendMessage(toSara, 'news', null)
  await here.clock.pass(10_000)

  phone.restart()
  await here.clock.pass(10_000)
  expect(listOf(sara).map(({ dialogTitle }) => dialogTitle)).toEqual(expect.arrayContaining(['left', 'emptied', 'received']))
  expect(listOf(phone)).toEqual(listOf(sara))
})

test('what is written right after a conversation was emptied stays, also when both get through late', async () => {
  const { sara, toDaniel } = await here.pair()
  const phone = await here.join(SARA)
  const { messages } = sara.modules
  messages.sendMessage(toDaniel, 'old', null)
  await here.clock.pass(1000)
  // All of it is answered at once, and the emptying has to wait for its turn.
  here.gateway.delay = 3000
  for (let change = 0; change < 10; change++) void sara.modules.users.editMyAbout(`busy ${change}`)
  void messages.clearChat(toDaniel)
  messages.sendMessage(toDaniel, 'new', null)
  await here.clock.pass(60_000)
  for (const { modules } of [sara, phone]) {
    expect(modules.messages.list(toDaniel).ordered.map(({ content }) => content.kind === 'text' && content.text)).toEqual(['new'])
    expect(modules.messages.dialogs.get(toDaniel)?.text).toBe('new')
  }
})
