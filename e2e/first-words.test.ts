import { setTimeout as pause } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { eventually } from './support/running-app.ts'
import { startSignedInApp } from './support/signed-in-app.ts'
import { reads } from './support/spoken-text.ts'

const { backend, sound, page } = await startSignedInApp()

/** Begins a new note and speaks at once, while the backend keeps the app waiting. Answers with what is saved of that. */
async function speakIntoNewNote(text: string, slowRequest: string): Promise<{ text: string; startMs: number }> {
  const sessions = () => backend.records.of('local_session').all()
  const earlier = sessions().length
  const speech = await sound.speech(text)
  backend.requestTrouble.misbehave({ [slowRequest]: 'silence' })
  await page.getByRole('button', { name: 'New note', exact: true }).click()
  await Promise.all([sound.play(speech, 'room'), pause(3000)])
  await expect.poll(() => backend.requestTrouble.count).toBe(1)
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
