/*
 * Saves drafts to a plain map in place of the settings and loads them back, checking the keys as
 * well as the contents.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { groupPeer, userPeer } from '../../model/peer'
import { setLogHandler } from '../../runtime/log'
import { loadDraft, saveDraft } from './drafts'

beforeEach(() => setLogHandler(() => {}))
afterEach(() => setLogHandler(null))

test('a draft comes back with what it edits, in its own thread, also one of an earlier version', () => {
  const stored = new Map<string, string>()
  const settings = {
    getString: (key: string) => stored.get(key) ?? null,
    changeSetting: (key: string, value: string | null) => void (value === null ? stored.delete(key) : stored.set(key, value)),
  }
  const empty = { draft: '', rid: '', parentId: '' }
  expect(loadDraft(settings, userPeer(5))).toEqual(empty)
  // This `rid` is 2^53 + 1, which a JavaScript number can't hold, so it has to stay text all the
  // way.
  saveDraft(settings, groupPeer(5), 'سلام "دنیا"', '9007199254740993')
  saveDraft(settings, groupPeer(5), 'thread', null, -12n)
  // Group 5 has the id 2^32 + 5, which keeps its key apart from that of user 5; a thread adds its
  // parent's id.
  expect([...stored.keys()]).toEqual(['drafts2_4294967301', 'drafts2_4294967301_-12'])
  expect(loadDraft(settings, groupPeer(5))).toEqual({ draft: 'سلام "دنیا"', rid: '9007199254740993', parentId: '' })
  expect(loadDraft(settings, groupPeer(5), -12n)).toEqual({ draft: 'thread', rid: '', parentId: '-12' })

  stored.set('drafts_5', 'old')
  expect(loadDraft(settings, userPeer(5))).toEqual({ ...empty, draft: 'old' })
  // Both keys must go, or the old text would be found again.
  saveDraft(settings, userPeer(5), null, null)
  expect(loadDraft(settings, userPeer(5))).toEqual(empty)
  // Cut-off JSON is logged and gives an empty draft instead of an error.
  stored.set('drafts2_5', '{"draft": 5')
  expect(loadDraft(settings, userPeer(5))).toEqual(empty)
})
