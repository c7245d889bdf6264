import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'

// Tests that open a real browser; `npm test` runs them last, on the built page.
export default defineConfig({
  test: {
    root: import.meta.dirname,
    include: ['**/*.test.ts'],
    globalSetup: './build.ts',
    // Each has browsers of its own, which wait more than they work.
    maxWorkers: Math.max(2, availableParallelism() - 2),
    // A busy machine takes its time; where all is well nobody waits for these.
    testTimeout: 600_000,
    hookTimeout: 600_000,
    bail: 5,
    expect: { poll: { timeout: 120_000 } },
    silent: 'passed-only',
  },
})
