// @vitest-environment jsdom
import 'fake-indexeddb/auto'
import { expect, test } from 'vitest'
import { featureOf, groupTypes } from './registry'

test('each feature names all kinds of items that it reads: others never reach it', async () => {
  const features = [...groupTypes.keys()].flatMap((type) => featureOf(type) ?? [])
  const codes = await Promise.all(features.map(async ({ type, kinds, code }) => ({ type, kinds, reads: (await code?.())?.reads ?? [] })))
  expect(codes.filter(({ reads }) => reads.length > 0).length).toBeGreaterThan(3)
  expect(codes.filter(({ kinds, reads }) => reads.some((kind) => !kinds.includes(kind)))).toEqual([])
})
