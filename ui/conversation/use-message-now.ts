import { useEffect, useState } from 'react'
import { followMessages } from '../../app/messages/follow'
import { toUiMessage, type UiMessage } from '../../app/messages/message'
import type { UiPeer } from '../../app/peers/peer'

/** A message that was opened, as it is by now; null once it is deleted. */
export function useMessageNow({ key }: UiPeer, opened: UiMessage): UiMessage | null {
  const { rid } = opened
  const [message, setMessage] = useState<UiMessage | null>(opened)
  useEffect(() => {
    // One that was found by a search needn't lie on the device.
    let wasHere = false
    const { end } = followMessages(
      key,
      [rid],
      (row) => row,
      (rows) => {
        const row = rows.get(rid)
        if (row || wasHere) setMessage(row ? toUiMessage(row) : null)
        wasHere ||= row !== undefined
      },
    )
    return end
  }, [key, rid])
  return message
}
