import { defineConfig } from 'vitest/config'
import './scripts/setup.mjs' // newer Nodes have a `localStorage` that hides the page's

export default defineConfig({
  test: {
    include: ['{api,engine,gateway,app,ui,features,desktop,buildAssets,emoji-data,scripts}/**/*.test.{ts,tsx}'],
    // Only to end what hangs: on a busy machine everything takes many times as long.
    testTimeout: 240_000,
    hookTimeout: 240_000,
    expect: { poll: { timeout: 90_000 } },
    // What is broken in the middle lets almost every test wait until its end.
    bail: 5,
    // What the program writes is told of tests that fail.
    silent: 'passed-only',
    setupFiles: ['scripts/test-patience.ts'],
    pool: 'threads',
  },
})
