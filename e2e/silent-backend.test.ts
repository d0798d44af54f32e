/*
 * Checks what the app shows and keeps while the backend leaves a request without an answer.
 * `misbehave` silences the requests named by a part of their address, and a call with nothing ends
 * that, after which the pending work is expected to go through. The tests share one app and must
 * run in order: the recording that the first leaves running is the meeting that the second renames
 * and the third deletes.
 */
import { expect, it } from 'vitest'
import { openHomePage } from './support/open-home-page.ts'
import { eventually } from './support/running-app.ts'
import { startSignedInApp } from './support/signed-in-app.ts'

const { backend, page } = await startSignedInApp()

const isRecording = () => page.evaluate(async () => (await window.desktopBridge.recording.getState()).isRecording)
/**
 * Stops at a question mark, so "meetings/abc?x=1" gives "abc". It throws when the page is not at a
 * meeting.
 */
const meetingId = () => /meetings\/([^?]+)/.exec(page.url())![1]!
/**
 * Without `exact`, "Delete" would also match longer names that contain it.
 */
const press = (name: string) => page.getByRole('button', { name, exact: true }).click()
const titlesOnDevice = async () => {
  const drafts = await page.evaluate(() => window.desktopBridge.noteDraft.listUnsent())
  return drafts.map(({ title }) => title)
}
const titlesAtBackend = () =>
  backend.records
    .of('meeting')
    .all()
    .map(({ title }) => title)

it('says that a new note gets no answer, records it after a late one, and offers another start when that was stopped', async () => {
  backend.requestTrouble.misbehave({ _create_adhoc: 'silence' })
  await press('New note')
  await page.getByText('The recording has no connection yet').waitFor()
  backend.requestTrouble.misbehave()
  await eventually(isRecording)
  await page.getByText('The recording has no connection yet').waitFor({ state: 'hidden' })
  await press('Stop')

  await page.evaluate(() => void (location.hash = '/events'))
  backend.requestTrouble.misbehave({ _create_adhoc: 'silence' })
  await press('New note')
  // The note is still unanswered at this moment, so its late answer must not set off a recording.
  await press('Stop')
  await page.getByRole('button', { name: 'Start meeting' }).waitFor()
  expect(await isRecording()).toBe(false)
  await press('Start meeting')
  backend.requestTrouble.misbehave()
  await eventually(isRecording)
})

it('saves the newest title after one whose answer never came', async () => {
  const title = page.getByTestId('meeting-title-input')
  backend.requestTrouble.misbehave({ [`/meetings/${meetingId()}`]: 'silence' })
  // "Lost" is the request that hangs. "Passed over" is replaced by "Kept" during the wait, so it
  // must not turn up at the backend.
  for (const text of ['Lost', 'Passed over', 'Kept']) {
    await title.fill(text)
    await title.press('Enter')
  }
  const failure = page.getByText('Failed to update title')
  // The device has it before the backend has answered, as whoever quits now would want.
  await eventually(async () => (await titlesOnDevice()).includes('Kept'))
  // `count` doesn't wait, which shows that the draft was on the device before the failure was
  // reported.
  expect(await failure.count()).toBe(0)
  await failure.waitFor()
  expect(await title.inputValue()).toBe('Kept')
  backend.requestTrouble.misbehave()
  await expect.poll(titlesAtBackend).toContain('Kept')
  expect(titlesAtBackend()).not.toContain('Passed over')
})

it('says that a deletion got no answer, lets go of its dialog, and takes the deletion in when it comes after all', async () => {
  await press('Stop')
  const id = meetingId()
  const isThere = () => backend.records.of('meeting').get(id) !== undefined
  backend.requestTrouble.misbehave({ _delete: 'silence' })
  await press('More meeting actions')
  await page.getByRole('menuitem', { name: 'Delete meeting' }).click()
  await press('Delete')
  await page.getByText('The meeting may still be deleted').waitFor()
  await press('Cancel')
  expect([isThere(), meetingId()]).toEqual([true, id])

  backend.requestTrouble.misbehave()
  // Nothing is clicked here: the page has to leave the deleted meeting by itself.
  await eventually(() => !page.url().includes(id))
  expect(isThere()).toBe(false)
  await openHomePage(page)
  // An empty page would also have no "Kept", so the count means something only once the list's
  // heading is there.
  await page.getByRole('heading', { name: 'Past meetings' }).waitFor()
  expect(await page.getByText('Kept', { exact: true }).count()).toBe(0)
})
