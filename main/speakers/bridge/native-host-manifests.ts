/*
 * Writes native messaging manifests, the files that tell Chromium-based browsers which program an
 * extension may start. The ids are first filtered into allowed origins, then each known browser
 * with a support folder gets a manifest, unless another app's file is in the way. The paths
 * written are merged into a record file. Manifests and record both go through a draft that is
 * renamed, so a failed write leaves the earlier file as it was.
 */
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { messageOf } from '../../core/errors/message-of.ts'
import { logger } from '../../core/log/logger.ts'

export const BROWSER_HOST_BINARY = 'kiroa-browser-host'

/**
 * Paths relative to the application support folder. A browser counts as installed if its folder
 * exists, so nothing is created for absent ones.
 */
const MAC_BROWSER_SUPPORT_DIRS = [
  'Google/Chrome',
  'Google/Chrome Beta',
  'Google/Chrome Dev',
  'Google/Chrome Canary',
  'Microsoft Edge',
  'Microsoft Edge Beta',
  'BraveSoftware/Brave-Browser',
  'Arc/User Data',
  'Chromium',
  'Dia/User Data',
  'Vivaldi',
  'com.operasoftware.Opera'
]

const log = logger.child({ service: 'BrowserBridgeInstaller' })

export interface NativeHostInstall {
  applicationSupportDir: string
  hostName: string
  hostBinaryPath: string
  allowedOrigins: string[]
  /** Lists every manifest that the app has ever written. */
  recordFile: string
}

export function allowedOriginsFrom(extensionIds: string): string[] {
  const ids = extensionIds.split(',').map((id) => id.trim())
  // An extension id is 32 letters from a to p. Anything else is dropped silently, so a list of bad
  // ids ends up empty and the installation is refused.
  return ids.filter((id) => /^[a-p]{32}$/.test(id)).map((id) => `chrome-extension://${id}/`)
}

/** Tells every installed browser which program it may start for the extension. Answers with the files written, and never throws. */
export function installNativeHostManifests(install: NativeHostInstall): string[] {
  const { applicationSupportDir, hostBinaryPath, allowedOrigins, recordFile } = install
  if (allowedOrigins.length === 0) return refuse('no extension ids configured')
  if (!existsSync(hostBinaryPath)) return refuse('host binary missing from this build')
  const browsers = MAC_BROWSER_SUPPORT_DIRS.filter((browser) => existsSync(join(applicationSupportDir, browser)))
  // A skipped or failed browser gives undefined, which becomes an empty list here and vanishes
  // from the result without stopping the others.
  const written = browsers.flatMap((browser) => writeManifest(browser, install) ?? [])
  record(recordFile, written)
  log.info('Native host manifests installed for %d browsers', written.length)
  return written
}

function refuse(reason: string): [] {
  log.warn('Native host manifests not installed: %s', reason)
  return []
}

function writeManifest(browser: string, { applicationSupportDir, hostName, hostBinaryPath, allowedOrigins }: NativeHostInstall) {
  const path = join(applicationSupportDir, browser, 'NativeMessagingHosts', `${hostName}.json`)
  // A file that is broken or holds null has no name after the Object call, so it counts as another
  // app's and is kept. Just a manifest with this very host name is overwritten.
  if (existsSync(path) && (Object(readJson(path)) as { name?: unknown }).name !== hostName) {
    log.warn('Skipped a native host manifest owned by another app (%s)', browser)
    return undefined
  }
  const description = 'Kiroa Desktop speaker names for Google Meet'
  const manifest = { name: hostName, description, path: hostBinaryPath, type: 'stdio', allowed_origins: allowedOrigins }
  try {
    mkdirSync(dirname(path), { recursive: true })
    writeWhole(path, `${JSON.stringify(manifest, null, 2)}\n`, 0o644)
    return path
  } catch (error) {
    log.warn('Could not write the native host manifest for %s: %s', browser, messageOf(error, String(error)))
    return undefined
  }
}

function record(recordFile: string, written: string[]): void {
  const stored = readJson(recordFile)
  // A missing or damaged record counts as empty. Otherwise earlier paths stay, even for browsers
  // not written this time, and the set removes repeats.
  const earlier = Array.isArray(stored) ? stored.filter((path) => typeof path === 'string') : []
  try {
    writeWhole(recordFile, JSON.stringify([...new Set([...earlier, ...written])]), 0o600)
  } catch (error) {
    log.warn('Could not record installed native host manifests: %s', messageOf(error, String(error)))
  }
}

/** Half a manifest would pass for another app's from then on. */
function writeWhole(path: string, content: string, mode: number): void {
  const draft = `${path}.tmp`
  try {
    writeFileSync(draft, content, { mode })
    // The draft lies in the same folder, so the rename replaces the target in one step and a
    // reader finds either the old content or the new.
    renameSync(draft, path)
  } finally {
    // After a successful rename there is no draft left, and force keeps its absence from raising
    // an error.
    rmSync(draft, { force: true })
  }
}

function readJson(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8'))
  } catch {
    return undefined
  }
}
