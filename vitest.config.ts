import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'

const isTest = '*.test.{ts,tsx}'

/** Many tests start programs or draw whole pages, and a busy machine takes its time. */
const patience = { testTimeout: 60_000, hookTimeout: 60_000 }

/**
 * The unit tests of every room, each beside the code it tests. The tests of the whole app have their own settings in `e2e/`, but for
 * `page-and-recorder` and `typed-words`, which need no windows and end in `.tsx`.
 */
export default defineConfig({
  test: {
    // A single worker, as two cores would get, runs all files in the same simulated page, with what the earlier ones leave there.
    maxWorkers: Math.max(2, availableParallelism() - 1),
    projects: [
      {
        test: {
          ...patience,
          name: 'node',
          environment: 'node',
          include: [`{main,shared,native,bridges,backend,packages,scripts}/**/${isTest}`],
          exclude: ['**/node_modules/**', `packages/{ui,editor}/**`]
        }
      },
      {
        test: {
          ...patience,
          name: 'page',
          environment: 'happy-dom',
          // Loads the simulated page once a process, not once a file, which is most of the time that these tests take.
          pool: 'vmForks',
          setupFiles: ['bytes-as-text', 'end-of-timers', 'moves', 'no-network', 'one-clock', 'streams'].map(
            (name) => `renderer/app/base/testing/${name}.ts`
          ),
          include: [`{renderer,extension,e2e/{page-and-recorder,typed-words}}/**/${isTest}`, `packages/{ui,editor}/**/${isTest}`]
        }
      }
    ]
  }
})
