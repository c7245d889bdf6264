import { useCallback } from 'react'
import { Api } from '../../../api'
import { ask } from '../../../app/modals'

/**
 * Sends what a "send:" link says, in the reader's name. That is how bots offer answers. A link of anybody else can hide any sentence
 * behind any words, so the reader sees the whole of it before.
 */
export const useCommand = (senderId: number, send: (text: string) => void): ((text: string) => void) =>
  useCallback(
    async (text) => {
      const question = { id: 'modals.confirm.sendCommand', values: { text } }
      if (Api.getUser(senderId)?.isBot || (await ask(question, { answerId: 'button.send' }))) send(text)
    },
    [senderId, send],
  )
