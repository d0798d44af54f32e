import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Page } from 'playwright-core'
import { expect, it, onTestFinished } from 'vitest'
import { MessagesFile } from '#native/messages/test-support/messages-file.ts'
import { addSampleMessages, HANDLES } from '#native/messages/test-support/sample-messages.ts'
import { startBackend } from '../../backend/start-backend.ts'
import { accessibilityFaults } from '../support/accessibility.ts'
import { environmentOf } from '../support/environment-of.ts'
import { openHomePage } from '../support/open-home-page.ts'
import { eventually, RunningApp } from '../support/running-app.ts'
import { signedInHome } from '../support/signed-in-home.ts'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })
const rowOf = (page: Page, name: string) =>
  page.getByRole('list', { name: 'Conversations' }).getByRole('listitem').filter({ hasText: name })

it('leads from the checklist to imported messages, and sends only what the page says', async () => {
  const backend = await startBackend()
  onTestFinished(() => backend.close())
  backend.featureFlags.set({ 'desktop-meeting-video-recording-voct2026': false })
  const home = signedInHome(backend)
  const userId = backend.records.of('user').all()[0]!.id
  const sentOf = (handle: string) => backend.texts.messagesOf(userId).filter((text) => text.counterparty_handle === handle).length
  const database = join(home, 'chat.db')
  const environment = {
    ...environmentOf(backend),
    KIROA_HOST_PLATFORM: 'darwin',
    KIROA_MESSAGES_DB: database,
    KIROA_PERMISSIONS: '{"microphone":"not-determined","screenRecording":"granted"}'
  }
  const app = new RunningApp({ home, environment })
  // The app that the restart leaves is no child of the test.
  onTestFinished(async () => {
    await new RunningApp({ home, environment, args: ['--kiroa-task=quit'] }).exited
  })
  let page = await app.mainPage()

  // Onboarding offers the setup. There is no access yet, and macOS gives it only with a restart.
  // What follows the permissions depends on the flags, which have come by then.
  await app.says('Speaker identification flags set (enabled=true')
  await button(page, 'Enable microphone').click()
  await button(page, 'Continue').click()
  await button(page, 'Start setup').click()
  await button(page, 'Open System Settings').click()
  await button(page, 'Kiroa isn’t in the list? Show Kiroa in Finder').click()
  await page.getByText('Add it with the + button.').waitFor()
  expect(await accessibilityFaults(page, 'Setting text sync up')).toEqual([])
  const messages = new MessagesFile(database)
  onTestFinished(() => messages.close())
  addSampleMessages(messages)
  await button(page, 'Restart Kiroa').click()
  await app.exited
  page = await app.mainPage()
  await page.setViewportSize({ width: 820, height: 520 })

  // It goes on in the settings and connects by itself, in the smallest window with the choice in view.
  await page.getByRole('heading', { name: 'iMessage', level: 1 }).waitFor()
  await page.getByRole('switch', { name: 'Sync texts with Kofi Mensah' }).waitFor()
  await expect.poll(async () => (await page.locator('[aria-current=step]').boundingBox())!.y).toBeLessThan(200)
  await page.setViewportSize({ width: 1200, height: 800 })
  // Nothing is sent before the choice is ended.
  expect(await accessibilityFaults(page, 'Choosing chats')).toEqual([])
  await page.getByRole('switch', { name: 'Sync texts with Kofi Mensah' }).click()
  await page.getByText('Include earlier messages').click()
  expect(await accessibilityFaults(page, 'Turning a chat on')).toEqual([])
  await button(page, 'Turn on').click()
  await page.getByRole('switch', { name: 'Sync texts with Kofi Mensah', checked: true }).waitFor()
  expect(backend.texts.messagesOf(userId)).toEqual([])
  await button(page, 'Start syncing').click()
  await page.getByText('Connected on this Mac').waitFor()
  await eventually(() => sentOf(HANDLES.kofi) === 3)

  // An import is canceled on its way.
  await button(page, 'Show conversations').click()
  await rowOf(page, 'Kofi Mensah').getByText('Imported ·').waitFor()
  await page.getByText('Dana Whitlock').click()
  await page.getByText('Ines Carvalho').click({ modifiers: ['Shift'] })
  await page.getByRole('checkbox', { name: 'Helen Marsh', checked: true }).click()
  const release = backend.texts.hold(/batches$/, { afterWork: true })
  await button(page, 'Import 2 conversations').click()
  const turnedOn = page.getByRole('alertdialog').getByRole('listitem')
  await expect.poll(() => turnedOn.allTextContents()).toEqual(['Dana Whitlock', 'Ines Carvalho'])
  expect(await accessibilityFaults(page, 'Importing conversations that are off')).toEqual([])
  await page.getByRole('alertdialog').getByRole('button', { name: 'Import 2 conversations' }).click()
  await page.getByText('Importing… · conversation 1 of 2').waitFor()
  await eventually(() => sentOf(HANDLES.dana) > 0)
  // The question has a button of that name, too, until it has faded away.
  await page.getByRole('alertdialog').waitFor({ state: 'detached' })
  await button(page, 'Cancel').click()
  await rowOf(page, 'Dana Whitlock').getByText('Import canceled').waitFor()
  release()
  await page.getByText('Import canceled · Imported 50 messages from 1 conversation').waitFor()
  expect([sentOf(HANDLES.dana), sentOf(HANDLES.ines)]).toEqual([50, 0])

  // Done again, it brings the rest.
  await button(page, 'Import 2 conversations').click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Import 2 conversations' }).click()
  await page.getByText('Imported 73 messages from 2 conversations').waitFor()
  expect([sentOf(HANDLES.dana), sentOf(HANDLES.ines)]).toEqual([120, 3])
  const panel = page.getByRole('region', { name: 'Imported messages with Dana Whitlock' })
  const newest = panel.getByText('You will have it by Thursday.')
  const distanceFromEnd = async () => (await panel.boundingBox())!.y + (await panel.boundingBox())!.height - (await newest.boundingBox())!.y
  await expect.poll(distanceFromEnd).toSatisfy((distance: number) => distance > 0 && distance < 60)
  const shownBefore = await panel.getByRole('listitem').count()
  await panel.getByRole('button', { name: 'Load earlier messages' }).click()
  await expect.poll(() => panel.getByRole('listitem').count()).toBeGreaterThan(shownBefore)
  expect(await distanceFromEnd()).toSatisfy((distance: number) => distance > 0 && distance < 60)

  // A contact writes whose chat is off. The first look at a chat only notes where it stands, so she writes until she is noticed.
  const question = page.getByRole('region', { name: 'Sync texts with Helen Marsh?' })
  await expect.poll(() => (messages.addMessage(HANDLES.helen, 'Are you there?'), question.isVisible()), { interval: 2_000 }).toBe(true)
  expect(sentOf(HANDLES.helen)).toBe(0)
  expect(await accessibilityFaults(page, 'Conversations, messages and a question')).toEqual([])
  await question.getByText('Include earlier messages').click()
  await question.getByRole('button', { name: 'Sync', exact: true }).click()
  await question.waitFor({ state: 'detached' })
  await page.getByRole('switch', { name: 'Sync texts with Helen Marsh', checked: true }).waitFor()
  await rowOf(page, 'Helen Marsh').getByText('Imported ·').waitFor()

  // Automatic sync takes everybody but those who are excluded.
  await page.getByRole('switch', { name: 'Sync all CRM contacts automatically' }).click()
  expect(await accessibilityFaults(page, 'Turning automatic sync on')).toEqual([])
  await button(page, 'Turn on automatic sync').click()
  await rowOf(page, 'Rob Tanner').getByText('Syncing').waitFor()
  await button(page, 'Exclude a contact or list').click()
  await page.getByPlaceholder('Search contacts...').fill('ines')
  await page.getByRole('option', { name: /Ines Carvalho/ }).waitFor()
  expect(await accessibilityFaults(page, 'Excluding a contact')).toEqual([])
  await page.getByRole('option', { name: /Ines Carvalho/ }).click()
  await rowOf(page, 'Ines Carvalho').getByText('Excluded', { exact: true }).waitFor()
  await button(page, 'Exclude a contact or list').click()
  await page.getByRole('dialog').getByText('List', { exact: true }).click()
  await page.getByRole('option', { name: 'Trade fair, spring' }).click()
  await rowOf(page, 'Rob Tanner').getByText('You’ve excluded this contact').waitFor()
  await button(page, 'Stop excluding Ines Carvalho').click()
  await page.getByRole('status').filter({ hasText: 'Stopped excluding Ines Carvalho.' }).getByRole('button', { name: 'Undo' }).click()
  await button(page, 'Stop excluding Ines Carvalho').waitFor()

  // Once disconnected, it stays so, and the window offers the setup again.
  await button(page, 'Disconnect').click()
  expect(await accessibilityFaults(page, 'Disconnecting')).toEqual([])
  await page.getByRole('alertdialog').getByRole('button', { name: 'Disconnect' }).click()
  await button(page, 'Connect').waitFor()
  await button(page, 'Back to Kiroa').click()
  await page.getByRole('region', { name: 'Set up iMessage' }).getByText('Sync your iMessage texts').waitFor()
  await page.getByRole('region', { name: 'Set up iMessage' }).getByRole('button', { name: 'Dismiss' }).click()
  await page.getByRole('link', { name: 'Set up iMessage' }).waitFor()
  const writers = new Set(backend.texts.messagesOf(userId).map(({ counterparty_handle }) => counterparty_handle))
  expect(writers).toEqual(new Set([HANDLES.kofi, HANDLES.dana, HANDLES.ines, HANDLES.helen]))
})

it('neither shows nor loads any of it in the Windows edition', async () => {
  const backend = await startBackend()
  onTestFinished(() => backend.close())
  const app = new RunningApp({ home: signedInHome(backend), environment: environmentOf(backend) })
  onTestFinished(async () => {
    await app.quit()
  })
  const page = await app.mainPage()
  await openHomePage(page)
  const scripts: string[] = []
  page.on('request', (request) => {
    if (request.url().endsWith('.js')) scripts.push(join('dist/pages', new URL(request.url()).pathname))
  })
  await page.reload()
  await button(page, 'Start now').first().waitFor()
  expect(await page.getByText('iMessage').count()).toBe(0)
  await page.evaluate(() => void (location.hash = '/settings/permissions'))
  await page.getByText('Required to record').waitFor()
  expect(await page.getByText('iMessage').count()).toBe(0)
  const loaded = scripts.map((file) => readFileSync(file, 'utf8')).join()
  expect(['Required to record', '.imessage.'].map((words) => loaded.includes(words))).toEqual([true, false])
})
