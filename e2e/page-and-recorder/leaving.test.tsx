/*
 * Follows what was said without a connection until it is written down, while an update or a logout
 * could get in the way. The tests switch the connection off and on, let the clock run, and compare
 * the notices and transcripts at each stage. What was said belongs to the user who recorded it, so
 * it has to wait for that user's return.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { pass, PlayedComputer } from './played-computer.tsx'
import { microphone } from './scripted-microphone.ts'

vi.mock('#main/transcription/create-recording-provider.ts', () => import('./scripted-microphone.ts'))

const SECOND = 1000

let computer: PlayedComputer
beforeEach(async () => {
  computer = await PlayedComputer.start()
})

it('offers no restart from the press without a connection until all that was said is saved', async () => {
  const isOffered = () => computer.notices.some((notice) => notice.includes('Update ready'))
  const offers = new Set<string>()
  const watch = async (when: string, seconds: number) => {
    // Looks every 100 ms of the test's clock, about 300 times in 30 seconds, and stops early once
    // the transcript is there, since an offer is allowed from then on.
    for (const end = Date.now() + seconds * SECOND; Date.now() < end && !computer.transcripts['note-1']; await pass(100))
      if (isOffered()) offers.add(when)
  }
  await computer.downloadUpdate()
  expect(isOffered()).toBe(true)

  computer.setOnline(false)
  // Three slow steps of 3 seconds each stretch the writing down, so that an offer coming between
  // two of them would be seen.
  for (const step of ['_create_adhoc', '/start', '_attach_text']) computer.delays.set(step, 3 * SECOND)
  await computer.pressNewNote()
  microphone.say('Without a connection')
  // The notice takes a moment to leave.
  await pass(SECOND)
  await watch('while it is heard', 30)
  await computer.press('stop')
  await watch('after the stop', 30)
  computer.setOnline(true)
  await watch('while it is written down', 30)
  // The phases with an offer follow the transcripts in one list, so a failure names the phase.
  expect([computer.transcripts, ...offers]).toEqual([{ 'note-1': ['Without a connection'] }])
  await pass(10 * SECOND)
  expect(isOffered()).toBe(true)
})

it.each(['was stopped', 'still waits', 'runs'])(
  'keeps what was said for a recording that %s when its user logs out, and writes it down for nobody else',
  async (state) => {
    // Only the recording that runs had a connection when it began; the other two never got one.
    computer.setOnline(state === 'runs')
    await computer.pressTakeNotes('call')
    computer.setOnline(false)
    microphone.say('Without a connection')
    await pass(20 * SECOND)
    if (state === 'was stopped') await computer.press('stop')
    await computer.pressLogOut()
    await pass(20 * SECOND)
    expect([microphone.isOpen, computer.notices]).toEqual([false, []])
    await computer.signInAs('ben')
    computer.setOnline(true)
    await pass(60 * SECOND)
    // A minute online with another user signed in must neither write anything down nor leave
    // something waiting.
    expect([computer.transcripts, computer.waitsFor]).toEqual([{}, undefined])
    await computer.signInAs('ann')
    await pass(60 * SECOND)
    expect(computer.transcripts).toEqual({ call: ['Without a connection'] })
  }
)
