import { Api, type JsExtMap } from '../../api'
import { parseJson } from '../../api/exact-json'
import { mustBeOnline } from '../account/online'
import { changeSetting, isGroupAdmin, setting } from '../peers/group'
import { tellRefusal } from '../refusals'
import { answered, capital, formatText } from '../texts'
import { type Field, partsOf } from './fields'

/** A setting that holds more than one thing, and is stored as a text. */
export interface Whole<Value> {
  key: string
  field: Field<Value>
  read(stored: string | undefined): Value
  /** What the stored text holds besides stays in it. */
  write(value: Value, stored: string | undefined): string
  /** How a decision reads for its author when it gave way to another, by its column. `title` is that of its row. Texts read as they are. */
  said?: Readonly<Record<string, (value: never, title: string) => string>>
}

/** For `said`: what is decided under the name that a text gives it. */
export const named =
  <Value>(textId: string, show: (value: Value) => string) =>
  (value: Value): string =>
    answered(capital(formatText(textId)), show(value))

/** What somebody has changed: as he saw it, and as he left it. */
export interface Change<Value> {
  from: Value
  to: Value
}

type Parts = ReadonlySet<string>
const partsIn = <Value>(field: Field<Value>, value: Value): Parts => new Set(partsOf(field, value).values())
const without = (some: Parts, others: Parts): string[] => [...some].filter((part) => !others.has(part))

/** The value with what somebody has changed. What others have decided in the same place since he saw it stays. */
export const amended = <Value>(field: Field<Value>, value: Value, changes: readonly Change<Value>[]): Value =>
  changes.reduce((now, { from, to }) => {
    const change = field.diff(from, to)
    return change === undefined ? now : field.apply(now, change, from)
  }, value)

/** What somebody has decided in these changes, and isn't there. */
export function lostWords<Value>(
  { field, said = {} }: Pick<Whole<Value>, 'field' | 'said'>,
  changes: readonly Change<Value>[],
  now: Value,
): string[] {
  const own = new Map<string, string>()
  for (const { from, to } of changes) {
    const [before, after] = [partsOf(field, from), partsOf(field, to)]
    for (const name of before.keys()) if (!after.has(name)) own.delete(name)
    for (const [name, part] of after) if (before.get(name) !== part) own.set(name, part)
  }
  const there = partsOf(field, now)
  // Names end with the column and a space: "questions q1 title ".
  const valueIn = (name: string, part = '') => parseJson(part.slice(name.length + 1) || '""')
  const lost = [...own].flatMap(([name, part]) => {
    if (there.get(name) === part) return []
    const [column = ''] = /\S+(?= $)/.exec(name) ?? []
    const titleName = name.replace(/\S+ $/, 'title ')
    const value = valueIn(name, part)
    const title = String(valueIn(titleName, own.get(titleName) ?? there.get(titleName)))
    const say = said[column] as ((value: unknown, title: string) => string) | undefined
    if (say) return say(value, title)
    // Conditions and the like are stored as JSON texts.
    return typeof value !== 'string' ? [] : /^[[{]/.test(value) ? title : /\p{L}/u.test(value) ? value : []
  })
  return [...new Set(lost)].filter(Boolean)
}

/** Milliseconds. By then everybody has heard of a version, however slow his line is. */
const REMEMBERED = 30_000
/** Whoever comes back after weeks hears of hundreds at once. */
const MOST_REMEMBERED = 30
/** The settings of groups before their latest changes, in the service's order. */
const earlier = new Map<number, { ext: JsExtMap | null }[]>()

/** Hears that the service has changed the settings of a group, before the engine takes that over. */
export function hearSettings(gid: number): void {
  const group = Api.getGroup(gid)
  if (!isGroupAdmin(group)) return
  const version = { ext: group!.ext }
  const versions = [...(earlier.get(gid) ?? []), version].slice(-MOST_REMEMBERED)
  earlier.set(gid, versions)
  setTimeout(() => {
    const left = (earlier.get(gid) ?? []).filter((one) => one !== version)
    if (left.length > 0) earlier.set(gid, left)
    else earlier.delete(gid)
  }, REMEMBERED)
}

/**
 * Puts together what several people have saved, in the service's order. No version says from which one it was made: that is taken to be the
 * one from which it differs least. A version that only brings back old values changes nothing: its author hadn't heard of the new ones.
 */
function joined<Value>(
  field: Field<Value>,
  versions: readonly { value: Value; isOwn: boolean }[],
  changes: readonly Change<Value>[],
): Value {
  const all = versions.map((one) => ({ ...one, parts: partsIn(field, one.value) }))
  const first = all[0]!
  const known = new Set(first.parts)
  return all.reduce((now, { value, parts, isOwn }, at) => {
    const distance = (other: Parts) => without(other, parts).length + without(parts, other).length
    const base = all.slice(0, at).reduce((best, one) => (distance(one.parts) <= distance(best.parts) ? one : best), first)
    const next = amended(field, now, isOwn ? changes : [{ from: base.value, to: value }])
    const [before, after] = [partsIn(field, now), partsIn(field, next)]
    const [lost, added] = [without(before, after), without(after, before)]
    const isOld = lost.length + added.length > 0 && !lost.some((part) => first.parts.has(part)) && added.every((part) => known.has(part))
    for (const part of parts) known.add(part)
    return isOld ? now : next
  }, first.value)
}

/** Two who cover each other without end stop after so many writes. */
const MOST_ROUNDS = 30

async function put<Value>(gid: number, whole: Whole<Value>, changes: readonly Change<Value>[]): Promise<void> {
  const { key, field, read, write } = whole
  const stored = () => setting(Api.getGroup(gid), key)
  const own = new Set<string | undefined>()
  let now = amended(field, read(stored()), changes)
  for (let round = 0; round < MOST_ROUNDS; round++) {
    const seen = stored()
    const text = write(now, seen)
    if (text === seen) break
    try {
      await changeSetting(gid, key, text)
    } catch (error) {
      if (round === 0) throw error
      console.warn('What somebody else has changed in a setting in the same moment may be lost', error)
      break
    }
    own.add(text)
    const versions = [...(earlier.get(gid) ?? []).map((group) => setting(group, key)), stored()]
    const place = versions.lastIndexOf(text)
    // All that was written between the two is covered now.
    if (place < 1 || versions[place - 1] === seen) break
    const all = versions.map((one, at) => ({ value: read(one), isOwn: own.has(one) && at === versions.lastIndexOf(one) }))
    now = joined(field, all, changes)
  }
  const lost = lostWords(whole, changes, now)
  if (lost.length > 0) tellRefusal({ textId: 'message.changedMeanwhile', words: lost.join('\n') })
}

/** What is being saved, by group and setting. */
const saving = new Map<string, Promise<void>>()
/** What others have changed may be put back only after the own change has arrived: a page that goes now would lose it. */
export const isSavingSettings = (): boolean => saving.size > 0

/**
 * Does to a setting what somebody has changed, as it stands by now. The service takes it whole, so of two people who save in the same
 * moment one covers the other. Whoever has covered something puts it back, before his own counts as saved. Settings don't wait for a
 * connection: that rejects at once.
 */
export async function amendSetting<Value>(gid: number, whole: Whole<Value>, changes: readonly Change<Value>[]): Promise<void> {
  if (changes.every(({ from, to }) => whole.field.diff(from, to) === undefined)) return
  mustBeOnline()
  const name = `${gid} ${whole.key}`
  const work = (saving.get(name) ?? Promise.resolve()).catch(() => {}).then(() => put(gid, whole, changes))
  saving.set(name, work)
  await work.finally(() => saving.get(name) === work && saving.delete(name))
}
