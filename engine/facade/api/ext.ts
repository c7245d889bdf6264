/*
 * Makes small typed key-value entries and attaches them to groups, messages and users, or removes
 * them by key. Adding takes two steps: the entry is first turned into a schema item, and then a
 * second run sends it. Groups and users get the item's key and value, while a message gets the
 * whole item.
 */
import type { ExtOperations, JsExt } from '../../../api'
import { extFromJs } from '../../plain/ext'
import { fromJsPeer, long } from '../../plain/from-plain'
import type { MapValueItem } from '../../schema'
import type { Core } from '../core'

export function extOperations({ run }: Core): ExtOperations {
  const make =
    (content: JsExt['content']) =>
    (key: string, value: string): JsExt => ({ content, key, value })

  /** An entry of no known form rejects with no value; nothing is sent. */
  const withItem = async (entry: JsExt, send: (item: MapValueItem) => Promise<void>): Promise<void> => {
    // extFromJs works on a whole list, hence the list of one here and the first item taken from
    // its result.
    const [item] = await run('createExt', () => extFromJs([entry])?.items ?? [])
    if (!item) throw undefined
    return send(item)
  }

  return {
    createExtString: make('string'),
    createExtBool: make('bool'),
    createExtLong: make('long'),
    addGroupExt: (gid, entry) =>
      withItem(entry, ({ key, value }) => run('addGroupExt', ({ groups }) => groups.addGroupExt(gid, key, value))),
    removeGroupExt: (gid, key) => run('removeGroupExt', ({ groups }) => groups.removeGroupExt(gid, key)),
    addMessageExt(peer, rid, entry) {
      // Without a rid the answer is a plain null, not a promise, and neither the peer nor the
      // entry is looked at.
      if (rid === null || rid === '') return null
      const [to, id] = [fromJsPeer(peer), long(rid)]
      return withItem(entry, (item) => run('addMessageExt', ({ messages }) => messages.addMessageExt(to, id, item)))
    },
    removeMessageExt: (peer, rid, key) =>
      rid === null || rid === ''
        ? null
        : run('removeMessageExt', ({ messages }, to, id) => messages.removeMessageExt(to, id, key), fromJsPeer(peer), long(rid)),
    addUserExt: (uid, entry) => withItem(entry, ({ key, value }) => run('addUserExt', ({ users }) => users.addUserExt(uid, key, value))),
    removeUserExt: (uid, key) => run('removeUserExt', ({ users }) => users.removeUserExt(uid, key)),
  }
}
