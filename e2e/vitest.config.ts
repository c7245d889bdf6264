import { defineConfig } from 'vitest/config'

// Tests that open a real browser; `npm test` runs them last, on the built page.
export default defineConfig({
  test: {
    root: import.meta.dirname,
    include: ['**/*.test.ts'],
    globalSetup: './build.ts',
    // The programs share the address that their page was built for.
    fileParallelism: false,
    testTimeout: 60_000,
    hookTimeout: 60_000,
  },
})
