/*
 * Uploads made-up files through a counting service to check that memory use doesn't grow with file
 * size.
 */
import { expect, test } from 'vitest'
import { CountingService } from './test-service'
import { BLOCK, uploadFile } from './upload'

test.each([10 * 2 ** 20, 2 ** 30])('of a file of %i bytes four blocks at most are in memory', async (size) => {
  const service = new CountingService()
  await uploadFile(service, service.file(size), 'film.mkv', new AbortController().signal, () => {})
  expect(service.bytes).toBe(size)
  // Exactly 4 * 131072 = 524288 bytes, so fewer blocks at once would fail too.
  expect(service.mostHeld).toBe(4 * BLOCK)
})
