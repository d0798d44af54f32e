import { join } from 'node:path'
import { app } from '../shell/app.ts'

/** The folder `native` with the programs that come with the app. A build for users carries it in its resources. */
export function bundledProgramsFolder(): string {
  const resources = app.getPath('resources')
  return app.isPackaged ? join(resources, 'native') : join(resources, '..', 'native')
}
