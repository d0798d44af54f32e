/*
 * Starts the app's recording handlers three times over one data directory, to check which flags
 * survive a restart. What the page tells in one run is saved by quit and must be in force in the
 * next before the page has said anything.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import type { Page } from '#native/shell/page.ts'

const userData = mkdtempSync(join(tmpdir(), 'remembered-flags-'))

/** Answers with what a recording would go by, and with a page that tells its flags. */
async function startApp() {
  // Drops the loaded modules, so the imports below build new ones and flags held only in memory
  // are gone. Imports at the top would survive the restart.
  vi.resetModules()
  const { app } = await import('#native/shell/app.ts')
  app.setPath('userData', userData)
  const { pageChannels } = await import('#native/shell/page-channels.ts')
  const { setCurrentMainWindow } = await import('../core/main-window/current-main-window.ts')
  const page = { on: vi.fn(), send: vi.fn() } as unknown as Page
  setCurrentMainWindow({ page } as never)
  const { registerRecordingHandlers } = await import('./recording-handlers.ts')
  await registerRecordingHandlers()
  const { settings } = await import('../core/storage.ts')
  const { getEchoCancellationWishes } = await import('./echo-cancellation-wishes.ts')
  const { speakerIdentification } = await import('../speakers/speaker-identification.ts')
  return {
    tell: (name: string, flags: unknown) => pageChannels.invoke({ page }, `recording:set-${name}`, [flags]),
    inForce: () => [getEchoCancellationWishes().echoCancellation, speakerIdentification.getConfig().zoom],
    forgetFlags: (await import('./remembered-flags.ts')).forgetFlags,
    quit: () => settings().whenSaved()
  }
}

it('has the flags of last time hold until the page tells anew, though not for another user', async () => {
  const first = await startApp()
  await first.tell('echo-cancellation-enabled', true)
  await first.tell('speaker-identification-config', { enabled: true, zoom: true, teams: true, meet: true, meetAx: false })
  // Refused flags are not stored, so the next run still finds zoom on.
  await first.tell('speaker-identification-config', { zoom: 'bad' })
  await first.quit()

  const second = await startApp()
  expect(second.inForce()).toEqual([true, true])
  await second.tell('echo-cancellation-enabled', false)
  expect(second.inForce()).toEqual([false, true])
  // Deletes the stored flags only; the third start then has nothing to take over and shows both
  // off.
  second.forgetFlags()
  await second.quit()
  expect((await startApp()).inForce()).toEqual([false, false])
})
