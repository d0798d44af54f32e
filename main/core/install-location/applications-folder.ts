import { posix } from 'node:path'
import { app } from '#native/shell/app.ts'

export const SYSTEM_APPLICATIONS_DIR = '/Applications'

/** The Applications folder of this user alone, for those who may not write to the one of the system. */
export function homeApplicationsFolder(): string {
  return posix.join(app.getPath('home'), 'Applications')
}

export function isInApplicationsFolder(bundlePath: string): boolean {
  return [SYSTEM_APPLICATIONS_DIR, homeApplicationsFolder()].some((folder) => bundlePath.startsWith(`${folder}/`))
}
