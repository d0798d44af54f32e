import { join } from 'node:path'
import { expect, it, onTestFinished } from 'vitest'
import { MessagesFile } from '#native/messages/test-support/messages-file.ts'
import { addSampleMessages, HANDLES } from '#native/messages/test-support/sample-messages.ts'
import { rawHandle } from '#shared/texts/handles.ts'
import { startBackend } from '../../backend/start-backend.ts'
import { environmentOf } from '../support/environment-of.ts'
import { eventually, RunningApp } from '../support/running-app.ts'
import { signedInHome } from '../support/signed-in-home.ts'

it('as the built app, restarts on request in mid-import, finishes it, and tells no outside service a text or a handle', async () => {
  const backend = await startBackend()
  const home = signedInHome(backend)
  const messages = new MessagesFile(join(home, 'chat.db'))
  addSampleMessages(messages)
  messages.close()
  const environment = { ...environmentOf(backend), KIROA_HOST_PLATFORM: 'darwin', KIROA_MESSAGES_DB: join(home, 'chat.db') }
  const app = new RunningApp({ home, environment })
  // The app that is started again is no child of the test.
  const quit = () => new RunningApp({ home, environment, args: ['--kiroa-task=quit'] }).exited
  onTestFinished(() => quit().then(() => backend.close()))
  const stored = () => backend.records.of('imessage_message').all()

  const release = backend.texts.hold(/batches/, { afterWork: true })
  const page = await app.mainPage()
  await page.waitForFunction(() => 'desktopBridge' in window)
  await page.evaluate(async (handle) => {
    const { imessage } = window.desktopBridge
    await imessage.connect()
    await imessage.verifyDevice()
    const connectionId = (await imessage.startSync()).connectionId!
    await imessage.enableChat(connectionId, 0, handle, 'include_earlier')
    // Refused as stale, which makes an error report.
    await imessage.disableChat(connectionId, 0, handle).catch(() => {})
    await imessage.queueHistoryImport({ handle, syncHandle: handle.value, chatId: null })
  }, rawHandle(HANDLES.dana))
  await eventually(() => stored().length === 50)
  await page.evaluate(() => void window.desktopBridge.imessage.restartApp())
  expect(await app.exited).toBe(0)
  release()

  await eventually(() => backend.records.of('imessage_history_import').all()[0]?.status === 'completed')
  expect(stored()).toHaveLength(120)
  await quit()
  await eventually(() => app.log.split('App shutdown cleanup complete').length === 3)
  const { events, monitoring, errorReports, logs } = backend.received
  const told = JSON.stringify([app.output, app.log, events, monitoring, errorReports, logs])
  expect(JSON.stringify(errorReports)).toContain('disable_chat (409')
  expect(JSON.stringify(logs)).toContain('Generated new iMessage device key')
  expect(told).not.toMatch(/Pilot day|2025550/)
})
