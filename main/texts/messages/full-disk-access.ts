/*
 * Finds the .app bundle around the running executable and has Finder reveal it. Platform and
 * packaging are checked first, and Finder is asked only once a bundle is found. Each of these
 * failures comes back as a reason rather than an exception.
 */
import { dirname } from 'node:path'
import { hostPlatform } from '#native/host/host-platform.ts'
import { showItemInFolder } from '#native/shell/show-item-in-folder.ts'
import type { FullDiskAccessRevealAnswer } from '#shared/texts/connection.ts'
import { errorName } from '../../core/errors/error-name.ts'
import { IS_SOURCE_MODE } from '../../core/identity/app-identity.ts'
import { logger } from '../../core/log/logger.ts'

/**
 * The failures are those of the shared answer, while success is declared here to carry the path as
 * well.
 */
type FullDiskAccessRevealOutcome = { ok: true; bundlePath: string } | Exclude<FullDiskAccessRevealAnswer, { ok: true }>

const log = logger.child({ service: 'FullDiskAccessSetup' })

/** Shows the app in Finder, from where the user drags it into the list of Full Disk Access. */
export async function revealAppBundleForFullDiskAccess(executablePath = process.execPath): Promise<FullDiskAccessRevealOutcome> {
  if (hostPlatform() !== 'darwin') return { ok: false, reason: 'unsupported-platform' }
  if (IS_SOURCE_MODE) return { ok: false, reason: 'not-packaged' }
  const bundlePath = resolveAppBundlePath(executablePath)
  if (!bundlePath) {
    log.warn('Could not resolve a .app bundle ancestor of the running executable')
    return { ok: false, reason: 'bundle-not-found' }
  }
  try {
    await showItemInFolder(bundlePath)
    return { ok: true, bundlePath }
  } catch (error) {
    log.warn('Failed to reveal app bundle in Finder: %s', errorName(error))
    return { ok: false, reason: 'reveal-failed' }
  }
}

/**
 * Climbs one folder at a time, so the innermost bundle wins. From /usr/local/bin/node it ends at
 * /, which is its own parent, and gives undefined.
 */
function resolveAppBundlePath(path: string): string | undefined {
  if (path.endsWith('.app')) return path
  return dirname(path) === path ? undefined : resolveAppBundlePath(dirname(path))
}
