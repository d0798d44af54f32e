import { spawnSync } from 'node:child_process'
import { readFileSync } from 'node:fs'

/** @typedef {Record<string, { version?: string, optional?: boolean }>} PackageList what a lock file holds under "packages" */

/** Installs the npm packages of the lock file, unless they are there already. */
export function installNpmPackages() {
  const installed = packageList('node_modules/.package-lock.json')
  if (installed && holdsAll(installed, packageList('package-lock.json') ?? {})) return
  console.log('Installing the npm packages …')
  const { status } = spawnSync('npm ci --include=dev --no-audit --no-fund --loglevel=error', { shell: true, stdio: 'inherit' })
  if (status !== 0) throw new Error('The npm packages could not be installed.')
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
