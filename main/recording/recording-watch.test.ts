/*
 * Checks when a RecordingWatch warns of silence or ends a recording, on a fake clock and with
 * detection updates that the tests emit themselves. Each callback adds a line to "told" with the
 * seconds since the beginning, so an expectation fixes both the order and the moment. The first
 * group has no app at the microphone and goes by sound, sentences, connection and clock. The
 * second sends polls of apps and looks at how soon the end of a call is noticed.
 */
import { spawnSync } from 'node:child_process'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import { Calls } from '../meetings/call/calls.ts'
import { RecordedCall } from '../meetings/call/recorded-call.ts'
import { MeetingDetectionService } from '../meetings/detection/meeting-detection-service.ts'
import { RecordingWatch } from './recording-watch.ts'

const SECOND = 1000
const MINUTE = 60 * SECOND

/**
 * Nothing is really polled; updates come from "emit" alone.
 */
class FakeDetection extends MeetingDetectionService {
  override start = vi.fn()
  override stop = vi.fn()
}

let detection: FakeDetection
let watch: RecordingWatch
/** What was told, each with the seconds since the beginning. */
let told: string[]
let beginning: number
let isBehind: boolean

beforeEach(() => {
  // The fake clock has to be there before the watch is made, for its timers start in the
  // constructor.
  vi.useFakeTimers()
  beginning = Date.now()
  told = []
  isBehind = false
  const tell = (what: string) => told.push(`${what} ${(Date.now() - beginning) / SECOND}`)
  detection = new FakeDetection()
  watch = new RecordingWatch(new RecordedCall(new Calls(detection, async () => true)), {
    onAutoStop: tell,
    onWarning: () => tell('limit is near'),
    onQuietStateChanged: (isQuiet) => tell(isQuiet ? 'quiet' : 'spoken'),
    onQuietWarning: () => tell('quiet warning'),
    isBehind: () => isBehind
  })
})
afterEach(() => {
  // Stopped while the clock is still the fake one that holds its timers.
  watch.stop()
  vi.useRealTimers()
})

function say(text: string, isPartial = false): void {
  const segment = { id: '', speaker: '', text, startTime: 0, endTime: 0, isHost: true, words: [] }
  watch.noteTranscript({ segment, isPartial } as unknown as RealtimeTranscriptEvent)
}

/** Lets time pass in a room where somebody is heard. */
function goOnTalking(duration: number): void {
  for (let passed = 0; passed < duration; passed += MINUTE) {
    // Exactly the level that still counts as a sound. No sentence comes of it, so the notice of
    // quiet is still given after the first minute.
    watch.noteAudioLevel(0.02)
    vi.advanceTimersByTime(Math.min(MINUTE, duration - passed))
  }
}

it('leaves nothing running', () => {
  watch.stop()
  // The detection is stopped too once the only watch no longer follows it.
  expect([vi.getTimerCount(), detection.listenerCount('update'), detection.stop.mock.calls.length]).toEqual([0, 0, 1])
})

describe('without any app at the microphone', () => {
  it('warns before the limit, and ends there', () => {
    goOnTalking(241 * MINUTE)
    // The first two lines, here and below, are the notice of quiet and its warning. The limit is
    // near at 240 - 15 = 225 minutes.
    expect(told.slice(2)).toEqual([`limit is near ${225 * 60}`, `max_duration ${240 * 60}`])
  })

  it('notices when nobody finishes a sentence', () => {
    vi.advanceTimersByTime(50 * SECOND)
    say('Hello')
    vi.advanceTimersByTime(50 * SECOND)
    // Neither blank text nor a partial one is a finished sentence, so the minute that began at 50
    // seconds still runs out at 110.
    say(' ')
    say('And', true)
    vi.advanceTimersByTime(10 * SECOND)
    say('Yes')
    expect(told).toEqual(['spoken 50', 'quiet 110', 'quiet warning 110', 'spoken 110'])
  })

  it('ends after a long silence', () => {
    watch.noteAudioLevel(0.019)
    vi.advanceTimersByTime(16 * MINUTE)
    expect(told.slice(2)).toEqual(['silence 900'])
  })

  it('takes no sleep of the computer for silence, unless that was a long one', () => {
    vi.advanceTimersByTime(30 * SECOND)
    // The quiet timer was set for 60 seconds but finds 180 gone by on the clock. That is more than
    // the 65 it allows, so it starts anew.
    vi.setSystemTime(Date.now() + 2 * MINUTE)
    vi.advanceTimersByTime(MINUTE)
    expect(told).toEqual([])
    vi.advanceTimersByTime(3.5 * MINUTE)
    vi.setSystemTime(Date.now() + 12 * MINUTE)
    vi.advanceTimersByTime(9 * MINUTE)
    expect(told.slice(2)).toEqual([])
    vi.advanceTimersByTime(MINUTE)
    // Awake were 0.5 + 1 + 3.5 + 9 + 1 = 15 minutes. The two leaps of the clock, 2 and 12 minutes,
    // bring the time to 29.
    expect(told.slice(2)).toEqual([`silence ${29 * 60}`])
  })

  it('takes no lost connection for silence, and takes back what it said of that', () => {
    vi.advanceTimersByTime(60 * SECOND)
    watch.noteConnection(false)
    // What was half said when the connection broke off.
    say('And then')
    vi.advanceTimersByTime(10 * MINUTE)
    watch.noteConnection(true)
    vi.advanceTimersByTime(MINUTE)
    // Losing the connection takes the notice back at 60. While it is gone the quiet timer only
    // starts itself again, and a full minute counts from its return at 660.
    expect(told).toEqual(['quiet 60', 'quiet warning 60', 'spoken 60', 'spoken 60', 'spoken 660', 'quiet 720', 'quiet warning 720'])
  })

  it('knows nothing of silence while much of what was heard has yet to be read, as when a connection hangs', () => {
    vi.advanceTimersByTime(50 * SECOND)
    isBehind = true
    // The timer runs out at 60 seconds, within this stretch, and starts anew because the watch is
    // behind. So the next notice is due at 120.
    vi.advanceTimersByTime(20 * SECOND)
    isBehind = false
    vi.advanceTimersByTime(49 * SECOND)
    expect(told).toEqual([])
    vi.advanceTimersByTime(SECOND)
    expect(told).toEqual(['quiet 120', 'quiet warning 120'])
  })

  it('ends two minutes after the last sound once the calendar event is over', () => {
    watch.call.scheduledEndAt = beginning + 5 * MINUTE
    goOnTalking(10 * MINUTE)
    vi.advanceTimersByTime(3 * MINUTE)
    // The last sound is noted at the start of the tenth minute, so at 9 minutes, and two more make
    // 11.
    expect(told.slice(2)).toEqual([`calendar_end ${11 * 60}`])
  })
})

describe('with apps at the microphone', () => {
  // The pid of a process that has already exited, so an app with it counts as having quit.
  const deadPid = spawnSync('true').pid
  const zoom = { bundleId: 'us.zoom.xos', pid: deadPid }
  const zoomHelper = { bundleId: 'us.zoom.CptHost', pid: deadPid }
  const chrome = { bundleId: 'com.google.Chrome', pid: deadPid }
  const unknown = { bundleId: 'com.acme.phone', pid: deadPid }
  type App = typeof zoom

  /** Tells of one poll after this much time. */
  async function poll(after: number, apps: App[], { others = [] as App[], inputs = 1, isApiSupported = true } = {}): Promise<void> {
    await vi.advanceTimersByTimeAsync(after)
    const named = (app: App) => ({ ...app, deviceUID: '', deviceName: '' })
    detection.emit('update', {
      pollAt: Date.now(),
      processes: apps.map(named),
      otherProcesses: others.map(named),
      activeInputCount: inputs,
      isApiSupported
    })
    // Lets the promises settle that the update has set going.
    await vi.advanceTimersByTimeAsync(0)
  }

  async function pollFor(seconds: number, apps: App[], options = {}): Promise<void> {
    for (let second = 0; second < seconds; second++) await poll(SECOND, apps, options)
  }

  const stops = () => told.filter((line) => line.startsWith('meeting_closed'))

  it.each([
    ['a meeting app that has quit', zoom, {}, 3],
    ['a meeting app that still runs', { ...zoom, pid: process.pid }, {}, 5],
    ['a helper, which may come back', zoomHelper, {}, 5],
    ['a browser, which outlives its calls', chrome, {}, 5],
    ['a meeting app while nobody is heard at all', zoom, { inputs: 0 }, 5]
  ])('ends soon after the call of %s', async (_, app, options, grace) => {
    await pollFor(150, [app])
    await pollFor(7, [], options)
    // The grace counts from the last poll with the app, at 150 seconds. Only the first line
    // matters, as the watch runs on and later polls may tell of the end again.
    expect(stops()[0]).toBe(`meeting_closed ${150 + grace}`)
  })

  it('waits longer when a single poll casts doubt on the end', async () => {
    await pollFor(40, [zoom])
    await poll(SECOND, [])
    await poll(SECOND, [], { inputs: 0 })
    await pollFor(5, [])
    // The app was last seen at 40. Without the poll at 42, in which no input was active, three
    // seconds would do; with it, five are needed.
    expect(stops()[0]).toBe('meeting_closed 45')
  })

  it('needs a second poll without the app where polls are rare', async () => {
    for (let polls = 0; polls < 7; polls++) await poll(5 * SECOND, [zoom])
    await poll(5 * SECOND, [])
    await poll(5 * SECOND, [zoom])
    await poll(5 * SECOND, [])
    await poll(5 * SECOND, [], { isApiSupported: false })
    // The app is missing at 40, back at 45 and missing again at 50. The poll at 55 comes without
    // support of the API and is no second proof; the one at 60 is.
    expect(stops()).toEqual([])
    await poll(5 * SECOND, [])
    expect(stops()).toEqual(['meeting_closed 60'])
  })

  it('gives the app a moment after a sleep of the computer', async () => {
    await poll(SECOND, [zoom])
    // Twenty seconds between two polls look like a sleep. The app is missing in two polls after it
    // and then back, which must not end the call.
    await poll(20 * SECOND, [])
    await poll(SECOND, [])
    await poll(SECOND, [zoom])
    expect(stops()).toEqual([])
  })

  it('takes an unknown app for the host after a minute, unless a known one has held the call', async () => {
    await pollFor(10, [])
    await pollFor(62, [], { others: [unknown] })
    await pollFor(6, [])
    // The unknown app was there from 11 to 72 seconds, and the call ends five seconds after that.
    expect(stops()[0]).toBe('meeting_closed 77')
  })

  it('lets an unknown app go when a known one has been the host', async () => {
    await pollFor(62, [chrome], { others: [unknown] })
    await pollFor(3, [], { others: [unknown] })
    // The browser was last seen at 62 and is back at 66, within its five seconds. That the unknown
    // app leaves then ends nothing.
    await pollFor(3, [chrome])
    expect(stops()).toEqual([])
  })

  it('never ends a silent call while a meeting app holds it, but soon after detection has broken off', async () => {
    watch.call.scheduledEndAt = beginning
    // 240 polls make 20 minutes, longer than the 15 of silence that end a recording elsewhere. The
    // calendar event is over from the start as well.
    for (let polls = 0; polls < 20 * 12; polls++) await poll(5 * SECOND, [zoom])
    expect(told.slice(2)).toEqual([])
    vi.advanceTimersByTime(MINUTE)
    expect(told.slice(2)).toEqual(['silence 1245'])
  })
  it('ends no call in a browser for its silence while there is no connection', async () => {
    watch.call.scheduledEndAt = beginning
    watch.noteConnection(false)
    for (let polls = 0; polls < 20 * 12; polls++) await poll(5 * SECOND, [chrome])
    // Without a connection each poll with an app counts as activity, and the quiet timer keeps
    // starting anew. The one line comes from the loss of the connection itself.
    expect(told).toEqual(['spoken 0'])
    watch.noteConnection(true)
    // Now the polls no longer count as speaking, so the two silent minutes after the event pass
    // within these three.
    await pollFor(3 * 60, [chrome])
    expect(told.at(-1)).toMatch('calendar_end')
  })
})
