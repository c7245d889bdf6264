import { useCallback } from 'react'
import { Api } from '../../../api'
import { openModal } from '../../../app/modals'

/**
 * Sends what a "send:" link says, in the reader's name. That is how bots offer answers. A link of anybody else can hide any sentence
 * behind any words, so the reader sees the whole of it before.
 */
export const useCommand = (senderId: number, send: (text: string) => void): ((text: string) => void) =>
  useCallback(
    (text) => {
      if (Api.getUser(senderId)?.isBot) send(text)
      else
        openModal('confirm', {
          textID: { id: 'modals.confirm.sendCommand', values: { text } },
          answerId: 'button.send',
          onConfirm: () => send(text),
        })
    },
    [senderId, send],
  )
