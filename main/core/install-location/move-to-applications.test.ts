/*
 * Runs the whole install against a temporary home folder, with the system's programs replaced by
 * functions. The copying, renaming and removing in the Applications folder happen on the real
 * disk, so the tests can read which version lies there and what was left behind. Each test gets a
 * fresh home, fresh tools and cleared mocks; quitting is mocked, so the test process lives on.
 */
import { cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import type { InstallDialogs } from './install-dialogs.ts'
import { log } from './install-log.ts'
import { moveToApplicationsIfLaunchedFromDiskImage } from './install-location.ts'
import { moveToApplications } from './move-to-applications.ts'
import type { SystemTools } from './system-tools.ts'

/**
 * The spy only watches: warnings are still logged.
 */
const warn = vi.spyOn(log, 'warn')
const quit = vi.spyOn(app, 'quit').mockReturnValue()

const translocated = '/private/var/folders/x1/AppTranslocation/A-B/d/Kiroa.app'
/**
 * The volume name "Kiroa on 2" holds the separator " on " itself, so the line must be split at its
 * last one: the source is /Volumes/Kiroa on 2/Kiroa.app and the mount point ends in A-B. The line
 * before has the right form but another mount point, A-C, and must be passed over.
 */
const mountTable = [
  '/dev/disk3s1 on / (apfs, sealed, local, read-only, journaled)',
  '/Volumes/Other on on /private/var/folders/x1/AppTranslocation/A-C (nullfs, local, read-only)',
  '/Volumes/Kiroa on 2/Kiroa.app on /private/var/folders/x1/AppTranslocation/A-B (nullfs, local, nodev, mounted by ann)'
].join('\n')

let home: string
let applications: string
let tools: SystemTools
const window = { destroy: vi.fn<() => void>() }
const dialogs = {
  showMessageBox: vi.fn<InstallDialogs['showMessageBox']>(),
  openFixedWindow: vi.fn<InstallDialogs['openFixedWindow']>()
}

beforeEach(() => {
  vi.clearAllMocks()
  home = mkdtempSync(join(tmpdir(), 'install-location-'))
  applications = join(home, 'Applications')
  app.setPath('home', home)
  dialogs.showMessageBox.mockResolvedValue(0)
  dialogs.openFixedWindow.mockReturnValue(window)
  tools = macStartedFrom('/Volumes/Kiroa/Kiroa.app')
})
afterEach(() => rmSync(home, { recursive: true }))

/** A Mac whose user may not write to the system's Applications folder, with the app's disk image mounted. */
function macStartedFrom(bundlePath: string): SystemTools {
  return {
    executablePath: `${bundlePath}/Contents/MacOS/Kiroa`,
    run: vi.fn<SystemTools['run']>(async (program, args) => {
      // Any program but mount is taken for ditto, whose third argument is the path to copy to.
      if (program === '/sbin/mount') return mountTable
      copyNewBundleTo(args[2]!)
      return ''
    }),
    startDetached: vi.fn<SystemTools['startDetached']>(),
    // The original behind the translocated path is not on the disk, so it has to be claimed here;
    // other paths are really looked up.
    exists: (path) => path === '/Volumes/Kiroa on 2/Kiroa.app' || existsSync(path),
    // Sends the install to the Applications folder in the temporary home, so the system's own is
    // never written to.
    canWrite: () => false,
    // Fits /Volumes/Kiroa and /Volumes/Kiroa on 2, but not /Volumes/Backup, which counts as
    // writable.
    isReadOnlyVolume: (path) => /^\/Volumes\/Kiroa[^/]*$/.test(path)
  }
}

function copyNewBundleTo(path: string): void {
  // Not recursive on purpose of the check: it throws when the folder around it is missing or the
  // path already exists, so the install must have made the one and cleared the other.
  mkdirSync(path)
  writeFileSync(join(path, 'version'), 'new')
}

function installOldCopy(): void {
  mkdirSync(join(applications, 'Kiroa.app'), { recursive: true })
  writeFileSync(join(applications, 'Kiroa.app', 'version'), 'old')
}

const installedVersion = (): string => readFileSync(join(applications, 'Kiroa.app', 'version'), 'utf8')

describe('moveToApplications', () => {
  it('copies the app, hands over to the relaunch script and quits', async () => {
    expect(await moveToApplications(dialogs, tools)).toBe(true)
    expect(installedVersion()).toBe('new')
    // Neither the staging folder nor a replaced copy may remain beside the app.
    expect(readdirSync(applications)).toEqual(['Kiroa.app'])
    expect(tools.run).toHaveBeenCalledWith('/usr/bin/ditto', [
      '--noqtn',
      '/Volumes/Kiroa/Kiroa.app',
      join(applications, 'Kiroa.app.installing')
    ])
    // The relaunch script takes its values last, in this order: the process to wait for, the
    // installed copy, the volume to eject and the bundle that was launched.
    const relaunch = [String(process.pid), join(applications, 'Kiroa.app'), '/Volumes/Kiroa', '/Volumes/Kiroa/Kiroa.app']
    expect(vi.mocked(tools.startDetached).mock.calls[0]![1].slice(-4)).toEqual(relaunch)
    expect(quit).toHaveBeenCalledOnce()
    // On success the window stays up until the app quits.
    expect(window.destroy).not.toHaveBeenCalled()
    expect(dialogs.showMessageBox).not.toHaveBeenCalled()
  })

  it('finds the disk image of a translocated app through the mount table', async () => {
    tools = macStartedFrom(translocated)
    expect(await moveToApplications(dialogs, tools)).toBe(true)
    expect(tools.run).toHaveBeenCalledWith('/usr/bin/ditto', ['--noqtn', '/Volumes/Kiroa on 2/Kiroa.app', expect.any(String)])
    // The volume comes from the original path, while the launched bundle stays the translocated
    // one, as that is the path the app runs from.
    expect(vi.mocked(tools.startDetached).mock.calls[0]![1].slice(-2)).toEqual(['/Volumes/Kiroa on 2', translocated])
  })

  it('replaces an older copy and what an earlier try left behind', async () => {
    installOldCopy()
    // A staging folder left from before would make the mkdir in copyNewBundleTo throw if it were
    // not removed first.
    cpSync(join(applications, 'Kiroa.app'), join(applications, 'Kiroa.app.installing'), { recursive: true })
    expect(await moveToApplications(dialogs, tools)).toBe(true)
    expect(installedVersion()).toBe('new')
    expect(readdirSync(applications)).toEqual(['Kiroa.app'])
  })

  // The two cases fail at different depths. When ditto rejects, the older copy has not been
  // touched yet. When ditto resolves but wrote nothing, the older copy has already been moved
  // aside by the time the staging folder turns out to be missing, so it has to be moved back.
  it.each([
    ['the copy cannot be made', () => vi.mocked(tools.run).mockRejectedValue(new Error('ditto: No space left'))],
    ['the copy cannot be moved into place', () => vi.mocked(tools.run).mockResolvedValue('')]
  ])('keeps the older copy and explains the way by hand when %s', async (_, breakIt) => {
    installOldCopy()
    breakIt()
    expect(await moveToApplications(dialogs, tools)).toBe(false)
    expect(installedVersion()).toBe('old')
    expect(readdirSync(applications)).toEqual(['Kiroa.app'])
    expect(warn).toHaveBeenCalledWith('Install from disk image failed', expect.any(Error))
    expect(window.destroy).toHaveBeenCalledOnce()
    expect(dialogs.showMessageBox).toHaveBeenCalledWith(expect.objectContaining({ message: `Couldn't move ${app.name} to Applications` }))
    expect(tools.startDetached).not.toHaveBeenCalled()
    expect(quit).not.toHaveBeenCalled()
  })

  // Here the copy itself succeeds and only the last step fails. The answer must still be false,
  // without a quit, and the rejected dialog must end as a warning.
  it('goes on when the relaunch cannot be started and even the dialog fails', async () => {
    vi.mocked(tools.startDetached).mockRejectedValue(new Error('no shell'))
    dialogs.showMessageBox.mockRejectedValue(new Error('no window'))
    expect(await moveToApplications(dialogs, tools)).toBe(false)
    expect(warn).toHaveBeenCalledWith('Manual install dialog failed', expect.any(Error))
    expect(quit).not.toHaveBeenCalled()
  })

  it('leaves an app alone that does not run from a read-only disk image', async () => {
    // The first two lie in an Applications folder, the third on a volume that is not read-only,
    // the last on no volume.
    for (const path of ['/Applications/Kiroa.app', join(applications, 'Kiroa.app'), '/Volumes/Backup/Kiroa.app', '/Users/ann/Kiroa.app'])
      expect(await moveToApplications(dialogs, macStartedFrom(path))).toBe(false)

    tools = macStartedFrom(translocated)
    // With no nullfs line the path stays translocated, and as it does not begin with /Volumes/ the
    // app is left where it is.
    vi.mocked(tools.run).mockResolvedValueOnce('/dev/disk3s1 on / (apfs)')
    expect(await moveToApplications(dialogs, tools)).toBe(false)
    expect(warn).toHaveBeenCalledWith('No nullfs mount found for translocated bundle %s', translocated)
    // A failing mount command is caught before the window opens, so the user sees nothing of it.
    vi.mocked(tools.run).mockRejectedValueOnce(new Error('mount failed'))
    expect(await moveToApplications(dialogs, tools)).toBe(false)
    expect(warn).toHaveBeenCalledWith('Could not resolve the launch location', expect.any(Error))
    expect(dialogs.openFixedWindow).not.toHaveBeenCalled()
  })
})

// Goes through the outer function, which answers before it imports the install modules.
it('does nothing in a build that runs from its sources', async () => {
  expect(await moveToApplicationsIfLaunchedFromDiskImage(dialogs)).toBe(false)
  expect(dialogs.openFixedWindow).not.toHaveBeenCalled()
})
