import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    include: ['{api,engine,gateway,app,ui,features,desktop,buildAssets,emoji-data,scripts}/**/*.test.{ts,tsx}'],
    testTimeout: 20_000,
    pool: 'threads',
  },
})
