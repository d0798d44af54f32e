/*
 * Runs the app twice on one home and checks what the second run finds after the first has ended.
 * In one test the first run quits while a page still has a draft and a title to save; in the other
 * it is crashed while a browser is starting. Both runs of a test must use the same home, since
 * what is kept passes through it, while the backend serves both tests.
 */
import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { findBrowserProgram } from '#native/shell/browser-program.ts'
import { startBackend } from '../backend/start-backend.ts'
import { openHomePage } from './support/open-home-page.ts'
import { openMeeting, planMeeting } from './support/planned-meeting.ts'
import { eventually, RunningApp, userDataIn } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
afterAll(() => backend.close())

it('lets the page keep the last words of a note and a title', async () => {
  const home = signedInHome(backend)
  const start = () => new RunningApp({ home, environment: { KIROA_WEBAPP_URL: backend.origin } })
  const meetingId = planMeeting(backend, 'Tidewell')
  backend.records.of('meeting').change(meetingId, { origin_platform: 'DESKTOP' })

  const first = start()
  const page = await first.mainPage()
  const key = await page.evaluate(async () => {
    const { auth, noteDraft } = window.desktopBridge
    const { orgId, userId: ownerId } = (await auth.getSession())!
    const note = { version: 1, orgId, ownerId, draftId: 'd1', createdAt: 1, updatedAt: 1, yjsStateBase64: '' } as const
    // The save begins only as the page unloads, so the second run can find this draft only if
    // quitting lets that late call finish.
    addEventListener('beforeunload', () => void noteDraft.save({ ...note, title: 'Last words' }))
    return { orgId, ownerId, draftId: 'd1' }
  })
  await openHomePage(page)
  await openMeeting(page, meetingId)
  await page.getByRole('textbox', { name: 'Meeting title' }).fill('Tidewell: prices')
  expect(await first.quit()).toBe(0)
  expect(backend.records.of('meeting').get(meetingId)?.title).toBe('Tidewell: prices')

  const second = start()
  const draft = await (await second.mainPage()).evaluate((draftKey) => window.desktopBridge.noteDraft.load(draftKey), key)
  expect(draft?.title).toBe('Last words')
  expect(await second.quit()).toBe(0)
})

it('opens its window after a crash that came while it was opening another one', async () => {
  const home = signedInHome(backend)
  const [browser, opening, next] = ['chromium', 'opening', 'next'].map((name) => join(home, name)) as [string, string, string]
  const lock = join(userDataIn(home), 'browser', 'SingletonLock')
  // The other window's start goes on when the next browser starts, which waits until the former has become one or is gone.
  const script = `#!/bin/sh
    case "$*" in
      *--remote-debugging-pipe*) if [ -e ${opening} ]; then
        touch ${next}
        while [ -e /proc/$(cat ${opening})/exe ] && ! [ -L '${lock}' ]; do sleep 0.05; done
      fi;;
      *) echo $$ >${opening}; until [ -e ${next} ]; do sleep 0.05; done;;
    esac
    exec ${findBrowserProgram()} "$@"`
  // The script writes its own process id to `opening`, and `exec` keeps that id for the browser
  // that replaces it. A start with the debugging pipe that finds this file creates `next`, which
  // releases the waiting script, and then waits for the lock or for the end of that process. `-L`
  // tests the link itself, which need not point to an existing file.
  writeFileSync(browser, script, { mode: 0o755 })
  const start = () => new RunningApp({ home, environment: { KIROA_WEBAPP_URL: backend.origin, KIROA_BROWSER: browser } })

  const first = start()
  // Out of sight, the one for the next notice.
  await eventually(() => existsSync(opening))
  // The file exists by now, so the crash comes while the script is still waiting.
  await first.crash()
  const second = start()
  await second.says('"complete":true')
  expect(await second.quit()).toBe(0)
})
