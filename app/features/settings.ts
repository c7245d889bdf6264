import { Api, type JsGroup } from '../../api'
import type { Json } from '../../api/exact-json'
import { mustBeOnline } from '../account/online'
import { changeSetting, setting } from '../peers/group'
import type { Field } from './fields'

/** A setting that holds more than one thing, and is stored as a text. */
export interface Whole<Value> {
  key: string
  field: Field<Value>
  read(stored: string | undefined): Value
  /** What the stored text holds besides stays in it. */
  write(value: Value, stored: string | undefined): string
}

const MOST_ROUNDS = 10

/**
 * Does to a setting what somebody has changed, as it stands by now. The service takes it whole, and tells nobody that one was covered by
 * another. But every change has its place in the account's numbered updates: once the own one is answered, all that it covered has been
 * heard, and is done again. Settings don't wait for a connection: that rejects at once.
 */
export async function amendSetting<Value>(gid: number, { key, field, read, write }: Whole<Value>, from: Value, to: Value): Promise<void> {
  const change = field.diff(from, to)
  if (change === undefined) return
  mustBeOnline()
  let steps: Json[] = [change]
  for (let round = 0; steps.length > 0 && round < MOST_ROUNDS; round++) {
    const stored = setting(Api.getGroup(gid), key)
    const text = write(
      steps.reduce((value, step) => field.apply(value, step), read(stored)),
      stored,
    )
    if (text === stored) return
    const heard = [stored]
    const binding = Api.bindGroup(gid, (group: JsGroup | null) => {
      const next = setting(group, key)
      if (next !== heard.at(-1)) heard.push(next)
    })
    try {
      await changeSetting(gid, key, text)
    } finally {
      binding.unbind()
    }
    const covered = heard.slice(0, Math.max(0, heard.indexOf(text)))
    steps = covered.slice(1).flatMap((version, at) => field.diff(read(covered[at]), read(version)) ?? [])
  }
}
