/*
 * Speaks into a virtual sound device while the backend leaves a request unanswered, and checks
 * that the words still end up in the saved transcript. One app, one page and one backend serve
 * both tests, in order: the second begins by stopping the recording that the first leaves running.
 */
import { setTimeout as pause } from 'node:timers/promises'
import { expect, it } from 'vitest'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { eventually } from './support/running-app.ts'
import { startSignedInApp } from './support/signed-in-app.ts'
import { misdatedMs, reads } from './support/spoken-text.ts'

const { backend, sound, page } = await startSignedInApp()

/**
 * Begins a new note and speaks as soon as anybody listens, while the backend keeps the app waiting, and once more after that. Answers
 * with what is saved of the first words.
 */
async function speakIntoNewNote(text: string, slowRequest: string): Promise<string> {
  const sessions = () => backend.records.of('local_session').all()
  // The number of sessions before the press is also the index of the one to come: with two there,
  // the new one is at [2]. This counts on all() listing them in the order they were made.
  const earlier = sessions().length
  const [speech, later] = await Promise.all([sound.speech(text), sound.speech('We would like to see the price for twenty people.')])
  backend.requestTrouble.misbehave({ [slowRequest]: 'silence' })
  const pressedAt = Date.now()
  await page.getByRole('button', { name: 'New note', exact: true }).click()
  await eventually(() => sound.isRecorded())
  await sound.play(speech, 'room')
  const saidWithinMs = Date.now() - pressedAt
  await pause(3000)
  // One request has run into the silence by now; otherwise the test would say nothing about a
  // delay.
  await expect.poll(() => backend.requestTrouble.count).toBe(1)
  backend.requestTrouble.misbehave()
  const { meeting_id, started_at } = await eventually(() => sessions()[earlier])
  const saved = (index: number) => eventually(() => transcriptOf(backend.records, meeting_id)[index])
  const first = await saved(0)
  // The first words must lie less far into the recording than the time from the press to the end
  // of the speech. If they were dated by the late answer, the pause of 3000 ms would come on top.
  expect(Date.parse(first.start_timestamp) - Date.parse(started_at)).toBeLessThan(saidWithinMs)

  const from = Date.now()
  await sound.play(later, 'room')
  const to = Date.now()
  const { start_timestamp, duration_ms } = await saved(1)
  expect(misdatedMs({ from, to }, Date.parse(start_timestamp), duration_ms)).toBeLessThan(2000)
  return first.text
}

it('writes down what is said from the press on, though the backend takes three seconds to make the meeting', async () => {
  const first = 'I will send you the contract on Monday morning.'
  expect(await speakIntoNewNote(first, '_create_adhoc')).toSatisfy((text: string) => reads(text, first))

  // The running recording has to be stopped before.
  await page.evaluate(() => void (location.hash = '/events'))
  const second = 'Can you tell me more about the security of your product?'
  expect(await speakIntoNewNote(second, 'local_meeting_sessions/end')).toSatisfy((text: string) => reads(text, second))
})

it('writes down what was said until Stop, though the backend answers only after that, and hears nothing more', async () => {
  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  await page.evaluate(() => void (location.hash = '/events'))
  const text = 'We can start with the project in the first week of March.'
  const speech = await sound.speech(text)
  const meetings = () => backend.records.of('local_session').all()
  const earlier = meetings().length
  backend.requestTrouble.misbehave({ _create_adhoc: 'silence' })
  await page.getByRole('button', { name: 'New note', exact: true }).click()
  await eventually(() => sound.isRecorded())
  await sound.play(speech, 'room')
  await page.getByRole('button', { name: 'Stop', exact: true }).click()
  await page.getByText('It is written down once the connection is back.').waitFor()
  // Stop has to let go of the microphone while the backend still has not answered.
  await eventually(async () => !(await sound.isRecorded()))

  backend.requestTrouble.misbehave()
  const { meeting_id } = await eventually(() => meetings()[earlier])
  const first = await eventually(() => transcriptOf(backend.records, meeting_id)[0])
  expect(first.text).toSatisfy((saved: string) => reads(saved, text))
  // The late answer makes the meeting, but must not start the recording again.
  expect(await sound.isRecorded()).toBe(false)
  await page.getByText('It is written down once the connection is back.').waitFor({ state: 'hidden' })
})
