/*
 * Plays whole spells at a computer, with calls, presses, restarts and sleep, and checks which
 * reminders and offers of notes the user gets. `PlayedComputer` supplies the clock, the apps at
 * the microphone, the calendar and the backend; `followMeetings` has to run before the reminders
 * and offers can come. `notices.titles` still has a notice after it was pressed, while
 * `notices.shown` has those on view. The last tests start without a page and check what becomes of
 * a wish that was pressed before the page could listen.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { recordingService } from '#main/recording/recording-service.ts'
import { askForNotes } from '#main/windows/ask-for-notes.ts'
import { startTranscription } from '#main/windows/menus/menu-actions.ts'
import { meetingClosedNotifier } from '#main/windows/notices/meeting-closed-notifier.ts'
import { registerNotificationAdapters } from '#main/windows/notices/notification-adapters.ts'
import { notificationManager } from '#main/windows/notices/notification-manager.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { pass, PlayedComputer } from './played-computer.tsx'
import { microphone } from './scripted-microphone.ts'
import { notices } from './scripted-notices.ts'

// Vitest lifts these mocks above the imports, so the services load the scripted modules that the
// tests steer.
vi.mock('#main/transcription/create-recording-provider.ts', () => import('./scripted-microphone.ts'))
vi.mock('#main/windows/notices/notification-window-manager.ts', () => import('./scripted-notices.ts'))
vi.mock('#main/core/main-window/main-window.ts', () => ({ showMainWindow: async () => {} }))
vi.mock('#native/shell/open-url.ts', () => ({ openUrl: async () => {} }))

const SECOND = 1000

beforeEach(() => {
  notices.clear()
  // The tests before count for no limit.
  notificationManager.dismissAll()
})

const shown = () => notices.shown.map(({ title }) => title)

/** The next start of the app knows of no earlier notice, nor of what its sources had in mind. */
async function restart(): Promise<void> {
  // The stubbed calendar outlives the restart. It works out its answer at each request, so it
  // already tells of sessions that have ended since.
  notificationManager.stopAll()
  notices.clear()
  registerNotificationAdapters()
  notificationManager.startAll()
  await pass(SECOND)
}

// The calendar gives `left` an `ended_at` with `ann` as attendee once her session has ended, and
// `shared` one with `ben`. An end alone must not silence a reminder: it matters who left.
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

it('reminds after a restart of no meeting that was left without a connection', async () => {
  const computer = await PlayedComputer.start()
  await computer.followMeetings({ id: 'left', from: 0, to: 30 })
  await computer.pressTakeNotes('left')
  microphone.say('Hello')
  await pass(60 * SECOND)
  // From here on the request to end the session fails, so the meeting's record shows no end. The
  // calendar still answers, as its stubbed `fetch` doesn't heed `setOnline`. That the meeting was
  // left has to be known on this computer.
  computer.setOnline(false)
  await computer.press('stop')
  await restart()
  expect(notices.titles).toEqual([])
})

it.each([
  ['the same app', 'zoom', 'Haldane'],
  ['another app', 'chrome', 'Meeting detected']
] as const)('knows after a restart whether the next call, in %s, is of the meeting that was left', async (_, app, title) => {
  const computer = await PlayedComputer.start()
  await computer.followMeetings({ id: 'Haldane', from: 0, to: 30 })
  await computer.setInCall(true)
  notices.press()
  await pass(60 * SECOND)
  await computer.setInCall(false)
  await pass(30 * SECOND)
  await restart()
  computer.hold(app)
  await pass(2 * SECOND)
  expect(notices.titles).toEqual([title])
})

// Haldane begins at minute 1, but its notes are begun and stopped within the first 20 seconds, in
// a Zoom call that is another meeting's. The call in Chrome comes after about 89 seconds, when
// Haldane is on, and has to be offered under its name despite the brief recording.
it('knows the call of a meeting that was begun by mistake during another one’s, in another app', async () => {
  const computer = await PlayedComputer.start()
  await computer.followMeetings({ id: 'Haldane', from: 1, to: 30 })
  await computer.setInCall(true)
  await computer.pressTakeNotes('Haldane')
  await pass(15 * SECOND)
  await computer.press('stop')
  await pass(60 * SECOND)
  await computer.setInCall(false)
  await pass(10 * SECOND)
  notices.clear()
  computer.hold('chrome')
  await pass(2 * SECOND)
  expect(notices.titles).toEqual(['Haldane'])
})

it.each([
  ['while the last words of the other one are written down', 15, 'answers', ['Meeting detected']],
  ['afterwards', 0, 'answers', ['You left the meeting', 'Meeting detected']],
  ['without a connection', 0, 'unreachable', ['You left the meeting', 'Meeting detected']],
  ['while the backend is silent', 0, 'silence', ['You left the meeting', 'Meeting detected']]
] as const)('does not say that the recording has stopped over the next one, begun %s', async (_, seconds, backend, offered) => {
  const computer = await PlayedComputer.start()
  computer.tellsOfEnds = true
  await computer.followMeetings()
  await computer.setInCall(true)
  notices.press()
  await pass(60 * SECOND)
  // These seconds run from here. With 15 of them, the next call is there after 8 (2 + 4 + 2),
  // before the first recording is finished, so no end is on view yet. The last wait reaches second
  // 19, so the end falls into the next recording and must stay unsaid.
  microphone.lastWords = new Promise((resolve) => setTimeout(resolve, seconds * SECOND))
  await computer.setInCall(false)
  await pass(4 * SECOND)
  await computer.setInCall(true)
  expect(shown()).toEqual(offered)
  // Set only now, so that the first recording ends undisturbed. Unlike `setOnline`, it leaves the
  // microphone's gateway alone.
  computer.backend = backend
  notices.press()
  await pass(SECOND)
  expect(shown()).toEqual([])
  await pass(10 * SECOND)
  expect([shown(), recordingService.recordings.heard?.facts.mode]).toEqual([[], 'adhoc'])
})

it.each([
  ['a call', 'with a connection'],
  ['a call', 'without one'],
  ['a meeting', 'with a connection'],
  ['a meeting', 'without one']
])('offers notes of %s until they are being taken, %s, and not only until a start that is refused', async (what, connection) => {
  const computer = await PlayedComputer.start()
  const isCall = what === 'a call'
  const press = () => (isCall ? computer.pressNewNote() : computer.pressTakeNotes('Haldane'))
  // A call is offered because an app holds the microphone, so its calendar stays empty. A meeting
  // is offered by its reminder, without any call.
  await computer.followMeetings(...(isCall ? [] : [{ id: 'Haldane', from: 1, to: 30 }]))
  if (isCall) await computer.setInCall(true)
  computer.refusals.set('/start', [402, 'REFUSED'])
  await press()
  await pass(SECOND)
  expect(shown()).toHaveLength(1)
  computer.refusals.clear()
  computer.setOnline(connection === 'with a connection')
  await press()
  expect(shown()).toEqual([])
})

it.each([
  ['knows the meeting of a call that is joined right after the computer has slept', true, 'Haldane'],
  ['offers notes of such a call at once, too, when the calendar cannot be reached', false, 'Meeting detected']
])('%s', async (_, isOnline, title) => {
  const computer = await PlayedComputer.start()
  // The calendar lists what begins within ten minutes, so its first answer is empty. After the
  // hour it would list Haldane (60 <= 60 + 10), but `sleep` moves the clock without running a
  // timer, so the app still has the old answer when the call comes.
  await computer.followMeetings({ id: 'Haldane', from: 60, to: 90 })
  if (!isOnline) vi.stubGlobal('fetch', () => Promise.reject(new Error('No network')))
  computer.sleep(60 * 60 * SECOND)
  computer.hold('zoom')
  await pass(1.5 * SECOND)
  expect(notices.titles).toEqual([title])
})

it('does not offer the call that has just been left for the next one', async () => {
  const computer = await PlayedComputer.start()
  await computer.followMeetings({ id: 'Haldane', from: 0, to: 60 })
  await computer.pressTakeNotes('Haldane')
  await computer.setInCall(true)
  await pass(90 * SECOND)
  notices.clear()
  // No moment with a free microphone parts the two calls, so only Zoom's letting go tells that the
  // first is over. One offer is expected, and not under Haldane's name.
  computer.hold('zoom', 'teams')
  await pass(20 * SECOND)
  computer.hold('teams')
  await pass(10 * SECOND)
  expect(notices.titles).toEqual(['Meeting detected'])
})

it.each(['slack', 'chrome'] as const)(
  'offers the talk in Slack that begins soon after a recorded one in %s, and is not part of it',
  async (app) => {
    const computer = await PlayedComputer.start()
    await computer.followMeetings()
    computer.hold(app)
    await pass(2 * SECOND)
    notices.press()
    await pass(90 * SECOND)
    computer.hold()
    await pass(10 * SECOND)
    computer.hold('slack')
    await pass(2 * SECOND)
    // The first title is the offer that was pressed above.
    expect(notices.titles.slice(1)).toEqual(['Huddle detected'])
    await pass(50 * SECOND)
    expect(recordingService.recordings.heard).toBeUndefined()
  }
)

/** What happens while the page asks its user to sign in again, and what is said once it listens. */
it.each<[what: string, happens: (computer: PlayedComputer) => Promise<unknown>, notes: Record<string, string[]>]>([
  ['takes the notes of a call that is still on', () => pass(4.5 * 60 * SECOND), { 'note-1': ['Hello'] }],
  ['takes the notes of a call that is still on long after the click', () => pass(9 * 60 * SECOND), { 'note-1': ['Hello'] }],
  ['takes no notes when their call is over', (computer) => computer.setInCall(false), {}],
  [
    'takes no notes of the next call',
    async (computer) => {
      // The microphone is free for 12 seconds before the same app takes it again, which has to
      // count as another call.
      await computer.setInCall(false)
      await pass(10 * SECOND)
      await computer.setInCall(true)
    },
    {}
  ],
  [
    'takes the notes of a call that went on from its lobby in the browser',
    async (computer) => {
      // Teams takes over 8 seconds after Chrome has let go. Neither the gap nor the change of app
      // may end the call for which notes were wanted.
      computer.hold()
      await pass(8 * SECOND)
      computer.hold('teams')
      await pass(60 * SECOND)
    },
    { 'note-1': ['Hello'] }
  ]
])('%s, wanted before its page could take them', async (what, happens, notes) => {
  // No page listens yet, so the main process has to keep the wish, together with the call it
  // belongs to, until `openPage`.
  const computer = await PlayedComputer.start({ isPageOpen: false })
  await computer.followMeetings()
  computer.hold(what.includes('lobby') ? 'chrome' : 'zoom')
  await pass(2 * SECOND)
  notices.press()
  await pass(60 * SECOND)
  // Nobody is told of calls without a sign-in.
  notificationManager.stopAll()
  await happens(computer)
  await pass(10 * SECOND)
  await computer.openPage()
  await pass(SECOND)
  microphone.say('Hello')
  await pass(SECOND)
  await computer.setInCall(false)
  await pass(8 * SECOND)
  // The words of this second call may turn up in no case, not even where the first call's were
  // taken.
  await computer.setInCall(true)
  microphone.say('I am the next customer')
  await pass(SECOND)
  expect(computer.transcripts).toEqual(notes)
})

it.each([
  ['in the tray or a menu', startTranscription],
  ['on the nub', () => void askForNotes(IPC_CHANNELS.RECORDING_NUB_CREATE_NOTE)]
])('takes the notes of the call in which they were wanted %s, long before the page could take them', async (_, press) => {
  const computer = await PlayedComputer.start({ isPageOpen: false })
  await computer.followMeetings()
  await computer.setInCall(true)
  press()
  await pass(9 * 60 * SECOND)
  await computer.openPage()
  microphone.say('Hello')
  await pass(SECOND)
  await computer.setInCall(false)
  await pass(8 * SECOND)
  await computer.setInCall(true)
  microphone.say('I am the next customer')
  await pass(SECOND)
  expect(computer.transcripts).toEqual({ 'note-1': ['Hello'] })
})

// A wish to see a meeting isn't bound to the call, as one for notes is, and has to outlive it.
it('opens the meeting that was asked for before the page listened, though the call is over by then', async () => {
  const computer = await PlayedComputer.start({ isPageOpen: false })
  await computer.followMeetings()
  await computer.setInCall(true)
  meetingClosedNotifier.schedule({ meetingId: 'haldane', meetingTitle: 'Haldane', delayMs: 0, reason: 'meeting_closed' })
  await pass()
  notices.press('view_meeting')
  await computer.setInCall(false)
  await pass(60 * SECOND)
  await computer.openPage()
  expect(computer.path).toBe('/meetings/haldane')
})
