import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'
import { BaseSequencer, type TestSpecification } from 'vitest/node'

import { soundServers } from '../scripts/virtual-sound.mjs'
import { PATIENCE_MS } from './support/patience.ts'

/** These files wait for minutes, in which the others can run. */
const WAITING = /e2e\/(resume|silent-backend)\.test\.ts$/

class WaitingFirst extends BaseSequencer {
  override async sort(files: TestSpecification[]): Promise<TestSpecification[]> {
    const isWaiting = ({ moduleId }: TestSpecification) => WAITING.test(moduleId)
    const others = await super.sort(files.filter((file) => !isWaiting(file)))
    return [...files.filter(isWaiting), ...others]
  }
}

/** The tests of the whole app. The files run side by side, with about two cores for each app, its browser and its backend. */
export default defineConfig({
  test: {
    include: ['e2e/**/*.test.ts'],
    // A Wayland desktop hands its pictures out by way of PipeWire.
    exclude: soundServers.includes('pipewire') ? [] : ['e2e/wayland*.test.ts'],
    globalSetup: 'e2e/support/global-setup.ts',
    sequence: { sequencer: WaitingFirst },
    setupFiles: 'e2e/support/own-display.ts',
    maxWorkers: Math.max(1, Math.floor(availableParallelism() / 2)),
    // What a test waits for comes in a second, or on a busy machine in many. Only where a time is what is tested does a test name one.
    testTimeout: 600_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: PATIENCE_MS } }
  }
})
