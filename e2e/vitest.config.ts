import { defineConfig } from 'vitest/config'

/** The tests of the whole app. They share one display, so they run one after the other. */
export default defineConfig({
  test: {
    include: ['e2e/**/*.test.ts'],
    globalSetup: 'e2e/support/global-setup.ts',
    fileParallelism: false,
    testTimeout: 30_000,
    hookTimeout: 30_000
  }
})
