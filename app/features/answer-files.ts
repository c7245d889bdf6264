import { Api } from '../../api'
import { answerNow, mustBeOnline } from '../account/online'
import { whenSent } from '../bridge/outcomes'
import { sendFile } from '../chat/send'
import { tellChanged } from '../chat/unkept-uploads'
import { FileTooLarge } from '../chat/upload'
import { MessagesDB } from '../messages/database'
import { answerReceiver } from '../peers/group'
import type { UiPeer } from '../peers/peer'

/** The group that a form belongs to, and the item that its answers make up. Files are sent there, as answers to that item. */
export interface FormPlace {
  peer: UiPeer | null
  submissionId?: string | null
  /** Who gives the answers, where they are for that person and the administrators alone. */
  senderId?: number | null
  /** Whether somebody else has given them, and they are only changed here. */
  isForeign?: boolean
}

interface Sending {
  rid: string
  /** Resolves once the service has the file. */
  sent: Promise<void>
}

const sending = new WeakMap<File, Sending>()

/**
 * Begins to send a file. The id of its message is there at once: it goes on its way also when the page is closed. One that is on its way,
 * or has arrived, isn't sent again.
 */
function startAnswerFile(place: FormPlace, file: File): Sending {
  const known = sending.get(file)
  if (known) return known
  const rid = Api.createRandomId()
  const sent = sendFileAs(rid, place, file)
  sending.set(file, { rid, sent })
  sent.catch(() => sending.delete(file))
  return { rid, sent }
}

/** Sends a file while somebody waits for it. Gives the id of its message once the service has it, and rejects without a connection. */
export async function sendAnswerFile(place: FormPlace, file: File): Promise<string> {
  mustBeOnline()
  const { rid, sent } = startAnswerFile(place, file)
  await answerNow(sent)
  return rid
}

/** Sends a file under an id that its answer may hold already. Resolves once the service has it. */
export async function sendFileAs(rid: string, { peer, submissionId, senderId }: FormPlace, file: File): Promise<void> {
  if (!peer) throw new Error('A file needs a group to be sent to')
  const sent = whenSent(rid)
  sent.catch(() => tellChanged(file))
  const ext = submissionId ? [Api.createExtString('attachment', 'file')] : []
  const receiver = senderId === Api.getUid() ? answerReceiver(peer.id) : senderId
  if (!sendFile({ peer, parentId: submissionId, ext, receiver: receiver ? String(receiver) : null }, { kind: 'document', file }, { rid }))
    throw new FileTooLarge()
  await sent
  // One that was deleted on its way has an end too, but nobody else gets it.
  const [stored] = await MessagesDB(peer.key).getMessages([rid])
  if (!stored) throw new Error('The file was deleted while it was sent')
}

/** The same for a file that was sent before the program was started; also where nothing is known of it here. */
export const whenFileArrived = (peer: UiPeer, rid: string): Promise<void> =>
  new Promise((resolve, reject) => {
    const messages = MessagesDB(peer.key)
    const look = async () => {
      const [row] = await messages.getMessages([rid])
      if (row?.state === 'pending') return
      end()
      if (row?.state === 'error') reject(new Error('The file was refused'))
      else resolve()
    }
    const end = messages.watch(look)
    look().catch(reject)
  })
