/*
 * Checks the functions behind the conversation list: which rows it holds with and without a
 * search, which filters are offered and which rows are drawn. Small builders make objects with
 * just a few fields, and the list and search tests compare row keys, so both choice and order
 * count. Those tests and the filter test share the `dialogs` fixture, so a change to it can shift
 * several expectations.
 */
import { expect, test } from 'vitest'
import type { JsContact, JsDialog, JsGroup, JsPeerResult } from '../../../api'
import { startsOf } from '../../kit/components/row-places'
import { categoriesOf } from './categories'
import { listRows, type Row, searchRows } from './rows'
import { rangeOf } from './window'

/**
 * The first letter of `key` tells user from group and the rest becomes the id: 'g10' is group 10.
 */
const dialog = (key: string, title: string, type = 'group', counter = 0) =>
  ({
    peer: { title, peer: { key, id: Number(key.slice(1)), type: key[0] === 'u' ? 'user' : 'group' } },
    type,
    counter,
  }) as unknown as JsDialog
const contact = (uid: number, completeName: string) => ({ uid, completeName }) as JsContact
const found = (key: string, title: string) => ({ peerInfo: dialog(key, title).peer }) as JsPeerResult
const keys = (rows: readonly Row[]) => rows.map(({ key }) => key)

const dialogs = [
  dialog('u1', 'علی رضایی', 'other', 2),
  dialog('g2', 'Office', 'group'),
  dialog('g3', 'Mail', 'mailbox'),
  dialog('g4', 'یادداشت', 'note'),
]

test('the list leaves out what has no row, and offers groups of the network that one may join', () => {
  expect(keys(listRows(dialogs, []))).toEqual(['u1', 'g2'])
  const groups = [
    { id: 5, isMember: false, type: 'group', accessInParent: true },
    { id: 8, isMember: false, type: 'channel', accessInParent: false }, // closed
    { id: 9, isMember: false, type: 'channel', accessInParent: true, isDeleted: true },
    { id: 6, isMember: true, type: 'group' },
    { id: 7, isMember: false, type: 'mailbox', accessInParent: true },
    { id: 2, isMember: false, type: 'group', accessInParent: true }, // joined a moment ago
  ] as JsGroup[]
  // Group 6 already has the user as a member, and 7 is of a hidden type. The 'others' header comes
  // only because one row is left under it.
  expect(keys(listRows(dialogs, groups))).toEqual(['u1', 'g2', 'others', 'join-5'])
})

const search = (query: string, network: string | null = null) =>
  keys(
    searchRows({
      query,
      dialogs,
      offered: [{ id: 11, name: 'اطلاعیه‌های شرکت', isMember: false, type: 'channel', accessInParent: true } as JsGroup],
      contacts: [contact(1, 'علی رضایی'), contact(8, 'علی موسوی')],
      found: [found('u1', 'علی رضایی'), found('u8', 'علی موسوی'), found('g9', 'علی و دوستان'), found('g10', 'علی')],
      network,
      // g10 matches the query by name, but a showcase has no row, so it must be missing from the
      // results.
      typeOf: ({ peerInfo }) => (peerInfo.peer.key === 'g10' ? 'showcase' : 'group'),
    }),
  )

test('a search shows everybody once: as a conversation, else as a contact, else as the service names them', () => {
  // Typed on an Arabic keyboard, whose letters are others.
  expect(search('علي')).toEqual(['sidebar.recents.recent', 'u1', 'sidebar.recents.contacts', 'u8', 'sidebar.recents.allUsers', 'g9'])
  // What the service found is put in order but not filtered by the query, so names without
  // 'office' stay. With no matching contact, that header goes too.
  expect(search('office')).toEqual(['sidebar.recents.recent', 'g2', 'sidebar.recents.allUsers', 'u1', 'u8', 'g9'])
  expect(search('علی', 'Pine')).not.toContain('sidebar.recents.contacts')
  expect(search('موسوی علی')).toContain('u8')
  expect(search('اطلاعیه', 'Pine')).toContain('join-11')
})

test('the filters offer what there is, the most used first', () => {
  expect(categoriesOf(dialogs.slice(0, 2), {}, 'all')).toEqual(['all', 'unread', 'chat', 'group'])
  // Counts of 3, 1 and 0 give group, chat, unread; 'all' is put in front after sorting.
  expect(categoriesOf(dialogs.slice(0, 2), { group: 3, chat: 1 }, 'all')).toEqual(['all', 'group', 'chat', 'unread'])
  // The chosen one stays, also when its list has become empty.
  expect(categoriesOf([], {}, 'project')).toEqual(['all', 'unread', 'project'])
})

// With rows of 72, top 7200 is row 100 and the bottom edge 7920 is row 110: three spare rows above
// give 97, and one plus three below give 114. The ends are clamped to 0 and 2000.
test.each([
  { top: 0, height: 720, range: [0, 14] },
  { top: 7200, height: 720, range: [97, 114] },
  { top: 144_000 - 720, height: 720, range: [1987, 2000] },
])('of 2,000 rows only those near $top are drawn', ({ top, height, range }) => {
  const starts = startsOf(2000, () => 72)
  expect(rangeOf(starts, top, height)).toEqual(range)
})
