/*
 * Uploads a made-up file to a service that only counts, and samples the memory in use meanwhile. A
 * small and a large file run one after the other, so a peak that grows with the size would show.
 */
import { CountingService } from '../../engine/modules/files/test-service'
import { uploadFile } from '../../engine/modules/files/upload'
import type { Row } from './row'

const MB = 2 ** 20

/** How much memory an upload takes at its peak, beside what was in use before it. */
async function upload(size: number): Promise<Row> {
  const service = new CountingService()
  const inUse = () => {
    // The heap's figure leaves out the contents of array buffers, which is where blocks of a file
    // lie.
    const { heapUsed, arrayBuffers } = process.memoryUsage()
    return heapUsed + arrayBuffers
  }
  const before = inUse()
  let peak = before
  // The timer fires only when the upload gives way to the event loop, so a peak between two
  // samples can go unseen.
  const watch = setInterval(() => {
    peak = Math.max(peak, inUse())
  }, 5)
  const start = performance.now()
  await uploadFile(service, service.file(size), 'film.mkv', new AbortController().signal, () => {})
  const seconds = (performance.now() - start) / 1000
  clearInterval(watch)
  return {
    name: `files: upload of ${size / MB} MB to a service that only counts`,
    value: `${Math.round(size / MB / seconds)} MB/s`,
    note: `${Math.max(1, Math.round((peak - before) / MB))} MB of memory at the peak, uncollected blocks included; ${service.mostHeld / 1024} kB held at once`,
  }
}

export async function rows(): Promise<Row[]> {
  return [await upload(10 * MB), await upload(1024 * MB)]
}
