/*
 * Signs in through a real browser although the default one is a script that refuses. The home
 * folder is filled first, with the refusing browser, a script that starts the installed one, and
 * the profile it will use; then the app starts, and the test steers that browser from outside
 * until its link has led back into the app.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { afterAll, expect, it, onTestFinished } from 'vitest'
import { findBrowserProgram } from '#native/shell/browser-program.ts'
import { startBackend } from '../backend/start-backend.ts'
import { connectToBrowser, eventually, newHome, RunningApp, userDataIn } from './support/running-app.ts'

const backend = await startBackend()
afterAll(() => backend.close())

/**
 * The mode makes the two scripts executable, without which neither could be started as a browser.
 */
function write(path: string, text: string): string {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text, { mode: 0o755 })
  return path
}

it('signs in where the default browser refuses to start, from a folder with a space in its name', async () => {
  const home = newHome()
  const folder = join(home, "Ann's apps")
  symlinkSync(resolve('dist'), folder)
  const refusing = write(join(home, 'refusing'), '#!/bin/sh\necho "Not as this user." >&2\nexit 1\n')
  write(join(home, 'data/applications/refusing.desktop'), `[Desktop Entry]\nType=Application\nName=Refusing\nExec=${refusing} %u\n`)
  write(join(home, 'config/mimeapps.list'), '[Default Applications]\nx-scheme-handler/http=refusing.desktop\n')
  // The installed browser, with a port for the test, and with the person's yes to its question whether the site may open the app.
  const installed = write(join(home, 'installed'), `#!/bin/sh\nexec ${findBrowserProgram()} --remote-debugging-port=0 "$@"\n`)
  // The profile is written before the app starts, since a browser reads its preferences when it
  // starts.
  const profile = join(userDataIn(home), 'browser-for-links')
  const agreed = { protocol_handler: { allowed_origin_protocol_pairs: { [backend.origin]: { 'kiroa-desktop': true } } } }
  write(join(profile, 'Default/Preferences'), JSON.stringify(agreed))

  const app = new RunningApp({ home, folder, environment: { KIROA_WEBAPP_URL: backend.origin, KIROA_BROWSER: installed } })
  const page = await app.mainPage()
  await page.getByRole('button', { name: 'Sign in via browser' }).click()
  const browser = await connectToBrowser(profile)
  // The browser is a program of its own, so it is closed here and not left to the app's end.
  onTestFinished(async () => {
    const session = await browser.newBrowserCDPSession()
    await session.send('Browser.close')
  })
  const signInPage = await eventually(() =>
    browser
      .contexts()[0]
      ?.pages()
      .find((tab) => tab.url().includes('/desktop-auth'))
  )
  await signInPage.getByRole('link', { name: 'Open Kiroa' }).click()
  await page.waitForURL(({ hash }) => hash !== '#/login')
  expect(await app.quit()).toBe(0)
  // Shows that the refusing browser was really tried before the installed one.
  expect(app.log).toContain('Not as this user.')
})
