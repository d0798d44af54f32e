/*
 * Takes away the network, the gateway, the backend or the headset at awkward moments of a
 * recording, and checks that the words reach the right meeting, in order and rightly dated.
 * `PlayedComputer` plays the backend and joins it to the page, while `mic` plays the headset and
 * the gateway. `setOnline` switches backend and gateway together; `computer.backend` and the
 * fields of `mic` break one side alone. The clock stands still between the steps that let time
 * pass, so a fault has to be set before the step that should meet it.
 */
import { screen } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import { recordingService } from '#main/recording/recording-service.ts'
import { pass, PlayedComputer } from './played-computer.tsx'
import { microphone as mic } from './scripted-microphone.ts'

vi.mock('#main/transcription/create-recording-provider.ts', () => import('./scripted-microphone.ts'))

const SECOND = 1000
const MINUTE = 60 * SECOND

let computer: PlayedComputer
beforeEach(async () => {
  computer = await PlayedComputer.start()
})

it.each(['New note', 'Take notes'])('waits for nothing when the gateway refuses "%s" for good, and says so once', async (button) => {
  mic.isRefused = true
  await (button === 'New note' ? computer.pressNewNote() : computer.pressTakeNotes('call'))
  await pass(SECOND)
  // `undefined` comes from an empty list of interruptions: the page doesn't promise that the
  // recording will still begin.
  expect([mic.isOpen, computer.waitsFor]).toEqual([false, undefined])
  expect(computer.notices).toEqual([expect.stringContaining('Failed to start')])
})

it.each(['New note', 'Take notes', 'Resume'])('records all the same when one answer to "%s" is lost', async (button) => {
  // The counter of `mic` runs on from test to test, hence this earlier reading. One more opening
  // at the end means that the second start went on with the same open microphone.
  const { openings } = mic
  mic.lostAnswers = 1
  computer.delays.set('/end', 3 * SECOND)
  if (button === 'Resume') await computer.open('/meetings/call')
  await (button === 'New note' ? computer.pressNewNote() : button === 'Resume' ? computer.press('start') : computer.pressTakeNotes('call'))
  mic.say('Hello')
  await pass(SECOND)
  // The microphone already hears, but without an answer the page may not claim that it records.
  expect(computer.recordedMeeting.status).toBe('starting')
  await pass(MINUTE)
  mic.say('Still there')
  await pass(SECOND)
  expect([computer.notices, Object.values(computer.transcripts), mic.openings]).toEqual([[], [['Hello', 'Still there']], openings + 1])
  expect([computer.recordedMeeting.status, computer.openSessions.length]).toEqual(['recording', 1])
})

it.each([500, 502, 504])(
  'hears a new note to whose meeting the backend says %i, and records it as soon as that is made',
  async (status) => {
    // A refused request doesn't reach the counter of new notes, so the meeting made after `clear`
    // is still `note-1`. The refusal has to be taken as passing: the alert tells of it, and no
    // notice says that the start failed.
    computer.refusals.set('_create_adhoc', [status, 'INTERNAL'])
    await computer.pressNewNote()
    mic.say('Hello')
    await pass(MINUTE)
    expect(screen.getByRole('alert').textContent).toContain('The recording has no connection yet')
    expect([mic.isOpen, computer.recordedMeeting.status, computer.notices]).toEqual([true, 'starting', []])
    computer.refusals.clear()
    await pass(MINUTE)
    mic.say('Still here')
    await pass(SECOND)
    expect([computer.transcripts, screen.queryByRole('alert')]).toEqual([{ 'note-1': ['Hello', 'Still here'] }, null])
  }
)

it('closes the microphone when the gateway is back and refuses, and keeps what was said', async () => {
  computer.setOnline(false)
  await computer.pressTakeNotes('call')
  mic.say('Hello')
  await pass(MINUTE)
  // Set before `setOnline`, so that the returning gateway already refuses. The microphone has to
  // close, while `Hello` stays kept until the refusal is lifted below.
  mic.isRefused = true
  computer.setOnline(true)
  await pass(MINUTE)
  expect([mic.isOpen, computer.isOver]).toEqual([false, true])
  expect(computer.notices).toEqual([expect.stringContaining('Nothing is being recorded')])
  mic.isRefused = false
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({ call: ['Hello'] })
})

// The backend dates a sentence as the beginning of its session plus `start_ms`. `/start` can't
// succeed offline, so the session begins later than the first sentences were said. These may be
// dated late, though in their order; what is said afterwards has to be right to within 100 ms.
it('dates only what was said without a connection later, and all that follows as it was said', async () => {
  computer.setOnline(false)
  await computer.pressTakeNotes('begun-offline')
  mic.say('Hello')
  await pass(5 * SECOND)
  mic.say('Is anybody there?')
  await pass(MINUTE)
  computer.setOnline(true)
  await pass(MINUTE)
  const heardAt = Date.now()
  mic.say('There you are')
  await pass(SECOND)
  const { Hello, 'Is anybody there?': next, 'There you are': last } = computer.datedAt
  expect([Hello! < next!, next! < heardAt, Math.abs(last! - heardAt) < 100]).toEqual([true, true, true])
})

it('dates what a call lost its connection for as it was said, also when the call had begun without one', async () => {
  computer.setOnline(false)
  await computer.pressTakeNotes('call')
  mic.say('Hello')
  await pass(10 * MINUTE)
  computer.setOnline(true)
  await pass(15 * MINUTE)
  mic.say('There you are')
  await pass(SECOND)
  computer.setOnline(false)
  await pass(MINUTE)
  // This is about 26 minutes after the press (10 + 15 + 1), but the session began only after the
  // first 10. The `start_ms` of the sentence therefore has to be about 16 minutes, although it is
  // sent after the stop.
  const heardAt = Date.now()
  mic.say('Goodbye')
  await pass(SECOND)
  await computer.press('stop')
  await pass(MINUTE)
  computer.setOnline(true)
  await pass(MINUTE)
  expect(Math.abs(computer.datedAt.Goodbye! - heardAt)).toBeLessThan(100)
})

it('keeps every sentence and their order when the next meeting cuts short that they are written down', async () => {
  const words = Array.from({ length: 12 }, (_, index) => `Sentence ${index}`)
  computer.setOnline(false)
  await computer.pressTakeNotes('cut-short')
  for (const text of words) {
    mic.say(text)
    await pass(SECOND)
  }
  // Slows the writing down, so that kept sentences are still under way when `next` is pressed, 7
  // seconds after the network is back.
  mic.readingMs = 2 * SECOND
  computer.setOnline(true)
  await pass(5 * SECOND)
  for (const text of ['Online', 'Still online']) {
    mic.say(text)
    await pass(SECOND)
  }
  await computer.pressTakeNotes('next')
  await pass(MINUTE)
  await computer.press('stop')
  await pass(MINUTE)
  // The backend lists sentences as they arrive, so their order is judged by their dates. Comparing
  // the whole list also shows a sentence that is lost or doubled.
  const written = computer.transcripts['cut-short']!.toSorted((one, other) => computer.datedAt[one]! - computer.datedAt[other]!)
  expect(written).toEqual([...words, 'Online', 'Still online'])
})

it('says once that a call is over whose last words are written down later', async () => {
  await computer.setInCall(true)
  await computer.pressTakeNotes('call')
  mic.say('Hello')
  computer.setOnline(false)
  await pass(MINUTE)
  mic.say('Without a connection')
  await computer.setInCall(false)
  await pass(10 * SECOND)
  // The end is told while the last words still wait for the network. The second look, once they
  // are written, makes sure that it isn't told again.
  expect(computer.autoStops).toEqual(['meeting_closed'])
  computer.setOnline(true)
  await pass(MINUTE)
  // A summary copies the transcript of its moment, so both sentences in it mean that it was asked
  // for after the last words had arrived.
  expect(computer.summaries).toEqual({ call: ['Hello', 'Without a connection'] })
  expect(computer.autoStops).toEqual(['meeting_closed'])
})

it.each(['New note', 'Take notes'])('moves no page after "%s" for a connection that is there within two seconds', async (button) => {
  const isSaid = () => screen.queryByText('The recording has no connection yet') !== null
  computer.setOnline(false)
  await (button === 'New note' ? computer.pressNewNote() : computer.pressTakeNotes('call'))
  // The two looks come 1.1 and 3.1 seconds after the press, on either side of the two seconds.
  await pass(SECOND)
  expect([computer.recordedMeeting.status, isSaid()]).toEqual(['starting', false])
  await pass(2 * SECOND)
  expect(isSaid()).toBe(true)
})

it('says why nothing more is heard for a call that never had a connection', async () => {
  const ends = vi.fn()
  recordingService.once('recording:unwanted', ends)
  await computer.setInCall(true)
  computer.setOnline(false)
  await computer.pressTakeNotes('call')
  mic.say('Hello')
  await pass(MINUTE)
  await computer.setInCall(false)
  await pass(10 * SECOND)
  expect(ends.mock.calls).toEqual([[{ meetingId: 'call', meetingTitle: 'call', reason: 'meeting_closed', wasHeard: true }]])
})

it.each(['Take notes', 'Resume'])(
  'keeps the words of a meeting that its user turns back to with "%s" while its first start hangs',
  async (button) => {
    // The backend waits out this delay before it opens the session. By then the user has gone to a
    // new note and come back, all within half a second. As `/end` is refused too, the session of
    // the first start stays open, and another `/start` for the meeting is answered with a
    // conflict.
    computer.delays.set('/start', 3 * SECOND)
    computer.refusals.set('/end', [503, 'UNAVAILABLE'])
    await computer.pressTakeNotes('slow-call')
    await computer.pressNewNote()
    if (button === 'Resume') await computer.open('/meetings/slow-call')
    await (button === 'Resume' ? computer.press('start') : computer.pressTakeNotes('slow-call'))
    mic.say('Hello')
    await pass(10 * SECOND)
    computer.refusals.clear()
    await pass(MINUTE)
    expect(computer.transcripts).toEqual({ 'slow-call': ['Hello'] })
  }
)

it('ends the session of a recording that is stopped just when it begins', async () => {
  let open = () => {}
  // The promise's function runs at once, so `open` is already the resolver when it is called
  // below. Holding the stream back until then lets the listener for `recording:started` be in
  // place first.
  mic.firstStream = new Promise<void>((resolve) => (open = resolve))
  await computer.open('/meetings/brief')
  await computer.press('start')
  mic.say('Hello')
  recordingService.once('recording:started', () => void computer.press('stop'))
  open()
  await pass(MINUTE)
  expect([computer.openSessions, computer.transcripts, mic.isOpen]).toEqual([[], { brief: ['Hello'] }, false])
})

it('hears a headset as soon as it is back, however long the gateway takes to answer', async () => {
  await computer.pressTakeNotes('call')
  mic.unplug()
  await pass(20 * SECOND)
  // The 20 seconds run from here, and the check below comes after 5 of them. The microphone has to
  // be open by then, and its words have to be kept until the gateway answers.
  mic.trial = new Promise((resolve) => setTimeout(resolve, 20 * SECOND))
  mic.isPluggedIn = true
  await pass(3 * SECOND)
  mic.say('Hello again')
  await pass(2 * SECOND)
  expect([mic.isOpen, computer.recordedMeeting.status]).toEqual([true, 'starting'])
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({ call: ['Hello again'] })
})

it.each([0, 10])('says that the transcript lacks what was said while the headset was out, when the gateway takes %i s', async (seconds) => {
  await computer.pressTakeNotes('call')
  mic.unplug()
  await pass(20 * SECOND)
  mic.trial = new Promise((resolve) => setTimeout(resolve, seconds * SECOND))
  mic.isPluggedIn = true
  await pass(20 * SECOND)
  expect(computer.notices).toEqual([expect.stringContaining('What was said meanwhile is missing')])
})

it('goes on saying that a call is heard when the answer to its second start is lost', async () => {
  // A silent backend holds a request for 30 seconds unless told otherwise, so after 10 the first
  // start is still undecided when the second is pressed.
  computer.backend = 'silence'
  await computer.pressTakeNotes('call')
  await pass(10 * SECOND)
  mic.lostAnswers = 1
  mic.trial = new Promise((resolve) => setTimeout(resolve, 20 * SECOND))
  computer.setOnline(true)
  await computer.pressTakeNotes('call')
  await pass(SECOND)
  expect([mic.isOpen, computer.recordedMeeting.status]).toEqual([true, 'starting'])
})

it('counts the time of a resumed meeting from the press on its button, not from earlier words that still waited', async () => {
  computer.setOnline(false)
  await computer.pressTakeNotes('call')
  mic.say('In the morning')
  await pass(SECOND)
  await computer.press('stop')
  await pass(60 * MINUTE)
  // Read an hour after the morning's words, which are still unsent. A time taken from them would
  // put `startedAt` before this moment.
  const pressedAt = Date.now()
  await computer.press('start')
  mic.say('In the afternoon')
  computer.setOnline(true)
  await pass(MINUTE)
  expect(computer.transcripts).toEqual({ call: ['In the morning', 'In the afternoon'] })
  expect(computer.recordedMeeting.startedAt).toBeGreaterThanOrEqual(pressedAt)
})

it('records a new note whose backend answers while the headset is being changed', async () => {
  computer.backend = 'silence'
  await computer.pressNewNote()
  await pass(20 * SECOND)
  mic.unplug()
  await pass(10 * SECOND)
  // One notice says so.
  expect(screen.getAllByRole('button', { name: 'Stop' })).toHaveLength(1)
  computer.backend = 'answers'
  await pass(5 * SECOND)
  mic.isPluggedIn = true
  await pass(20 * SECOND)
  mic.say('Hello')
  await pass(SECOND)
  expect(computer.transcripts).toEqual({ 'note-1': ['Hello'] })
})

it('records with a microphone that comes while the session of the failed start still ends', async () => {
  mic.unplug()
  // The backend keeps the session open until this delay is over and meanwhile answers another
  // `/start` for the meeting with a conflict. The headset comes after 12 seconds and `Hello` after
  // 15, so the words have to be kept until recording can go on.
  computer.delays.set('/end', 20 * SECOND)
  await computer.pressTakeNotes('call')
  await pass(12 * SECOND)
  mic.isPluggedIn = true
  await pass(3 * SECOND)
  mic.say('Hello')
  await pass(MINUTE)
  expect([mic.isOpen, computer.transcripts]).toEqual([true, { call: ['Hello'] }])
})

it('leaves the session of a recording that is stopped on the nub open until the meeting is recorded again', async () => {
  await computer.pressTakeNotes('call')
  mic.say('Hello')
  await pass(SECOND)
  // This goes to the service directly and so passes by the dock's `stop`, which does end the
  // session, as the last lines show.
  await recordingService.stopRecording()
  await pass(10 * SECOND)
  expect(computer.openSessions).toEqual(['call'])
  await computer.open('/meetings/call')
  await computer.press('start')
  mic.say('And one more thing')
  await pass(SECOND)
  expect([computer.openSessions, computer.transcripts]).toEqual([['call'], { call: ['Hello', 'And one more thing'] }])
  await computer.press('stop')
  await pass(SECOND)
  expect(computer.openSessions).toEqual([])
})

it('records a meeting that is stopped and pressed again while it is asked why its first start got no answer', async () => {
  mic.lostAnswers = 1
  // The stop and the second press come within about 200 ms, long before these 4 seconds are over.
  // The late outcome for the first start must not disturb the second.
  mic.trial = new Promise((resolve) => setTimeout(resolve, 4 * SECOND))
  await computer.pressTakeNotes('call')
  await computer.press('stop')
  await computer.pressTakeNotes('call')
  mic.say('Hello')
  await pass(MINUTE)
  mic.say('Still there')
  await pass(SECOND)
  expect([mic.isOpen, computer.transcripts]).toEqual([true, { call: ['Hello', 'Still there'] }])
})

// With 0 minutes nothing has been said when the headset goes, so the recording has to last without
// any kept words.
it.each([0, 5])('goes on with notes begun %i minutes before without a connection, however long the headset was out', async (minutes) => {
  computer.setOnline(false)
  await computer.pressNewNote()
  await pass(SECOND)
  if (minutes) mic.say('Hello')
  await pass(minutes * MINUTE)
  mic.unplug()
  await pass(5 * MINUTE)
  expect(screen.getByRole('alert').textContent).toContain('Recording interrupted')
  mic.isPluggedIn = true
  await pass(10 * SECOND)
  mic.say('There you are')
  computer.setOnline(true)
  await pass(10 * SECOND)
  expect([mic.isOpen, computer.recordedMeeting.status]).toEqual([true, 'recording'])
  expect(computer.transcripts).toEqual({ 'note-1': [...(minutes ? ['Hello'] : []), 'There you are'] })
  expect(computer.notices).toEqual([expect.stringContaining('What was said meanwhile is missing')])
})

it.each(['network', 'gateway'])(
  'asks ever more rarely for a gateway that is away for hours, and soon finds it when the %s is back',
  async (what) => {
    const trialsIn = async (ms: number) => {
      const { trials } = mic
      await pass(ms)
      return mic.trials - trials
    }
    computer.setOnline(false)
    await computer.pressTakeNotes('call')
    mic.say('Hello')
    await pass(SECOND)
    await computer.press('stop')
    expect(await trialsIn(30 * SECOND)).toBeGreaterThan(3)
    // The page also asks for what is unsaved, and the user looks at other pages.
    if (what === 'gateway') computer.backend = 'answers'
    await pass(60 * MINUTE)
    // Fewer than 65 trials an hour is about one a minute, against more than 3 in the first half
    // minute.
    expect(await trialsIn(60 * MINUTE)).toBeLessThan(65)
    // The network's return is announced by an `online` event, so 5 seconds have to do. Nothing
    // announces the gateway: one of the rare trials has to find it, for which 2.5 minutes are
    // allowed.
    if (what === 'network') computer.setOnline(true)
    else mic.setGatewayThere(true)
    await pass(what === 'network' ? 5 * SECOND : 2.5 * MINUTE)
    expect(computer.transcripts).toEqual({ call: ['Hello'] })
    // The next outage is a new one.
    computer.setOnline(false)
    await computer.pressTakeNotes('next')
    // The pace has to start anew, instead of going on at the one a minute of the outage before.
    expect(await trialsIn(40 * SECOND)).toBeGreaterThan(5)
  }
)

it.each(['heard', 'stopped'])('finds the gateway soon when the computer is online moments before it reaches anybody: %s', async (state) => {
  computer.setOnline(false)
  await computer.pressTakeNotes('call')
  mic.say('Hello')
  await pass(SECOND)
  if (state === 'stopped') await computer.press('stop')
  await pass(20 * MINUTE)
  // Sent by hand, as `setOnline(true)` would bring back backend and gateway in the same moment.
  // After 20 minutes trials have become rare, and one made right at the event still fails, so
  // another has to follow within the 13 seconds that are left.
  dispatchEvent(new Event('online'))
  await pass(3 * SECOND)
  computer.backend = 'answers'
  mic.setGatewayThere(true)
  await pass(10 * SECOND)
  expect(computer.transcripts).toEqual({ call: ['Hello'] })
})
