import { beforeEach, expect, it, vi } from 'vitest'
import { notificationManager } from '#main/windows/notices/notification-manager.ts'
import { pass, PlayedComputer } from './played-computer.tsx'
import { microphone } from './scripted-microphone.ts'
import { notices } from './scripted-notices.ts'

vi.mock('#main/transcription/create-recording-provider.ts', () => import('./scripted-microphone.ts'))
vi.mock('#main/windows/notices/notification-window-manager.ts', () => import('./scripted-notices.ts'))
vi.mock('#main/core/main-window/main-window.ts', () => ({ showMainWindow: async () => {} }))
vi.mock('#native/shell/open-url.ts', () => ({ openUrl: async () => {} }))

const SECOND = 1000

beforeEach(() => notices.clear())

const shown = () => notices.shown.map(({ title }) => title)

/** The next start knows of no earlier notice. */
async function restart(): Promise<void> {
  notificationManager.stopAll()
  notices.clear()
  notificationManager.startAll()
  await pass(SECOND)
}

it('reminds after a restart of the meetings that are still to be recorded, and not of the one that the user has left', async () => {
  const computer = await PlayedComputer.start()
  const times = { from: 0, to: 30 }
  await computer.followMeetings({ id: 'left', ...times }, { id: 'missed', ...times }, { id: 'shared', ...times, wasLeftByColleague: true })
  await computer.pressTakeNotes('left')
  microphone.say('Hello')
  await pass(60 * SECOND)
  await computer.press('stop')
  await pass(30 * SECOND)
  await restart()
  expect(notices.titles).toEqual(['missed', 'shared'])
})

it.each([
  ['while the last words of the other one are written down', 15, ['Meeting detected']],
  ['afterwards', 0, ['You left the meeting', 'Meeting detected']]
])('does not say that the recording has stopped over the next one, begun %s', async (_, seconds, offered) => {
  const computer = await PlayedComputer.start()
  computer.tellsOfEnds = true
  await computer.followMeetings()
  await computer.setInCall(true)
  notices.press()
  await pass(60 * SECOND)
  microphone.lastWords = new Promise((resolve) => setTimeout(resolve, seconds * SECOND))
  await computer.setInCall(false)
  await pass(4 * SECOND)
  await computer.setInCall(true)
  expect(shown()).toEqual(offered)
  notices.press()
  await pass(10 * SECOND)
  expect([shown(), computer.recordedMeeting]).toMatchObject([[], { meetingId: 'note-2' }])
})

it.each([
  ['takes the notes', 'is still on', true, { 'note-1': ['Hello'] }],
  ['takes no notes', 'is over', false, {}]
])('%s that were wanted while the page asked its user to sign in again, if their call %s', async (_, _state, isInCall, transcripts) => {
  const computer = await PlayedComputer.start({ isPageOpen: false })
  await computer.followMeetings()
  await computer.setInCall(true)
  notices.press()
  await pass(60 * SECOND)
  // Nobody is told of calls without a sign-in.
  notificationManager.stopAll()
  await computer.setInCall(isInCall)
  await pass(10 * SECOND)
  await computer.openPage()
  await pass(SECOND)
  microphone.say('Hello')
  await pass(SECOND)
  expect(computer.transcripts).toEqual(transcripts)
})
