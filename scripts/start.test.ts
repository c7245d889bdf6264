/*
 * Runs the start script as a process of its own against a port that the test itself keeps
 * occupied.
 */
import { spawnSync } from 'node:child_process'
import { createServer } from 'node:net'
import path from 'node:path'
import { expect, it } from 'vitest'

it('says in one sentence that a port is in use, before anything else', async () => {
  const server = createServer()
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as { port: number }
  const start = path.join(import.meta.dirname, 'start.mjs')
  for (const option of ['port', 'gateway']) {
    // The later --port overrides the 0 before it; for the gateway's turn that 0 stays, a port
    // number never found in use.
    const { status, stdout, stderr } = spawnSync(process.execPath, [start, '--port', '0', `--${option}`, `${port}`], { encoding: 'utf8' })
    expect([status, stdout]).toEqual([1, ''])
    expect(stderr).toMatch(new RegExp(`^Port ${port} is in use.*--${option}.*\\n$`))
  }
  server.close()
})
