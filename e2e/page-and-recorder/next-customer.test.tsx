/*
 * Checks that what one customer says never lands in the meeting of another when calls follow
 * closely on each other. A played computer joins and leaves calls, and a scripted microphone
 * supplies the words. Some tests also run the real detection of meetings on the recordings of the
 * same service and collect the titles it offers. Joining a call leads to an offer at most;
 * recording for it takes a press.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { recordingService } from '#main/recording/recording-service.ts'
import { MeetingDetectionAdapter } from '#main/windows/notices/meeting-detection-adapter.ts'
import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { pass, PlayedComputer } from './played-computer.tsx'
import { microphone as mic } from './scripted-microphone.ts'

vi.mock('#main/transcription/create-recording-provider.ts', () => import('./scripted-microphone.ts'))
// Only the token is replaced; everything else in the module stays as it is.
vi.mock('#main/core/session/stored-session.ts', async (original) => ({ ...(await original<object>()), getToken: () => 'token' }))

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
  // Nobody pressed anything for the second call, so the microphone stays closed and its words
  // appear nowhere.
  expect([computer.waitsFor, mic.isOpen, computer.transcripts]).toEqual([undefined, false, { first: ['First customer'] }])
})

/** The titles of the offers to take notes, as they come. */
function followOffers(): string[] {
  const offers: string[] = []
  const prompts = new MeetingDetectionAdapter({
    notify: ({ title }: NotificationRecord) => void offers.push(title),
    dismiss: () => {},
    isEnabled: () => true,
    hasMicrophone: async () => mic.isPluggedIn,
    // Plays a calendar with a single meeting. When that one is ruled out there is no other, and
    // the offer bears the general title "Meeting detected".
    findLikelyMeeting: (_atMs, _app, otherThan) =>
      otherThan === 'first' ? undefined : { eventId: 'e', meetingId: 'first', title: 'First customer', startsAtMs: 0 },
    recordings: recordingService.recordings,
    isCalendarAwaited: () => false
  })
  prompts.start()
  // The recordings outlive the test, so an adapter left running would go on following them in the
  // next one.
  onTestFinished(() => prompts.stop())
  return offers
}

it('offers the next call as one of its own while the last one is heard and not written down yet', async () => {
  const offers = followOffers()
  // Without a connection the first recording can't be written down, so it is still open when the
  // next call begins.
  computer.setOnline(false)
  await computer.setInCall(true)
  await computer.pressTakeNotes('first')
  await pass(10 * SECOND)
  await computer.setInCall(false)
  await computer.setInCall(true)
  expect([mic.isOpen, offers]).toEqual([true, ['First customer', 'Meeting detected']])
})

it('offers no notes of what is being recorded to whoever begins with "New note" and joins then, but of the next call', async () => {
  const offers = followOffers()
  await computer.pressNewNote()
  await pass(10 * SECOND)
  await computer.setInCall(true)
  await pass(10 * SECOND)
  // The call joined 10 seconds after the note began is taken for the one being recorded.
  expect([mic.isOpen, offers]).toEqual([true, []])
  await computer.setInCall(false)
  await computer.setInCall(true)
  expect(offers).toHaveLength(1)
})

it('offers the call that comes after a customer who never did, and records it apart', async () => {
  const offers = followOffers()
  await computer.pressNewNote()
  // Six minutes without a word, against 10 seconds in the test before: now a call counts as a new
  // one, though the microphone is still open.
  await pass(6 * 60 * SECOND)
  await computer.setInCall(true)
  expect([mic.isOpen, offers]).toEqual([true, ['First customer']])
  await computer.pressTakeNotes('first')
  await say('First customer')
  // The silent note has left no transcript, and the words are only in the meeting that was pressed
  // for.
  expect(computer.transcripts).toEqual({ first: ['First customer'] })
})
