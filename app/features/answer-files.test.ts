// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { applyOperations, type Operations } from '../../api'
import { settle } from '../bridge/outcomes'
import { MessagesDB } from '../messages/database'
import type { MessageRow } from '../messages/message'
import { groupPeer } from '../peers/peer'
import { sendAnswerFile } from './answer-files'

test.each([{ isDeleted: false }, { isDeleted: true }])(
  'the file of an answer has arrived unless it was deleted on its way: $isDeleted',
  async ({ isDeleted }) => {
    const peer = groupPeer(3)
    const messages = MessagesDB(peer.key)
    // The stubbed id is what startAnswerFile takes for the message, so the row added below and the
    // outcome settled for '7' belong to this file.
    applyOperations({ getUid: () => 1, createRandomId: () => '7', sendFileMessage: () => 0 } as unknown as Partial<Operations>)
    const sent = sendAnswerFile({ peer }, new File(['plan'], 'plan.txt'))
    await messages.addMessages(
      [{ rid: '7', senderUid: 1, date: 1000, message: { header: 1, text: '' }, state: 'pending' } as unknown as MessageRow],
      true,
    )
    // sendFileAs looks for the row only once the outcome is in. The deletion therefore has to come
    // before settle: the missing row is what turns a successful outcome into a rejection.
    if (isDeleted) await messages.deleteMessages(['7'])
    settle('7', true)
    if (isDeleted) await expect(sent).rejects.toThrow('deleted')
    else expect(await sent).toBe('7')
  },
)
