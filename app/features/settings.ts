import { Api } from '../../api'
import { mustBeOnline } from '../account/online'
import { changeSetting, setting } from '../peers/group'
import { type Field, partsOf } from './fields'

/** A setting that holds more than one thing, and is stored as a text. */
export interface Whole<Value> {
  key: string
  field: Field<Value>
  read(stored: string | undefined): Value
  /** What the stored text holds besides stays in it. */
  write(value: Value, stored: string | undefined): string
}

/** Milliseconds. After that everybody has heard of what others saved in the same moment. */
const LOOK_AFTER = 500
const MOST_LOOKS = 12

interface Change<Value> {
  from: Value
  to: Value
}

/** What was changed here just now, by group and setting. */
const latest = new Map<string, Change<unknown>>()

/** Whether some of what was changed is again as it was before. Where it is a third thing, somebody else wants it so. */
function isUndone<Value>(field: Field<Value>, { from, to }: Change<Value>, now: Value): boolean {
  const [was, is, there] = [partsOf(field, from), partsOf(field, to), partsOf(field, now)]
  return [...was.keys(), ...is.keys()].some((name) => was.get(name) !== is.get(name) && there.get(name) === was.get(name))
}

/**
 * Does to a setting what somebody has changed, as it stands by now. The service takes it whole, so of two people who save in the same
 * moment one covers the other. Each looks a little later whether his own change still stands, and makes it again if it doesn't. Settings
 * don't wait for a connection: that rejects at once.
 */
export async function amendSetting<Value>(gid: number, { key, field, read, write }: Whole<Value>, from: Value, to: Value): Promise<void> {
  const change = field.diff(from, to)
  if (change === undefined) return
  mustBeOnline()
  const name = `${gid} ${key}`
  const before = latest.get(name) as Change<Value> | undefined
  const own = before ? { from: before.from, to: field.apply(before.to, change) } : { from, to }
  latest.set(name, own)
  const stored = () => setting(Api.getGroup(gid), key)
  const make = async () => {
    const steps = [field.diff(own.from, own.to), change].filter((step) => step !== undefined)
    const text = write(
      steps.reduce((value, step) => field.apply(value, step), read(stored())),
      stored(),
    )
    if (text !== stored()) await changeSetting(gid, key, text)
  }
  const keep = async () => {
    for (let looks = 0, calm = 0; looks < MOST_LOOKS && calm < 2; looks++) {
      // At different times, or they would cover each other again.
      await new Promise((resolve) => setTimeout(resolve, LOOK_AFTER * (1 + 2 * Math.random())))
      if (latest.get(name) !== own) return
      if (isUndone(field, own, read(stored()))) {
        calm = 0
        await make()
      } else calm++
    }
  }
  const forget = () => latest.get(name) === own && latest.delete(name)
  await make().catch((error) => {
    forget()
    throw error
  })
  keep()
    .catch((error) => console.warn('Nobody knows whether a setting was kept', error))
    .finally(forget)
}
