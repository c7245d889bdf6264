import { Api } from '../../api'
import { ContentHeader } from '../../api/headers'
import { lasting } from '../../api/lasting'
import { readFile, type StoredFile, storeFile } from '../../api/stored-file'
import { serviceNow } from '../account/service-time'
import { FileTooLarge } from '../chat/upload'
import { tellFailure } from '../failures'
import { BrandConfigsStore } from '../frame/brand-configs'
import { MessagesDB } from '../messages/database'
import type { MessageRow } from '../messages/message'
import { showOwnFile } from '../messages/own-files'
import { stringToPeer, toEnginePeer, type UiPeer } from '../peers/peer'
import { openDatabase } from '../storage/database'
import { readStoredJson, removeStored, writeStored } from '../storage/local'
import { type FormPlace, sendFileAs, whenFileArrived } from './answer-files'

// A row of a table names its files before anybody has saved the answers. Until then these stay here, also over a restart, under the ids that
// their messages will have.

type Held = StoredFile & { rid: string; heldAt: number }
const HELD = lasting('account', 'held-files')
/** Nobody saves an answer after so long. */
const MOST_HELD = 90 * 86_400_000

const heldTable = () => openDatabase<{ files: Held }>({ files: '&rid, heldAt' }, HELD).files

let held: Promise<Map<string, File>> | undefined
/** A device that can't store them holds them for as long as the page is open. */
const heldFiles = (): Promise<Map<string, File>> =>
  (held ??= (async () => {
    try {
      await heldTable()
        .where('heldAt')
        .below(serviceNow() - MOST_HELD)
        .delete()
      return new Map((await heldTable().toArray()).map((one) => [one.rid, readFile(one)]))
    } catch (error) {
      console.warn('Files of unsaved answers can not be read', error)
      return new Map()
    }
  })())

/** Names of files that aren't on the disk, by their ids. What an earlier page has left here is lost. */
const COPYING = lasting('account', 'files-being-held')
const MOST_COPYING = 100
const copying = (): [rid: string, name: string][] => readStoredJson(COPYING, [])
const keepCopying = (files: readonly (readonly [string, string])[]): void =>
  void (files.length > 0 ? writeStored(COPYING, JSON.stringify(files.slice(-MOST_COPYING))) : removeStored(COPYING))

let copied: Promise<unknown> = Promise.resolve()
/** Resolves once all that was picked is on the disk, or can't be. */
export const whenFilesHeld = (): Promise<unknown> => copied

/** The names of files that went with an earlier page, by their ids. */
export async function lostFiles(): Promise<ReadonlyMap<string, string>> {
  const files = await heldFiles()
  return new Map(copying().filter(([rid]) => !files.has(rid)))
}

/** Keeps a file for an answer that isn't saved yet. The id by which that names it is there at once. */
export function holdFile(file: File): { rid: string; kept: Promise<void> } {
  if (file.size > (Number(BrandConfigsStore.getState()?.max_file_size) || Number.POSITIVE_INFINITY)) throw new FileTooLarge()
  const rid = Api.createRandomId()
  const keep = async () => {
    // Whoever asks for it from now on finds it.
    const files = await heldFiles()
    files.set(rid, file)
    try {
      await storeFile(file, (stored) => heldTable().put({ rid, heldAt: serviceNow(), ...stored }))
      keepCopying(copying().filter(([one]) => one !== rid))
    } catch (error) {
      console.warn('A file of an unsaved answer is not stored', error)
    }
  }
  keepCopying([...copying(), [rid, file.name]])
  const kept = keep()
  copied = Promise.all([copied, kept])
  return { rid, kept }
}

/** The files among these that are still held, as their messages will be. */
export async function heldMessages(peerKey: string, rids: readonly string[]): Promise<ReadonlyMap<string, MessageRow>> {
  const files = await heldFiles()
  const rows = rids.flatMap((rid): [string, MessageRow][] => {
    const file = files.get(rid)
    if (!file) return []
    showOwnFile(file, file.name)
    const message = { header: ContentHeader.DOCUMENT, name: file.name, fileSize: file.size, isUploading: true }
    const state = { isSeen: false, isSeenByMe: true, reactions: [], state: 'pending', isArchived: false, views: 0 } as const
    return [[rid, { rid, peer: toEnginePeer(stringToPeer(peerKey)), senderUid: Api.getUid(), date: 0, message, ...state }]]
  })
  return new Map(rows)
}

/** Answers whose files haven't all arrived yet. The next start goes on with them: the answers themselves may have left long before. */
const SAVED = lasting('unsent', 'answers-with-held-files')
interface Saved {
  id: string
  peerKey: string
  submissionId: string | null
  senderId: number | null
  answer: string
}
const savedAnswers = (): readonly Saved[] => readStoredJson(SAVED, [])
const keepSaved = (answers: readonly Saved[]): void =>
  void (answers.length > 0 ? writeStored(SAVED, JSON.stringify(answers)) : removeStored(SAVED))

async function sendFilesOf({ id, peerKey, answer, ...item }: Saved): Promise<void> {
  const place = { peer: stringToPeer(peerKey), ...item }
  try {
    const files = await heldFiles()
    const named = [...files].filter(([rid]) => answer.includes(rid))
    await Promise.all(
      named.map(async ([rid, file]) => {
        const [row] = await MessagesDB(peerKey).getMessages([rid])
        // After a restart it may be on its way already, or fail there: the page can go before the sender has its own copy.
        const hasArrived =
          row &&
          row.state !== 'error' &&
          (await whenFileArrived(place.peer, rid).then(
            () => true,
            () => false,
          ))
        if (!hasArrived) {
          // Its message would say after a restart that it wasn't sent, though it is sent again from here.
          await Api.prepareFile(file, false)
          await sendFileAs(rid, place, file)
        }
        files.delete(rid)
        await heldTable().delete(rid)
      }),
    )
  } finally {
    keepSaved(savedAnswers().filter((one) => one.id !== id))
  }
}

/** Sends the held files that an answer names. Resolves once the service has them. */
export function sendHeldFiles({ peer, submissionId = null, senderId = null }: FormPlace & { peer: UiPeer }, answer: string): Promise<void> {
  const saved = { id: Api.createRandomId(), peerKey: peer.key, submissionId, senderId, answer }
  // In the same moment as the item: the page may be gone in the next.
  keepSaved([...savedAnswers(), saved])
  return sendFilesOf(saved)
}

/** The end of files that nobody waits for. A failure is told, unless the item itself was refused: that has its own notice. */
const follow = (peerKey: string, submissionId: string | null | undefined, sent: Promise<void>): void =>
  void sent.catch(async (error) => {
    const [item] = submissionId ? await MessagesDB(peerKey).getMessages([submissionId]) : []
    if (!submissionId || (item && item.state !== 'error')) tellFailure(error, 'message.notSent')
  })

/** The same for an item that doesn't wait for its files. */
export const sendHeldFilesLater = (place: FormPlace & { peer: UiPeer }, answer: string): void =>
  follow(place.peer.key, place.submissionId, sendHeldFiles(place, answer))

/** Goes on with the files of what was saved before the program was closed. */
export function resumeHeldFiles(): void {
  for (const saved of savedAnswers()) follow(saved.peerKey, saved.submissionId, sendFilesOf(saved))
}
