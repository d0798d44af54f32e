/*
 * Checks which bundle is revealed and how two of the failures are reported, with the platform, the
 * packaging flag and Finder mocked.
 */
import { expect, it, vi } from 'vitest'
import { showItemInFolder } from '#native/shell/show-item-in-folder.ts'
import { revealAppBundleForFullDiskAccess } from './full-disk-access.ts'

vi.mock('#native/host/host-platform.ts', () => ({ hostPlatform: () => 'darwin' }))
vi.mock('#native/shell/show-item-in-folder.ts')
vi.mock('../../core/identity/app-identity.ts', () => ({ IS_SOURCE_MODE: false }))

it('shows the nearest bundle above the executable, and says why it could not', async () => {
  // One bundle lies inside another, so the test would notice if the search took the outer one.
  const bundlePath = '/Applications/Suite.app/Contents/Kiroa.app'
  expect(await revealAppBundleForFullDiskAccess(`${bundlePath}/Contents/MacOS/Kiroa`)).toEqual({ ok: true, bundlePath })
  expect(await revealAppBundleForFullDiskAccess('/usr/local/bin/node')).toEqual({ ok: false, reason: 'bundle-not-found' })
  // The single call shows that a path without a bundle never reaches Finder.
  expect(vi.mocked(showItemInFolder).mock.calls).toEqual([[bundlePath]])

  vi.mocked(showItemInFolder).mockRejectedValue(new Error('No Finder'))
  expect(await revealAppBundleForFullDiskAccess(bundlePath)).toEqual({ ok: false, reason: 'reveal-failed' })
})
