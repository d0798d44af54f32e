/*
 * Follows one recorded call from the first insight card to the generated notes, and then looks at
 * a past meeting. Sentences played through the speakers must turn into cards and feed items, first
 * with the insight room connected and then with it cut. The checks go back and forth between the
 * page and the backend's records, and each step builds on the cards that the steps before it have
 * left.
 */
import { afterAll, expect, it, vi } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { startBackend } from '../backend/start-backend.ts'
import { stableId } from '../backend/team/stable-id.ts'
import { addressesOf } from './support/environment-of.ts'
import { openHomePage } from './support/open-home-page.ts'
import { openMeeting } from './support/planned-meeting.ts'
import { recordSoundOnly } from './support/record-sound-only.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'

const backend = await startBackend()
const sound = await VirtualSound.start()
afterAll(() => Promise.all([backend.close(), sound.stop()]))
const { records, insightAgents, insightRooms } = backend

it('follows a call into its checklist and feed, also without the room, and ends with the view that a colleague has', async () => {
  const environment = { ...addressesOf(backend), ...sound.environment }
  const app = new RunningApp({ home: signedInHome(backend), environment })
  const page = await app.mainPage()
  // The name is used as a regular expression, so a pattern such as `Confirmed Budget.*18,000
  // euros` works as well as plain words. The second condition keeps out buttons without a pressed
  // state.
  const card = (name: string) => page.getByRole('button', { name: new RegExp(name) }).and(page.locator('[aria-pressed]'))
  await openHomePage(page)
  await page.getByRole('button', { name: 'New note', exact: true }).click()
  await page.getByText('Live insights', { exact: true }).click()
  await card('Missing Budget').waitFor()
  // Speech played before the system audio flows could be missed, so the first sentence waits for
  // this.
  await eventually(() =>
    page.evaluate(async () => (await window.desktopBridge.recording.getDiagnostics()).audioCapture?.systemAudio.flowing)
  )
  await recordSoundOnly(page)
  await eventually(() => insightRooms.visitorCount === 1)
  // Looked up at each call, because the capture is not yet on the record when the recording
  // begins.
  const session = () => records.of('local_session').all()[0]!

  await sound.say('We have a budget of fifty thousand dollars.', 'speakers')
  await card('Confirmed Budget').waitFor()
  const quote = page.getByRole('region', { name: 'Budget' }).getByRole('listitem')
  // The quote has to end in a time such as `0:07`.
  expect(await quote.textContent()).toMatch(/budget of fifty thousand.*\d:\d\d$/)

  // The room stays cut from here on, so the cards for the next two sentences have to reach the
  // page without it.
  insightRooms.misbehave({ cut: true })
  await sound.say('Can you tell me more about the security of your product?', 'speakers')
  await card('1 open').waitFor()
  await sound.say('I think the price is too high for us.', 'speakers')
  await card('2 open').click()

  // A colleague's two reviews reach the backend just before the user's.
  const [question, objection] = ['question', 'objection'].map((slot) =>
    records.of('insight_item').find(({ slot_key }) => slot_key === slot)!
  )
  // Only the first call is replaced. The two calls inside go through the spy again, find the
  // replacement used up and reach the real method. The user's own arguments are passed on last,
  // when the question has already been dismissed, which brings up the notice below.
  vi.spyOn(insightAgents, 'review').mockImplementationOnce((meetingId, ...review) => {
    insightAgents.review(meetingId, question!.id, 'dismiss', question!.version)
    insightAgents.review(meetingId, objection!.id, 'resolve', objection!.version)
    return insightAgents.review(meetingId, ...review)
  })
  await page
    .getByRole('article', { name: /security/ })
    .getByRole('button', { name: 'Resolve' })
    .click()
  await page.getByText('This changed while you were looking at it.').waitFor()
  await page.getByRole('list', { name: 'Resolved' }).getByRole('article', { name: /price/ }).waitFor()
  await page.getByRole('button', { name: 'Dismissed 1' }).click()
  await page.getByRole('button', { name: 'Restore' }).click()
  await card('1 open').waitFor()
  // The question was dismissed by the colleague and restored by the user, so it is open again. The
  // objection keeps the colleague's decision.
  expect([question, objection].map((item) => records.of('insight_item').get(item!.id)?.review_status)).toEqual(['open', 'resolved'])

  await page.getByRole('button', { name: 'Stop' }).click()
  await page.getByText('Meeting ended').waitFor()
  await eventually(() => session().capture)
  // Three sentences were spoken, so the last number must have come at least that far.
  expect(session().capture?.last_seq).toBeGreaterThanOrEqual(3)
  await page.getByRole('button', { name: 'Generate notes' }).click()
  await page.getByRole('heading', { name: 'Key points' }).waitFor()

  const past = records
    .of('meeting')
    .find(({ title, invitee_user_id_list }) => title.startsWith('Pellworth') && invitee_user_id_list.includes(stableId('mara')))!
  await openMeeting(page, past.id)
  await page.getByText('Bakeries').first().waitFor()
  await page.getByText('Live insights', { exact: true }).click()
  await card('Confirmed Budget.*18,000 euros').waitFor()
  expect(await app.quit()).toBe(0)
})
