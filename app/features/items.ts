import { Api, type JsError } from '../../api'
import { type Json, parseJson, writeJson } from '../../api/exact-json'
import { lasting } from '../../api/lasting'
import { isOnline, whenOnline } from '../account/online'
import { serviceNow } from '../account/service-time'
import { whenSent } from '../bridge/outcomes'
import { markPending, unmarkPending } from '../bridge/pending'
import { loadAll, loadOne } from '../history/load-status'
import type { EngineContent } from '../messages/content'
import { MessagesDB } from '../messages/database'
import { itemOf } from '../messages/item'
import { buildJsonMessage, type JsonEnvelope, readJsonMessage } from '../messages/json'
import type { MessageRow } from '../messages/message'
import { removableUnder } from '../messages/threads'
import { tell } from '../notices'
import type { UiPeer } from '../peers/peer'
import { DELETED, isOutOf, NOT_MEMBER, tellRefusal } from '../refusals'
import { openDatabase } from '../storage/database'
import { type ItemEvent, rulesIn } from './feature'
import type { Data } from './fields'
import { Refusal, type Rules, writtenWords } from './judge'
import type { Version } from './log'
import { Outbox, type Queue } from './outbox'
import { featureOf } from './registry'
import type { KeptVersions } from './versions'

export interface ItemPlace {
  /** The item under which this one stands. */
  parent?: string | null
  isPublic?: boolean | null
  /** The only other person who sees the item. */
  receiver?: number | null
  /** Its id, where it was named before. */
  rid?: string
}

/** New items on their way, by their ids. The page may have much else to work through before it hears of them. */
const sending = new Map<string, Promise<void>>()

/** Sends a new item. It shows at once as one on its way; the promise tells what became of it. */
export function addItem(
  peer: UiPeer,
  kind: string,
  fields: object,
  { parent, isPublic, receiver, rid = Api.createRandomId() }: ItemPlace = {},
): { rid: string; sent: Promise<void> } {
  const sent = whenSent(rid)
  const json = buildJsonMessage(kind, fields)
  Api.sendJsonMessage(peer, json, parent, rid, null, isPublic, receiver == null ? null : String(receiver))
  // Whoever doesn't wait must not bring an error into the console.
  const end = () => void sending.delete(rid)
  sending.set(rid, sent.then(end, end))
  const about = { rid, date: serviceNow(), senderId: Api.getUid(), isArchived: false, parentId: parent ?? null }
  void show(peer, { kind: 'messagesend', peer, ...about, item: readJsonMessage(json) })
  return { rid, sent }
}

/** Changes that the service hasn't taken yet, item by item. They outlive the program, and a reset of its storage. */
const STORED = lasting('unsent', 'item-changes')
const CHANGE = lasting('unsent', 'item-change ')
const storedAs = (key: string): string => CHANGE + key

function readStored<Value>(name: string, fallback: Value): Value {
  const stored = Api.preferencesGetString(name)
  try {
    // Only this file writes it, so it has this form.
    return stored ? (parseJson(stored) as Value) : fallback
  } catch (error) {
    console.warn("Changes that weren't handed over can't be read", error)
    return fallback
  }
}

const storedQueues = (): Queue[] => readStored<string[]>(STORED, []).flatMap((key) => readStored<Queue | null>(storedAs(key), null) ?? [])

function storeQueue(key: string, queue: Queue): void {
  const isEmpty = queue.changes.length === 0
  const keys = readStored<string[]>(STORED, [])
  // The list of keys names all stored queues. A crash between the steps may leave a key too many, but never a queue without one.
  if (!isEmpty && !keys.includes(key)) Api.preferencesPutString(STORED, writeJson([...keys, key]))
  Api.preferencesPutString(storedAs(key), isEmpty ? null : writeJson(queue))
  const left = keys.filter((one) => one !== key)
  if (isEmpty && left.length < keys.length) Api.preferencesPutString(STORED, left.length > 0 ? writeJson(left) : null)
}

interface Stored {
  versions: KeptVersions & { savedAt: number }
}

const versionsTable = () => openDatabase<Stored>({ versions: '&key, savedAt' }, 'item-versions').versions

/** Without them only a change that others make in the same moment could be misread, so a failing device stops nobody. */
async function loadVersions(): Promise<readonly KeptVersions[]> {
  try {
    return await versionsTable().orderBy('savedAt').toArray()
  } catch (error) {
    console.warn("The versions of items can't be read", error)
    return []
  }
}

async function saveVersions(items: readonly KeptVersions[]): Promise<void> {
  const [kept, gone] = [items.filter(({ versions }) => versions.length > 0), items.filter(({ versions }) => versions.length === 0)]
  try {
    await versionsTable().bulkPut(kept.map((one) => ({ ...one, savedAt: serviceNow() })))
    if (gone.length > 0) await versionsTable().bulkDelete(gone.map(({ key }) => key))
  } catch (error) {
    console.warn("The versions of items can't be stored", error)
  }
}

async function rulesOf(peer: UiPeer): Promise<Rules> {
  // After a reset of the storage groups are loaded anew.
  const group = Api.getGroup(peer.id) ?? (await Api.loadAndGetGroup(peer.id))
  return rulesIn(await featureOf(group.type)?.code?.(), group)
}

const whyRefused = (rules: Rules, { dataType }: JsonEnvelope): string => rules[dataType]?.whyRefused ?? 'message.notSent'

async function storedItem(peer: UiPeer, rid: string): Promise<JsonEnvelope> {
  const stored = async () => (await MessagesDB(peer.key).getMessages([rid]))[0]
  let row = await stored()
  if (!row) {
    // After a reset of the storage, or where the device can't read it.
    const failure: unknown = await loadOne(peer, rid).catch((error) => error)
    row = await stored()
    if (!row && failure) throw failure
  }
  const item = row && itemOf(row.message)
  if (!item) throw new Refusal(DELETED)
  // What was changed in a new item goes where that went.
  if (row!.state === 'error') throw new Refusal(whyRefused(await rulesOf(peer), item))
  return item
}

async function whenReady(peer: UiPeer, rid: string): Promise<void> {
  await whenOnline()
  await sending.get(rid)
  const messages = MessagesDB(peer.key)
  await new Promise<void>((resolve) => {
    const check = async () => {
      const [row] = await messages.getMessages([rid])
      if (row?.state === 'pending') return
      end()
      resolve()
    }
    const end = messages.watch((written) => {
      if (written === 'all' || written.has(rid)) void check()
    })
    void check()
  })
}

let show: (peer: UiPeer, items: readonly string[] | ItemEvent) => Promise<void> = async () => {}

/** Registers what draws a new item, and others again after an own change was made or refused. */
export const showWith = (work: typeof show): void => {
  show = work
}

/** For what no dialog holds any more: whoever wrote it is told that it was refused, and reads it again. */
export function tellUndone(error: unknown, words = '', peer: UiPeer | null = null): void {
  // Its reason was told already, with what was written.
  if (error instanceof Refusal) return
  console.error('A change was refused', error)
  tellRefusal({ textId: isOutOf(peer) ? NOT_MEMBER : words ? 'message.notSent' : 'common.simpleError', words })
}

/** A change that nobody waits for. */
export const attempt = (work: Promise<unknown>, words?: string): void => void work.catch((error) => tellUndone(error, words))

/** The service has refused a new item, and nobody waits for it any more: without this it would vanish with all that was written. */
export async function tellUnsent(peer: UiPeer, item: JsonEnvelope): Promise<void> {
  // Whoever was taken out of the group can't learn its rules any more.
  const rules = await rulesOf(peer).catch((): Rules => ({}))
  const { words = writtenWords } = rules[item.dataType] ?? {}
  tellRefusal({ textId: whyRefused(rules, item), words: words(item.data, {}) })
}

let made: Outbox | undefined
const outbox = (): Outbox => {
  made ??= new Outbox({
    load: storedQueues,
    save: storeQueue,
    loadVersions,
    saveVersions,
    rulesOf,
    whenReady,
    stored: storedItem,
    async write(peer, rid, { dataType, data }, isQuiet) {
      try {
        return await Api.writeItem(peer, rid, buildJsonMessage(dataType, data), isQuiet)
      } catch (error) {
        throw (error as Partial<JsError> | null)?.tag === 'MESSAGE_NOT_FOUND' ? new Refusal(DELETED) : error
      }
    },
    ownId: () => Api.getUid(),
    // Short, since each version of an item bears some.
    createId: () => Math.random().toString(36).slice(2, 10),
    waits: (rid, isWaiting) => (isWaiting ? markPending : unmarkPending)([rid]),
    refused: tellRefusal,
    show: (peer, rid) => show(peer, [rid]),
  })
  return made
}

/** Over a slow line the changes that one person makes on two devices cross: for so long the last to arrive counts. */
const CROSSING = 60_000

const wire = (fields: object): Data => Object.fromEntries(Object.entries(fields).map(([name, value]) => [name, (value ?? null) as Json]))

export interface HowToChange {
  /** The same fields as the person saw them. What others have done to them since then stays, where the kind of the item describes them. */
  seen?: object
  /** Nobody is notified of it, as of another order of cards. */
  isQuiet?: boolean
  /** What the person knew of the item, for its kind to judge by. */
  knew?: Json
}

/** As `changeItem`, for whoever says that it was saved: gives false where something stays as others have decided meanwhile. */
export const changeItemFully = (peer: UiPeer, rid: string, fields: object, { seen, isQuiet, knew }: HowToChange = {}): Promise<boolean> =>
  outbox().change(peer, rid, {
    to: wire(fields),
    from: seen ? wire(seen) : null,
    // Without a connection he may have decided anew elsewhere.
    newerThan: serviceNow() + (isOnline() ? CROSSING : 0),
    ...(isQuiet && { isQuiet }),
    ...(knew !== undefined && { knew }),
  })

/**
 * Changes some fields of an item; `null` takes one away. It shows at once, outlives the program, and goes out when it can. Resolves once
 * the service has it.
 */
export const changeItem = async (...change: Parameters<typeof changeItemFully>): Promise<void> => void (await changeItemFully(...change))

/** What the program could not hand over before it ended. */
export const resumeChanges = (): void => outbox().resume(tellUndone)

/** The item with the own changes that are still on their way. */
export const withOwnChanges = (rules: Rules, peer: UiPeer, rid: string, item: JsonEnvelope): JsonEnvelope =>
  outbox().shown(rules, peer, rid, item)

/** Takes an edit as the service tells of it, in its order. */
export function hearEdit(peer: UiPeer, rid: string, content: EngineContent, about: Omit<Version, 'data'>): void {
  const item = featureOf(Api.getGroup(peer.id)?.type)?.code && itemOf(content)
  if (item) outbox().hear(peer, rid, { data: item.data, ...about })
}

/** Some items were deleted, or the whole conversation. */
export const forgetItems = async (peer: UiPeer, rids?: readonly string[]): Promise<void> => made?.forgetVersions(peer, rids)

/** All items of a conversation are loaded anew. */
export const outdateItems = (peer: UiPeer): void => made?.outdate(peer)

/** Takes items that were loaded anew: this person may read others now than when he heard of them. */
export async function reloadItems(peer: UiPeer, rows: readonly MessageRow[]): Promise<void> {
  for (const { rid, date, message } of rows) await outbox().reload(peer, rid, () => ({ data: itemOf(message)?.data ?? {}, by: null, date }))
}

/** Resolves once the versions of items that were heard are stored. */
export const whenVersionsSaved = async (): Promise<void> => made?.whenSaved()

/** The version before the first edit that was heard. */
export const recallVersion = (peer: UiPeer, rid: string, content: EngineContent): void =>
  outbox().recall(peer, rid, () => itemOf(content)?.data ?? {})

/** Whether items are on their way into the archive, or out of it. */
const archiving = new Map<string, boolean>()

/** Takes items into the archive, or out of it. It shows at once; they are marked until the service agrees. */
export function archiveItems(peer: UiPeer, rids: readonly string[], isArchived: boolean): void {
  for (const rid of rids) archiving.set(rid, isArchived)
  markPending(rids)
  void show(peer, rids)
  if (isArchived) Api.archiveMessages(peer, rids)
  else Api.unarchiveMessages(peer, rids)
}

export const isOwnArchived = (rid: string): boolean | undefined => archiving.get(rid)

/** The service has taken items into the archive, or out of it. An older word than the own last one doesn't count. */
export function archivingDone(rids: readonly string[], isArchived: boolean): void {
  const done = rids.filter((rid) => archiving.get(rid) === isArchived)
  for (const rid of done) archiving.delete(rid)
  unmarkPending(done.filter((rid) => !made?.isWaiting(rid)))
}

/** The service refused to delete or archive these: their marks go. */
export function refused(peer: UiPeer, rids: readonly string[]): void {
  for (const rid of rids) archiving.delete(rid)
  unmarkPending(rids.filter((rid) => !made?.isWaiting(rid)))
  void show(peer, rids)
}

/** The start and a short break of the line pass by themselves. */
const PATIENCE = 3000

/** By the time there is a connection again, others may have written in these. Nobody else has what waits to be sent, or the own notes. */
async function mayBeShared(peer: UiPeer, rids: readonly string[]): Promise<boolean> {
  if (Number(Api.getGroup(peer.id)?.membersCount) === 1) return false
  return (await MessagesDB(peer.key).getMessages(rids)).some((row) => row?.state !== 'pending')
}

/**
 * Deletes items for everybody with the comments on them, and takes back what still waits to be changed in them. They stay, marked, until the
 * service agrees. Without a connection nothing goes that others may have changed before it comes back. Says whether they go.
 */
export async function removeItems(peer: UiPeer, rids: readonly string[]): Promise<boolean> {
  if (!isOnline() && (await mayBeShared(peer, rids))) {
    const isBack = await Promise.race([whenOnline().then(() => true), new Promise<false>((done) => setTimeout(done, PATIENCE, false))])
    if (!isBack) {
      tell('common.offline')
      return false
    }
  }
  for (const rid of rids) outbox().forget(peer, rid)
  markPending(rids, 'delete')
  attempt(removeWithComments(peer, rids))
  return true
}

async function removeWithComments(peer: UiPeer, rids: readonly string[]): Promise<void> {
  const commentsOn = async (items: readonly string[]) => (await Promise.all(items.map((rid) => removableUnder(peer, rid)))).flat()
  // A page that goes has no time to look for comments.
  const leave = () => Api.deleteMessage(peer, rids, true)
  globalThis.addEventListener?.('pagehide', leave)
  const comments = await commentsOn(rids).finally(() => globalThis.removeEventListener?.('pagehide', leave))
  // Together: the service takes all or nothing.
  Api.deleteMessage(peer, [...rids, ...comments], true)
  // On a new device some may come later than that, and would be left alone in the group's chat.
  await loadAll(peer).catch((error) => console.warn('Comments on what was deleted may be missing here', error))
  const items = await MessagesDB(peer.key).getMessages(rids)
  const late = await commentsOn(rids.filter((_, index) => !items[index]))
  if (late.length > 0) Api.deleteMessage(peer, late, true)
}
