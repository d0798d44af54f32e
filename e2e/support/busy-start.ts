import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { userDataIn } from './running-app.ts'

/** Has the app's main thread come to nothing while the browser opens its window, as on a busy machine. */
export function busyStart(home: string): NodeJS.ProcessEnv {
  const script = join(home, 'busy-start.cjs')
  const busyOnceBrowserStarts = `
    const watch = require('node:worker_threads').isMainThread && setInterval(() => {
      if (!require('node:fs').existsSync(${JSON.stringify(join(userDataIn(home), 'browser'))})) return
      clearInterval(watch)
      for (const end = Date.now() + 2000; Date.now() < end; );
    })`
  writeFileSync(script, busyOnceBrowserStarts)
  return { NODE_OPTIONS: `--require ${script}` }
}
