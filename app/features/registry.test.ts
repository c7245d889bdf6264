// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import en from '../texts/en.json'
import { featureOf, groupTypes } from './registry'

test('each feature names all kinds of items that it reads: others never reach it', async () => {
  // Types that are no feature give an empty list here and drop out.
  const features = [...groupTypes.keys()].flatMap((type) => featureOf(type) ?? [])
  const codes = await Promise.all(features.map(async ({ type, kinds, code }) => ({ type, kinds, reads: (await code?.())?.reads ?? [] })))
  // Without this the next check would also pass if no feature named anything it reads.
  expect(codes.filter(({ reads }) => reads.length > 0).length).toBeGreaterThan(3)
  expect(codes.filter(({ kinds, reads }) => reads.some((kind) => !kinds.includes(kind)))).toEqual([])
})

test('each type of group that can be made has the texts that screens ask for', () => {
  // The star stands for the type: `filtersBar.*` is looked up as `filtersBar.channel` for a
  // channel.
  const asked = [
    'groupTypes.*.title',
    'groupTypes.*.name',
    'filtersBar.*',
    'button.createGroup.*',
    ...['title', 'setGroupName', 'setGroupMembers'].map((one) => `modals.createGroup.${one}.*`),
  ]
  const offered = [...groupTypes].flatMap(([type, { offered }]) => (offered ? type : []))
  expect(offered.length).toBeGreaterThan(5)
  // Collects the ids without a text, so that a failure shows which are absent.
  expect(offered.flatMap((type) => asked.map((id) => id.replace('*', type))).filter((id) => !(id in en.messages))).toEqual([])
})
