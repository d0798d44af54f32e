/*
 * Runs a copy of the built app against a local release server until a published version has
 * replaced it. The download needs no user; the tray menu then brings up the question, which Return
 * answers. Two things prove the change: a file written by the new version's script, and the old
 * process ending with code 0.
 */
import { copyFileSync, cpSync, existsSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { startReleaseServer } from '#native/updates/test-support/release-server.ts'
import { pressKeys, windowTitles } from './support/desktop.ts'
import { eventually, newHome, RunningApp } from './support/running-app.ts'
import { startTrayPanel } from './support/tray-panel.ts'

it('as an installed app, downloads a release by itself and starts it when the user agrees', async () => {
  const [server, panel, home] = [await startReleaseServer(), await startTrayPanel(), newHome()]
  const [folder, sign] = [join(home, 'app'), join(home, 'new-version-ran')]
  // cpSync throws on a socket, so any in dist are left out.
  cpSync('dist', folder, { recursive: true, filter: (path) => !path.endsWith('.sock') })
  copyFileSync('build/icon.ico', join(folder, 'tray.ico'))
  server.publish('99.0.0', { script: `require('node:fs').writeFileSync(${JSON.stringify(sign)}, '')` })
  await panel.appear()
  const feed = { KIROA_UPDATE_FEED_URL: server.feedUrl, KIROA_UPDATE_PUBLIC_KEY: server.publicKey }
  const app = new RunningApp({ home, folder, environment: { ...panel.environment, ...feed, BUILD_PACKAGED: 'true' } })
  // Registered before the first wait, so a failure cleans up too; the app quits before its folder
  // goes.
  onTestFinished(async () => {
    await app.quit()
    server.close()
    panel.close()
    rmSync(folder, { recursive: true })
  })

  await eventually(() => existsSync(join(app.userData, 'logs', 'main.log')) && app.log.includes('Update downloaded'))
  await panel.choose('Check for updates…')
  await eventually(() => windowTitles().length === 2)
  // Return is pressed again on each try until the file is there.
  await eventually(() => existsSync(sign) || pressKeys('Return'))
  expect(await app.exited).toBe(0)
  expect(app.log).toContain('App cleanup complete; handing off update restart')
})
