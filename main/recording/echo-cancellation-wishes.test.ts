/*
 * Loads the wishes module three times over one temporary user data folder, each time as a newly
 * started app would, and waits for the settings to be saved between the starts.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'

const userData = mkdtempSync(join(tmpdir(), 'echo-cancellation-'))

async function startApp() {
  // Without this the later imports would return the module already loaded, its `wishes` still in
  // memory.
  vi.resetModules()
  const { app } = await import('#native/shell/app.ts')
  app.setPath('userData', userData)
  const { settings } = await import('../core/storage.ts')
  return { ...(await import('./echo-cancellation-wishes.ts')), quit: () => settings().whenSaved() }
}

it('holds what the page wished last until it tells anew, though not for another user', async () => {
  const first = await startApp()
  first.setEchoCancellationWish('echoCancellation', true)
  await first.quit()

  const second = await startApp()
  expect(second.getEchoCancellationWishes()).toMatchObject({ echoCancellation: true, echoCancellationStockConfig: false })
  second.resetEchoCancellationForSession()
  await second.quit()
  expect((await startApp()).getEchoCancellationWishes().echoCancellation).toBe(false)
})
