import { createContext, useContext, useEffect, useState } from 'react'
import { Api } from '../../../api'
import { whenSent } from '../../../app/bridge/outcomes'
import { sendFile } from '../../../app/chat/send'
import { FileTooLarge } from '../../../app/chat/upload'
import { MessagesDB } from '../../../app/messages/database'
import { followMessages } from '../../../app/messages/follow'
import { lookup } from '../../../app/messages/lookup'
import { type MessageRow, toUiMessage, type UiMessage } from '../../../app/messages/message'
import { answerReceiver } from '../../../app/peers/group'
import type { UiPeer } from '../../../app/peers/peer'

/** The group that a form belongs to, and the item that its answers make up. Files are sent there, as answers to that item. */
export interface FormPlace {
  peer: UiPeer | null
  submissionId?: string | null
  /** Who gives the answers, where they are for that person and the administrators alone. */
  senderId?: number | null
}

export const FormPlaceContext = createContext<FormPlace>({ peer: null })
export const useFormPlace = (): FormPlace => useContext(FormPlaceContext)

const sending = new WeakMap<File, Promise<string>>()

/**
 * Sends a file that an answer will name. Resolves with the id of its message once the service has it. One that is on its way, or has
 * arrived, isn't sent again.
 */
export function sendAnswerFile(place: FormPlace, file: File): Promise<string> {
  let sent = sending.get(file)
  if (!sent) {
    sent = sendNow(place, file)
    sending.set(file, sent)
    sent.catch(() => sending.delete(file))
  }
  return sent
}

async function sendNow({ peer, submissionId, senderId }: FormPlace, file: File): Promise<string> {
  if (!peer) throw new Error('A file needs a group to be sent to')
  const rid = Api.createRandomId()
  const sent = whenSent(rid)
  sent.catch(() => {})
  const ext = submissionId ? [Api.createExtString('attachment', 'file')] : []
  const receiver = senderId === Api.getUid() ? answerReceiver(peer.id) : senderId
  if (!sendFile({ peer, parentId: submissionId, ext, receiver: receiver ? String(receiver) : null }, { kind: 'document', file }, { rid }))
    throw new FileTooLarge()
  await sent
  // One that was deleted on its way has an end too, but nobody else gets it.
  const [stored] = await MessagesDB(peer.key).getMessages([rid])
  if (!stored) throw new Error('The file was deleted while it was sent')
  return rid
}

/** The messages that carry the files of an answer; null in place of one that isn't there. Null while they are looked up. */
export function useMessagesByRids(rids: readonly string[]): readonly (UiMessage | null)[] | null {
  const { peer } = useFormPlace()
  const peerKey = peer?.key
  const wanted = rids.join()
  const [messages, setMessages] = useState<readonly (UiMessage | null)[] | null>(null)
  useEffect(() => {
    if (!peerKey || !wanted) return setMessages([])
    let isOpen = true
    const draw = (rows: ReadonlyMap<string, MessageRow>, hasChanged: boolean) => {
      if (!isOpen) return
      // What is asked for here and doesn't come is not asked for again until something changes.
      const look = lookup((answer) => void (hasChanged && answer.then(() => draw(rows, false))))
      setMessages(
        wanted.split(',').map((rid) => {
          const row = rows.get(rid)
          return row ? toUiMessage(row, look) : null
        }),
      )
    }
    const end = followMessages(
      peerKey,
      wanted.split(','),
      (row) => row,
      (rows) => draw(rows, true),
    )
    return () => {
      isOpen = false
      end()
    }
  }, [peerKey, wanted])
  return messages
}
