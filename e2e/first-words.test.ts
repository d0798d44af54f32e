import { setTimeout as pause } from 'node:timers/promises'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend } from '../backend/start-backend.ts'
import { addressesOf } from './support/environment-of.ts'
import { openHomePage } from './support/open-home-page.ts'
import { eventually, RunningApp } from './support/running-app.ts'
import { signedInHome } from './support/signed-in-home.ts'
import { reads } from './support/spoken-text.ts'

const backend = await startBackend()
const sound = await VirtualSound.start()
let app: RunningApp
let page: Page

beforeAll(async () => {
  app = new RunningApp({ home: signedInHome(backend), environment: { ...addressesOf(backend), ...sound.environment } })
  page = await app.mainPage()
  await openHomePage(page)
})
afterAll(async () => {
  await app.quit()
  await Promise.all([backend.close(), sound.stop()])
})

/** Begins a new note and speaks at once, while the backend keeps the app waiting. Answers with what is saved of that. */
async function speakIntoNewNote(text: string, slowRequest: string): Promise<{ text: string; startMs: number }> {
  const sessions = () => backend.records.of('local_session').all()
  const earlier = sessions().length
  const speech = await sound.speech(text)
  backend.requestTrouble.misbehave({ [slowRequest]: 'silence' })
  await page.getByRole('button', { name: 'New note', exact: true }).click()
  await Promise.all([sound.play(speech, 'room'), pause(3000)])
  expect(backend.requestTrouble.count).toBe(1)
  backend.requestTrouble.misbehave()
  return await eventually(() => {
    const session = sessions()[earlier]
    const [sentence] = session ? transcriptOf(backend.records, session.meeting_id) : []
    return sentence && { text: sentence.text, startMs: Date.parse(sentence.start_timestamp) - Date.parse(session!.started_at) }
  })
}

it('writes down what is said from the press on, though the backend takes three seconds to make the meeting', async () => {
  const first = 'I will send you the contract on Monday morning.'
  const sentence = await speakIntoNewNote(first, '_create_adhoc')
  expect(sentence.text).toSatisfy((text: string) => reads(text, first))
  expect(sentence.startMs).toBeLessThan(3000)

  // The running recording has to be stopped before.
  await page.evaluate(() => void (location.hash = '/events'))
  const second = 'Can you tell me more about the security of your product?'
  const { text } = await speakIntoNewNote(second, 'local_meeting_sessions/end')
  expect(text).toSatisfy((read: string) => reads(read, second))
})
