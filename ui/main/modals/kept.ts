import { Api } from '../../../api'
import { lasting } from '../../../api/lasting'
import type { ModalKey } from '../../../app/modals'
import { openTabs, tabId } from '../../../app/start/tabs'
import { readStoredJson, removeStored, writeStored } from '../../../app/storage/local'
import type { Written } from '../../kit/components/fields/draft'

// What is written in dialogs outlives the page: a reload, a crash, a phone that throws the page away. The next page opens them again.

const STORED = lasting('account', 'open-dialogs')

/** `undefined` is an answer too, such as a date that was taken away, but JSON has no word for it: the value is then left out. */
type Entries = [name: string, value?: unknown][]

interface KeptDialog {
  /** Only this tab opens it again, or any other once this one is gone. */
  tab: string
  name: ModalKey
  /** What it is opened with. */
  fields: Record<string, unknown>
  written: [part: string, typed: Entries, first: Entries][]
}

const isPlain = (value: unknown): boolean => {
  if (value === null || ['string', 'boolean', 'number', 'undefined'].includes(typeof value)) return true
  if (Array.isArray(value)) return value.every((one) => one !== undefined && isPlain(one))
  return typeof value === 'object' && Object.getPrototypeOf(value) === Object.prototype && Object.values(value).every(isPlain)
}

const toEntries = (fields: object): Entries =>
  Object.entries(fields).flatMap(([name, value]): Entries => (isPlain(value) ? [value === undefined ? [name] : [name, value]] : []))
const fromEntries = (entries: Entries) => Object.fromEntries(entries.map(([name, value]) => [name, value]))

const stored = () => readStoredJson<KeptDialog[]>(STORED, [])

function store(dialogs: readonly KeptDialog[]): boolean {
  if (dialogs.length > 0) return writeStored(STORED, JSON.stringify(dialogs))
  removeStored(STORED)
  return true
}

/** Whether all is kept that is written in a dialog. Files aren't, nor is a dialog that tells its caller what was chosen. */
export function keepDialog(name: ModalKey, fields: object, written: Written): boolean {
  const others = stored().filter((one) => one.tab !== tabId || one.name !== name)
  const parts = [...written].map(([part, { typed, first }]): KeptDialog['written'][number] => [part, toEntries(typed), toEntries(first)])
  const kept = parts.filter(([, typed]) => typed.length > 0)
  if (!isPlain(fields) || kept.length === 0) return store(others) && false
  const isWhole = store([...others, { tab: tabId, name, fields: fields as KeptDialog['fields'], written: kept }])
  return isWhole && [...written.values()].every(({ typed }) => isPlain(typed))
}

export const forgetDialog = (name: ModalKey): void => void keepDialog(name, {}, new Map())

/** What the last page of this tab left, and tabs that are gone. What was written for a group that one has left since goes. */
export async function takeKept(): Promise<{ name: ModalKey; fields: object; written: Written }[]> {
  if (stored().length === 0) return []
  const tabs = await openTabs()
  const all = stored().filter((one) => isInside(one) !== false)
  const own = new Map<ModalKey, KeptDialog>()
  // There is one dialog of a name: what else was written in such a one waits for the next start.
  for (const one of all) if (isInside(one) && !own.has(one.name) && (one.tab === tabId || !tabs.has(one.tab))) own.set(one.name, one)
  store(all.map((one) => (own.get(one.name) === one ? { ...one, tab: tabId } : one)))
  return [...own.values()].map(({ name, fields, written }) => ({
    name,
    fields,
    written: new Map(written.map(([part, typed, first]) => [part, { typed: fromEntries(typed), first: fromEntries(first) }])),
  }))
}

/** Whether one may still write where a dialog belongs; undefined while the group isn't known, as after the storage was emptied. */
function isInside({ fields: { gid, peer } }: KeptDialog): boolean | undefined {
  const { type, id } = (peer ?? {}) as { type?: string; id?: number }
  const group = gid ?? (type === 'group' ? id : undefined)
  return group === undefined || Api.getGroup(Number(group))?.isMember
}
