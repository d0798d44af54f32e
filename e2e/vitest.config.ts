import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'

/** The tests of the whole app. The files run side by side, with about two cores for each app, its browser and its backend. */
export default defineConfig({
  test: {
    include: ['e2e/**/*.test.ts'],
    globalSetup: 'e2e/support/global-setup.ts',
    setupFiles: 'e2e/support/own-display.ts',
    maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
    testTimeout: 120_000,
    hookTimeout: 120_000
  }
})
