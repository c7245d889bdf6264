import { defineConfig } from 'vitest/config'

// Tests that open a real browser; `npm test` runs them last, on the built page.
export default defineConfig({
  test: {
    root: import.meta.dirname,
    include: ['**/*.test.ts'],
    globalSetup: './build.ts',
    // Each has browsers of its own, which need room.
    maxWorkers: 3,
    testTimeout: 60_000,
    hookTimeout: 60_000,
    // A busy machine takes its time.
    expect: { poll: { timeout: 15_000 } },
  },
})
