import { Api } from '../../../api'
import { lasting } from '../../../api/lasting'
import { LARGEST_KEPT_FILE } from '../../../api/limits'
import { readFile, type StoredFile, storeFile } from '../../../api/stored-file'
import type { ModalKey } from '../../../app/modals'
import { groupPeer, type UiPeer } from '../../../app/peers/peer'
import { peerFromPath } from '../../../app/peers/routes'
import { openTabs, tabId } from '../../../app/start/tabs'
import { openDatabase } from '../../../app/storage/database'
import { readStoredJson, removeStored, writeStored } from '../../../app/storage/local'
import type { Written } from '../../kit/components/fields/draft'
import { holders } from '../../kit/hooks/layers'

// What is written in dialogs outlives the page: a reload, a crash, a phone that throws the page away. The next page opens them again.

const STORED = lasting('account', 'open-dialogs')

/** `undefined` is an answer too, such as a date that was taken away, but JSON has no word for it: the value is then left out. */
type Entries = [name: string, value?: unknown][]

/** A tab, in which the dialog is open, or the place of one that waits. */
type Owner = { tab: string } | { place: string }
const here: Owner = { tab: tabId }

interface KeptDialog {
  /** Only this tab opens it again, or any other once this one is gone. */
  tab?: string | undefined
  /** Names one that waits until somebody goes on with it. Without a tab or a place it is for the next start. */
  place?: string | undefined
  name: ModalKey
  /** The conversation that it belongs to, and the one that it lay over, '' for none. */
  at?: readonly string[] | undefined
  /** What it is opened with. */
  fields: Record<string, unknown>
  written: [part: string, typed: Entries, first: Entries][]
}

const FILES = lasting('account', 'dialog-files')
/** Picked files lie in a database. What is stored holds their names there, under this key. */
const FILE = 'kept-file'
const files = () => openDatabase<{ files: StoredFile & { name: string } }>({ files: '&name' }, FILES).files
/** Those that lie there by now, until no dialog holds them any more. */
const copied = new Map<File, string>()
/** Those that were to be copied. One that there is no room for isn't tried again. */
const asked = new WeakSet<File>()

const namesIn = (value: unknown): string[] => [...JSON.stringify(value).matchAll(/"kept-file":"(.*?)"/g)].map(([, name]) => name!)

const isPlain = (value: unknown, isFine = (file: File) => copied.has(file)): boolean => {
  if (value === null || ['string', 'boolean', 'number', 'undefined'].includes(typeof value)) return true
  if (value instanceof File) return isFine(value)
  if (Array.isArray(value)) return value.every((one) => one !== undefined && isPlain(one, isFine))
  const isObject = typeof value === 'object' && Object.getPrototypeOf(value) === Object.prototype
  return isObject && Object.values(value).every((one) => isPlain(one, isFine))
}

const toEntries = (fields: object): Entries =>
  Object.entries(fields).flatMap(([name, value]): Entries => (isPlain(value) ? [value === undefined ? [name] : [name, value]] : []))
const fromEntries = (entries: Entries) => Object.fromEntries(entries.map(([name, value]) => [name, value]))

const stored = () => readStoredJson<KeptDialog[]>(STORED, [])

function store(dialogs: readonly KeptDialog[]): boolean {
  const text = JSON.stringify(dialogs, (_, value) => (value instanceof File ? { [FILE]: copied.get(value) } : value))
  const isWhole = dialogs.length === 0 || writeStored(STORED, text)
  if (dialogs.length === 0) removeStored(STORED)
  const gone = [...copied].filter(([, name]) => !text.includes(name))
  for (const [file] of gone) asked.delete(file) && copied.delete(file)
  const names = gone.map(([, name]) => name)
  if (names.length > 0) files().bulkDelete(names).catch(console.warn)
  return isWhole
}

let tidied: Promise<unknown> | undefined

/** Copies files that were picked in a dialog. True once there are new ones: the dialog can be kept with them. */
export async function keepFiles(fields: object, written: Written): Promise<boolean> {
  const all: File[] = []
  const note = (file: File) => file.size <= LARGEST_KEPT_FILE && all.push(file) > 0
  if (!isPlain(fields, note)) return false
  for (const { typed } of written.values())
    for (const value of Object.values(typed)) {
      const before = all.length
      // What can't be kept whole isn't kept at all.
      if (!isPlain(value, note)) all.length = before
    }
  const found = [...new Set(all)].filter((file) => !asked.has(file))
  if (found.length === 0) return false
  for (const file of found) asked.add(file)
  try {
    // What a page left that went in the middle.
    await (tidied ??= files().where('name').noneOf(namesIn(stored())).delete())
    const names = found.map(() => Api.createRandomId())
    await Promise.all(found.map((file, at) => storeFile(file, (stored) => files().put({ name: names[at]!, ...stored }))))
    for (const [at, file] of found.entries()) copied.set(file, names[at]!)
    return true
  } catch (error) {
    console.warn('A file that was picked would not outlive the page', error)
    return false
  }
}

/** Puts files in the place of their names. What holds one that is gone is left out. */
async function withFiles(dialogs: readonly KeptDialog[]): Promise<KeptDialog[]> {
  const names = namesIn(dialogs)
  if (names.length === 0) return [...dialogs]
  const found = await files()
    .bulkGet(names)
    .catch(() => [])
  const byName = new Map(found.flatMap((one): [string, File][] => (one ? [[one.name, readFile(one)]] : [])))
  for (const [name, file] of byName) asked.add(file) && copied.set(file, name)
  const isHere = (value: unknown) => namesIn(value).every((name) => byName.has(name))
  const whole = dialogs
    .filter(({ fields }) => isHere(fields))
    .map((one) => ({ ...one, written: one.written.map(([part, ...sides]) => [part, ...sides.map((entries) => entries.filter(isHere))]) }))
  return JSON.parse(JSON.stringify(whole), (_, value) => byName.get(value?.[FILE]) ?? value) as KeptDialog[]
}

const isOf = (owner: Owner, name: ModalKey) => (one: KeptDialog) =>
  one.name === name && ('tab' in owner ? one.tab === owner.tab : one.place === owner.place)

/** The conversation that a dialog belongs to, told from what it was opened with. */
export function homeOf({ target, peer, gid }: { target?: { peer?: UiPeer }; peer?: UiPeer; gid?: number }): string | undefined {
  return target?.peer?.key ?? peer?.key ?? (gid === undefined ? undefined : groupPeer(gid).key)
}

/** The open conversation, '' for none. */
export const conversationHere = (): string => peerFromPath(location.hash.slice(1))?.key ?? ''

/** Where somebody looks for what he has begun `from` there; undefined for what belongs to no conversation. */
export function placesOf(fields: object, from = conversationHere()): readonly string[] | undefined {
  const home = homeOf(fields)
  return home === undefined ? undefined : [home, from]
}

/** Whether all is kept that is written in a dialog: files are once they were copied, and never one that tells its caller what was chosen. */
export function keepDialog(name: ModalKey, fields: object, written: Written, owner = here, at = placesOf(fields)): boolean {
  const isOwn = isOf(owner, name)
  const others = stored().filter((one) => !isOwn(one))
  const parts = [...written].map(([part, { typed, first }]): KeptDialog['written'][number] => [part, toEntries(typed), toEntries(first)])
  const kept = parts.filter(([, typed]) => typed.length > 0)
  if (!isPlain(fields) || kept.length === 0) return store(others) && false
  const isWhole = store([...others, { ...owner, name, at, fields: fields as KeptDialog['fields'], written: kept }])
  return isWhole && [...written.values()].every(({ typed }) => isPlain(typed))
}

/** A half-written dialog that waits until somebody goes on with it. */
export interface Waiting {
  place: string
  name: ModalKey
  fields: object
  written: Written
  /** What was typed for it before it was there. */
  typed?: string | undefined
  /** Its card stands only there; without these, everywhere. */
  at?: readonly string[] | undefined
}

const newPlace = () => String(Math.random())
/** Whether all is kept that waits, by its place. */
const waiting = new Map<string, boolean>()
holders.add(() => [...waiting.values()].includes(false))

/** Keeps what waits, and gives its place. If the page goes before somebody goes on with it, the next one has it. */
export function keepWaiting(one: Omit<Waiting, 'place'>): Waiting {
  const place = newPlace()
  const keep = () => waiting.set(place, keepDialog(one.name, one.fields, one.written, { place }, one.at))
  keep()
  void keepFiles(one.fields, one.written).then((hasNew) => hasNew && waiting.has(place) && keep())
  return { ...one, place }
}

/** Somebody goes on with it: it is open in this tab. */
export function openWaiting({ place, name }: Waiting): void {
  waiting.delete(place)
  const isOwn = isOf({ place }, name)
  store(stored().map((one) => (isOwn(one) ? { ...one, place: undefined, tab: tabId } : one)))
}

export const forgetDialog = (name: ModalKey): void => void keepDialog(name, {}, new Map())

/** For a dialog whose code can't be had now: what was written in it belongs to no tab any more, so the next start opens it again. */
export function leaveDialog(name: ModalKey): void {
  const isOwn = isOf(here, name)
  store(stored().map((one) => (isOwn(one) ? { ...one, tab: undefined } : one)))
}

/** What the last page of this tab left, and tabs that are gone. What was written for a group that one has left since goes. */
export async function takeKept(): Promise<Waiting[]> {
  if (stored().length === 0) return []
  const tabs = await openTabs()
  const all = stored().filter((one) => isInside(one) !== false)
  const isOwn = (one: KeptDialog) => isInside(one) && (one.tab === tabId || !tabs.has(one.tab ?? ''))
  const own = new Map(all.filter(isOwn).map((one) => [one, { ...one, tab: undefined, place: newPlace() }]))
  // Before anything else is waited for: somebody may be writing in another dialog by then.
  store(all.map((one) => own.get(one) ?? one))
  const whole = await withFiles([...own.values()])
  return whole.map(({ place, name, fields, written, at }) => ({
    place: place!, // given above
    at,
    name,
    fields,
    written: new Map(written.map(([part, typed, first]) => [part, { typed: fromEntries(typed), first: fromEntries(first) }])),
  }))
}

/** Whether one may still write where a dialog belongs; undefined while the group isn't known, as after the storage was emptied. */
function isInside({ fields: { gid, peer, target } }: KeptDialog): boolean | undefined {
  const { type, id } = (peer ?? (target as { peer?: unknown } | undefined)?.peer ?? {}) as { type?: string; id?: number }
  const group = gid ?? (type === 'group' ? id : undefined)
  return group === undefined || Api.getGroup(Number(group))?.isMember
}
