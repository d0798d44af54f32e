import { defineConfig } from 'vitest/config'

const isTest = '*.test.{ts,tsx}'

/** The unit tests of every room, each beside the code it tests. The tests of the whole app have their own settings in `e2e/`. */
export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'node',
          environment: 'node',
          include: [`{main,shared,native,bridges,backend,packages,scripts}/**/${isTest}`],
          exclude: ['**/node_modules/**', `packages/{ui,editor}/**`]
        }
      },
      {
        test: {
          name: 'page',
          environment: 'happy-dom',
          include: [`renderer/**/${isTest}`, `packages/{ui,editor}/**/${isTest}`]
        }
      }
    ]
  }
})
