import { spawnSync } from 'node:child_process'
import { closeSync, openSync, readFileSync } from 'node:fs'

/** @typedef {Record<string, { version?: string, optional?: boolean }>} PackageList what a lock file holds under "packages" */

/** Installs the npm packages of the lock file, unless they are there already. */
export function installNpmPackages() {
  if (areInstalled()) return
  const lock = openSync('package-lock.json', 'r')
  try {
    waitForOthers(lock)
    if (areInstalled()) return
    console.log('Installing the npm packages …')
    // With the lock in its hands, an npm that outlives this process still keeps others waiting.
    const { status } = spawnSync('npm ci --include=dev --no-audit --no-fund --loglevel=error', {
      shell: true,
      stdio: ['inherit', 'inherit', 'inherit', lock]
    })
    if (status !== 0) throw new Error('The npm packages could not be installed.')
  } finally {
    closeSync(lock)
  }
}

/**
 * Two installations at once would break each other. The system itself takes the lock back from whoever ends, and where there is no `flock`,
 * nobody waits.
 * @param {number} lock an open file
 */
function waitForOthers(lock) {
  /** @param {string[]} options */
  const take = (...options) => spawnSync('flock', [...options, '3'], { stdio: ['ignore', 'ignore', 'ignore', lock] }).status
  const isTaken = take('--nonblock') === 1
  if (!isTaken) return
  console.log('The npm packages are being installed already. Waiting for that to end …')
  take()
}

function areInstalled() {
  const installed = packageList('node_modules/.package-lock.json')
  return installed !== undefined && holdsAll(installed, packageList('package-lock.json') ?? {})
}

/**
 * Whether every package of the lock file is installed in its version. Optional ones may be missing: they belong to other systems.
 * @param {PackageList} installed
 * @param {PackageList} locked
 */
export function holdsAll(installed, locked) {
  return Object.entries(locked).every(([path, { version, optional }]) => {
    const isProjectItself = path === ''
    return isProjectItself || (installed[path] ? installed[path].version === version : optional === true)
  })
}

/**
 * @param {string} lockFile
 * @returns {PackageList | undefined}
 */
function packageList(lockFile) {
  try {
    return JSON.parse(readFileSync(lockFile, 'utf8')).packages
  } catch {
    return undefined
  }
}
