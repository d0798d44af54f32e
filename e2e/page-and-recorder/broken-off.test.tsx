/*
 * Checks which recordings the page would count as interrupted if the app quit at a given moment. A
 * played computer drives the page and the recorder together, with a scripted microphone in place
 * of the real one. Time moves only through `pass`, so each test places its question exactly
 * between two events.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { recordingService } from '#main/recording/recording-service.ts'
import { useOwnRecordingsStore } from '../../renderer/app/features/recording/state/own-recordings-store.ts'
import { pass, PlayedComputer } from './played-computer.tsx'
import { microphone as mic } from './scripted-microphone.ts'

// Vitest moves this above the imports, so the recording service already gets the scripted
// microphone when it loads.
vi.mock('#main/transcription/create-recording-provider.ts', () => import('./scripted-microphone.ts'))

const SECOND = 1000
const MINUTE = 60 * SECOND

let computer: PlayedComputer
beforeEach(async () => {
  computer = await PlayedComputer.start()
})

/** The meetings that home would mark as interrupted if the app ended now. */
function underWay(): string[] {
  const recordings = Object.entries(useOwnRecordingsStore.getState().byMeetingId)
  // A recording counts from its entry in the store until that entry says that it has ended,
  // whether or not it is being heard just then.
  return recordings.flatMap(([meetingId, { hasEnded }]) => (hasEnded ? [] : [meetingId]))
}

it('takes a recording for broken off that a quit meets while it waits for its microphone, until it is stopped', async () => {
  await computer.pressTakeNotes('call')
  mic.unplug()
  await pass(5 * SECOND)
  expect([computer.waitsFor, underWay()]).toEqual(['microphone', ['call']])
  mic.isPluggedIn = true
  await pass(20 * SECOND)
  expect([computer.recordedMeeting.status, underWay()]).toEqual(['recording', ['call']])
  mic.unplug()
  await pass(5 * SECOND)
  await computer.press('stop')
  await pass(5 * SECOND)
  expect(underWay()).toEqual([])
})

it('takes a new note for broken off that has had no connection yet, also once it has its meeting', async () => {
  computer.setOnline(false)
  await computer.pressNewNote()
  mic.say('Hello')
  await pass(20 * SECOND)
  // There is no meeting yet, so the recording goes by the id in the page's address. With a
  // connection it gets its meeting's id, and must not be listed under both.
  expect(underWay()).toEqual([computer.path.split('/').at(-1)])
  computer.setOnline(true)
  await pass(20 * SECOND)
  expect(underWay()).toEqual(['note-1'])
  computer.setOnline(false)
  await computer.press('stop')
  await pass(5 * SECOND)
  expect(underWay()).toEqual([])
})

// An end that the user or the call brings about leaves nothing to mark. An expired sign-in or a
// refusal does.
it.each<[what: string, happen: () => unknown, underWay: string[]]>([
  ['the user stops it', () => computer.press('stop'), []],
  ['its call ends', () => computer.setInCall(false), []],
  ['the sign-in expires', () => void recordingService.recordings.interruptForSignIn(), ['call']],
  ['the gateway refuses it', () => mic.refuse(), ['call']]
])('knows whether a quit finds a recording broken off when %s, though its last words are still awaited', async (_, happen, expected) => {
  await computer.setInCall(true)
  await computer.pressTakeNotes('call')
  await pass(40 * SECOND)
  expect(underWay()).toEqual(['call'])
  // The last words take 20 seconds and the question comes after 10, so they are still awaited
  // then.
  mic.lastWords = new Promise((resolve) => setTimeout(resolve, 20 * SECOND))
  await happen()
  await pass(10 * SECOND)
  expect(underWay()).toEqual(expected)
})

it('takes a recording for stopped whose start still hangs when its user presses Stop on the nub', async () => {
  mic.firstStream = new Promise((resolve) => setTimeout(resolve, MINUTE))
  await computer.pressTakeNotes('call')
  mic.say('Hello')
  await pass(15 * SECOND)
  expect(underWay()).toEqual(['call'])
  // Not awaited, since it may depend on a clock that only the next line moves.
  void recordingService.stopRecording()
  await pass(SECOND)
  expect(mic.isOpen).toBe(false)
  // By now 76 seconds have passed, and the stream that took 60 has come. What was said before the
  // stop must still be written down.
  await pass(MINUTE)
  expect([computer.transcripts, underWay()]).toEqual([{ call: ['Hello'] }, []])
})
