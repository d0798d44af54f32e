import { setTimeout as pause } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { eventually } from './support/running-app.ts'
import { startSignedInApp } from './support/signed-in-app.ts'
import { reads } from './support/spoken-text.ts'

const { backend, sound, page } = await startSignedInApp()

/** Begins a new note and speaks as soon as anybody listens, while the backend keeps the app waiting. Answers with what is saved of that. */
async function speakIntoNewNote(text: string, slowRequest: string): Promise<string> {
  const sessions = () => backend.records.of('local_session').all()
  const earlier = sessions().length
  const speech = await sound.speech(text)
  backend.requestTrouble.misbehave({ [slowRequest]: 'silence' })
  const pressedAt = Date.now()
  await page.getByRole('button', { name: 'New note', exact: true }).click()
  await eventually(() => sound.isRecorded())
  await sound.play(speech, 'room')
  const saidWithinMs = Date.now() - pressedAt
  await pause(3000)
  await expect.poll(() => backend.requestTrouble.count).toBe(1)
  backend.requestTrouble.misbehave()
  const [session, sentence] = await eventually(() => {
    const session = sessions()[earlier]
    const [sentence] = session ? transcriptOf(backend.records, session.meeting_id) : []
    return sentence && [session!, sentence]
  })
  expect(Date.parse(sentence.start_timestamp) - Date.parse(session.started_at)).toBeLessThan(saidWithinMs)
  return sentence.text
}

it('writes down what is said from the press on, though the backend takes three seconds to make the meeting', async () => {
  const first = 'I will send you the contract on Monday morning.'
  expect(await speakIntoNewNote(first, '_create_adhoc')).toSatisfy((text: string) => reads(text, first))

  // The running recording has to be stopped before.
  await page.evaluate(() => void (location.hash = '/events'))
  const second = 'Can you tell me more about the security of your product?'
  expect(await speakIntoNewNote(second, 'local_meeting_sessions/end')).toSatisfy((text: string) => reads(text, second))
})
