import { mkdir, rename, rm } from 'node:fs/promises'
import { posix } from 'node:path'
import { homeApplicationsFolder, SYSTEM_APPLICATIONS_DIR } from './applications-folder.ts'
import { log } from './install-log.ts'
import type { SystemTools } from './system-tools.ts'

/** Copies the bundle into an Applications folder, in place of an older copy, and answers its path there. */
export async function copyIntoApplications(sourceBundle: string, tools: SystemTools): Promise<string> {
  const installDirectory = tools.canWrite(SYSTEM_APPLICATIONS_DIR) ? SYSTEM_APPLICATIONS_DIR : homeApplicationsFolder()
  const destination = posix.join(installDirectory, posix.basename(sourceBundle))
  const staging = `${destination}.installing`
  await mkdir(installDirectory, { recursive: true })
  await rm(staging, { recursive: true, force: true })
  // Without the quarantine mark, or macOS would run the installed copy from a random path again.
  await tools.run('/usr/bin/ditto', ['--noqtn', sourceBundle, staging])
  if (tools.exists(destination)) await replace(destination, staging)
  else await rename(staging, destination)
  return destination
}

/** Puts the new copy in the old one's place; when that fails, the old one is there again. */
async function replace(destination: string, staging: string): Promise<void> {
  const previous = `${destination}.previous-${process.pid}`
  await rename(destination, previous)
  try {
    await rename(staging, destination)
  } catch (error) {
    await rename(previous, destination)
    throw error
  }
  try {
    await rm(previous, { recursive: true })
  } catch (error) {
    log.warn('Could not remove the replaced copy at %s', previous, error)
  }
}
