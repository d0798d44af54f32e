import { beforeEach, expect, it, vi } from 'vitest'
import { pass, PlayedComputer } from './played-computer.tsx'
import { microphone as mic } from './scripted-microphone.ts'

vi.mock('#main/transcription/create-recording-provider.ts', () => import('./scripted-microphone.ts'))

const SECOND = 1000

let computer: PlayedComputer
beforeEach(async () => {
  computer = await PlayedComputer.start()
})

/** Somebody speaks, and a moment later it is saved. */
async function say(text: string): Promise<void> {
  mic.say(text)
  await pass(SECOND)
}

it.each<[when: string, putAway: () => void]>([
  ['at once', () => mic.unplug()],
  ['too late', () => void (mic.isPluggedIn = false)]
])('keeps the next customer out of the last one’s meeting when the recorder misses the headset %s', async (_, putAway) => {
  await computer.setInCall(true)
  await computer.pressTakeNotes('first')
  await say('First customer')
  await computer.setInCall(false)
  putAway()
  await pass(60 * SECOND)
  mic.isPluggedIn = true
  await computer.setInCall(true)
  await pass(10 * SECOND)
  await say('Next customer')
  expect([computer.waitsFor, mic.isOpen, computer.transcripts]).toEqual([undefined, false, { first: ['First customer'] }])
})
