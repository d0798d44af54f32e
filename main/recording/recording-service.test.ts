/*
 * Runs RecordingService against a scripted provider, a window that notes its messages and a
 * detection that finds nothing, with its files in a fresh temporary folder. Tests drive it through
 * `press`, direct service calls and emitted provider events, then read `window.got`, or a spy on
 * `page.send` where the whole payload matters. `startApp` replaces the provider, window and
 * service but leaves `speechFolder` and `account` as they are, so calling it again in the middle
 * of a test plays a restart of the app. A page counts as loading from 'did-start-document' until
 * `markRendererReady`, and what it is owed arrives with the latter.
 */
import { EventEmitter } from 'node:events'
import { mkdtempSync, readdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, it, vi } from 'vitest'
import type { AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import type { RecordingTranscriptEvent } from '#shared/recording/recording-events.ts'
import type { RecordingStartRequest } from '#shared/recording/recording-state.ts'
import { endBeforeSignOut } from '../core/session/sign-out.ts'
import { speakerIdentification } from '../speakers/speaker-identification.ts'
import type { Hearing } from '../transcription/hearing.ts'
import { SoundFiles } from '../transcription/sound-files.ts'
import type { SoundLog } from '../transcription/sound-log.ts'
import type { ProviderEvents } from '../transcription/provider-events.ts'
import { Calls } from '../meetings/call/calls.ts'
import { MeetingDetectionService } from '../meetings/detection/meeting-detection-service.ts'
import { RecordingService } from './recording-service.ts'
import type { RecordingProvider } from './recordings.ts'
import { UnsavedSpeech } from './unsaved-speech.ts'

// With `spy: true` the real module still runs and its calls are recorded. Two tests depend on
// that: they take the callbacks that the service handed to `endBeforeSignOut` out of
// `mock.lastCall` and call them themselves.
vi.mock('../core/session/sign-out.ts', { spy: true })

/** Records at once, unless a test holds it up or makes it fail. */
class ScriptedProvider extends EventEmitter<ProviderEvents> implements RecordingProvider {
  readonly name = 'neutral-gateway'
  /** The recording that has the microphone open. */
  active: string | undefined
  /** Every start and stop waits for this. */
  hurdle: Promise<unknown> = Promise.resolve()
  /**
   * Shared by recordings and sentences, so window numbers skip whenever something is said. After
   * start, sentence, start, sentence, the third start is window-5.
   */
  #count = 0

  initialize = async () => undefined
  isRecordingActive = () => this.active !== undefined
  /**
   * A fixed position, which the expected numbers further down are built on: 1200 where a session
   * is replaced, and 1200 - 1000 = 200 for the video.
   */
  transcriptPositionMs = () => 1200
  setTranscriptionPath = vi.fn()
  setGatewayLanguagePreference = vi.fn()
  notePersistedFinal = vi.fn()
  leaveRest = vi.fn()
  diagnosticsSnapshot = vi.fn()
  findNeed = vi.fn<RecordingProvider['findNeed']>(async () => undefined)
  hasMicrophone = vi.fn(async () => true)

  /**
   * The folder is on disk and outlives the provider, so the provider of a second `startApp` finds
   * the sounds that the first one left there.
   */
  readonly sounds = new SoundFiles(() => join(speechFolder, 'sound'))
  isHearing = false
  /** How often the microphone was opened. */
  openings = 0
  /** What was said ahead of a recording, in milliseconds. */
  lengthMs = 0
  /**
   * Adds the speech to the log before it returns, so a test that has set `lengthMs` has its words
   * as soon as the meeting is pressed. Set `lengthMs` before the press; a later change does not
   * reach a log that is already filled.
   */
  hear = (_wishes: object, log: SoundLog) => {
    this.openings++
    this.isHearing = true
    // One millisecond is 32 bytes here: 5000 ms become 160,000 bytes, which the log reports again
    // as a `lengthMs` of 5000.
    if (this.lengthMs > 0) log.add({ chunk: Buffer.alloc(this.lengthMs * 32), wallMs: Date.now(), speakerBacklogMs: 0 })
    const close = () => {
      // Closing twice must do nothing the second time. `isHearing` belongs to the whole provider,
      // so a late second close of an old hearing would otherwise mark a newer one as off.
      if (hearing.isOpen) this.isHearing = hearing.isOpen = false
    }
    const hearing = { isOpen: true, close, finish: async () => close() }
    return hearing as unknown as Hearing
  }

  /**
   * The signal is looked at after the hurdle and before `active` is set, so a start that is
   * stopped while it is held up rejects without having recorded. Emptying the log stands for the
   * provider having taken over what was heard ahead.
   */
  startRecording = vi.fn(async ({ log }: { log: SoundLog }, signal?: AbortSignal) => {
    await this.hurdle
    signal?.throwIfAborted()
    if (this.active) throw new Error('Already recording')
    log.clear()
    this.active = `window-${++this.#count}`
    return { windowId: this.active, heardSince: Date.now() }
  })

  /**
   * The microphone is off as soon as this is called, while the end is announced behind the hurdle.
   * A test can therefore hold the service in the state between the two. The event also comes
   * before the promise resolves.
   */
  stopRecording = vi.fn(async ({ windowId }: { windowId: string }) => {
    this.active = undefined
    this.isHearing = false
    await this.hurdle
    this.emit('provider:recording-ended', { windowId })
  })

  /**
   * Removing the listeners cuts the old service off from this provider. Tests that need words to
   * arrive while the app quits replace this method.
   */
  async cleanup(): Promise<void> {
    this.active = undefined
    this.removeAllListeners()
  }

  /** Somebody says something; a final unless it is half-said. */
  say(text: string, isPartial = false) {
    const count = ++this.#count
    // Times and sequence follow the shared count, so later sentences have later times. The event
    // is returned because a test needs its `window` to report the sentence as saved.
    const segment = { id: `s${count}`, speaker: 'Me', text, startTime: count, endTime: count + 1, isHost: true, words: [] }
    const event = { segment, isPartial, window: { streamId: 'str-1', providerEpoch: 0, track: 0 as const, windowSequence: count } }
    this.emit('provider:realtime-transcript', event)
    return event
  }
}

/** Detects nothing. */
class FakeDetection extends MeetingDetectionService {
  /**
   * Replacing both keeps the inherited detection from running. Events can still be emitted by
   * hand, which is how the test of an ended call feeds in its polls.
   */
  override start = vi.fn()
  override stop = vi.fn()
}

/** The main window with a page that notes what it gets. */
class FakeWindow {
  readonly isDestroyed = false
  isOutOfSight = false
  readonly got: string[] = []
  /**
   * Works in both directions: tests emit the page's life events on it, and the service calls
   * `send`. Spying on `send` calls through, so `got` goes on filling under a spy.
   */
  readonly page = Object.assign(new EventEmitter<{ 'did-start-document': []; 'process-gone': [] }>(), {
    send: (channel: string, data: object | null) => void this.got.push(inShort(channel, data))
  })
}

/**
 * Shortens a message to its channel and the first detail it finds, in the order text, reason,
 * message, session, window. A start that has both a session and a window thus reads 'started
 * session-1', while an end with just a window reads 'ended window-1'. `Object(null)` gives an
 * empty object, so a message without data comes out as the bare channel, and so does a list, as in
 * 'interruption'.
 */
function inShort(channel: string, data: object | null): string {
  const { segment, reason, message, windowId, sessionId } = Object(data) as Record<string, string> & { segment?: { text: string } }
  const details = segment?.text ?? reason ?? message ?? sessionId ?? windowId
  return [channel.replace('recording:', ''), details].filter(Boolean).join(' ')
}

const adhoc: RecordingStartRequest = { meetingId: null, mode: 'adhoc' }
const call: RecordingStartRequest = { meetingId: 'm1', mode: 'calendar_event', meetingTitle: 'Demo', sessionId: 'session-1' }

let provider: ScriptedProvider
let detection: FakeDetection
let window: FakeWindow
let service: RecordingService
let speechFolder: string
let account: string

/**
 * Builds the app anew without ending the old one. Called in mid-test without `service.cleanup()`
 * it plays a crash, and after it an orderly quit.
 */
function startApp(): void {
  provider = new ScriptedProvider()
  detection = new FakeDetection()
  window = new FakeWindow()
  service = new RecordingService({
    provider,
    calls: new Calls(detection, () => provider.hasMicrophone()),
    unsavedSpeech: new UnsavedSpeech(() => speechFolder),
    readSpeakerNamingPreference: () => true,
    readQuietWarningPreference: () => true,
    readEchoCancellationWishes: () => ({
      echoCancellation: false,
      echoCancellationSameDeviceBypass: false,
      echoCancellationStockConfig: false
    }),
    // Passed as a function, so assigning `account` changes the user of a service that is already
    // running.
    account: () => account,
    scheduledEndResolver: async () => undefined
  })
  service.setMainWindow(window as unknown as AppWindow)
  // As when its page begins to load.
  window.page.emit('did-start-document')
}

// The folder must exist before `startApp`, and a new one for each test keeps sounds and unsaved
// sentences of one test out of the next. Tests start with a page that is ready.
beforeEach(() => {
  speechFolder = mkdtempSync(join(tmpdir(), 'recording-service-'))
  app.setPath('userData', speechFolder)
  account = 'ann'
  startApp()
  service.markRendererReady()
})

/** What the page does when the user presses the button of a meeting. */
function press(request: RecordingStartRequest): Promise<void> {
  const { meetingId, mode } = request
  // The press opens the microphone ahead of the start. It is left out for a request without a
  // meeting and while the provider records, where just the start request is made.
  if (meetingId && !provider.active) service.recordings.press({ meetingId, mode, meetingTitle: null })
  return service.startMeetingRecording(request)
}

it('records one meeting at a time, and tells the page', async () => {
  // The second request joins the first start instead of making another, and supplies the session
  // that the first one lacked.
  const starts = [press(adhoc), press({ ...adhoc, sessionId: 'session-1' })]
  await Promise.all([
    ...starts,
    expect(service.startMeetingRecording(call)).rejects.toThrow('Another recording is already starting'),
    expect(press({ ...adhoc, sessionId: 'session-2' })).rejects.toThrow('Another recording session is already')
  ])
  expect(service.getState()).toMatchObject({ isRecording: true, currentWindowId: 'window-1', sessionId: 'session-1' })

  // Asking again for the session that is already recorded resolves and sends no second 'started',
  // as the full list below shows.
  await press({ ...adhoc, sessionId: 'session-1' })
  await expect(press(call)).rejects.toThrow('Another recording is already active')
  await expect(press({ ...adhoc, sessionId: 'session-2' })).rejects.toThrow('bound to a different session')
  provider.say('Hello')
  // All three share a single end. The page gets one 'ending' and one 'ended', and no
  // 'auto-stopped', because the user's stop came first.
  await Promise.all([service.stopRecording(), service.stopRecording(), service.handleAutoStop('silence')])
  expect(window.got).toEqual(['started session-1', 'realtime-transcript Hello', 'ending window-1', 'ended window-1'])
  expect(service.getState().isRecording).toBe(false)
  // Compared with the number of starts rather than a fixed number: each start of the detection has
  // to be matched by a stop, or it would run on after the recording.
  expect(detection.stop).toHaveBeenCalledTimes(detection.start.mock.calls.length)
})

it('never opens the microphone after a stop, and says nothing of a failure', async () => {
  let goOn!: (value?: unknown) => void
  // The executor runs at once, so `goOn` is set before it is used. Until it is called, the
  // provider's start hangs.
  provider.hurdle = new Promise((resolve) => (goOn = resolve))
  const start = press(call)
  const stop = service.stopRecording()
  goOn()
  await Promise.all([expect(start).rejects.toThrow('The recording was stopped before it had started'), stop])
  expect([provider.active, provider.isHearing]).toEqual([undefined, false])
  // No window had been opened yet, so 'ended' comes without a window. The stop is named as a
  // reason in 'unwanted' and not reported as an error.
  expect(window.got).toEqual(['unwanted stop', 'ended'])
})

const next = { meetingId: 'm2', meetingTitle: null, mode: 'adhoc' as const }

it('goes on hearing ahead of a recording while the one before is stopped once more, and when the page is loaded anew', async () => {
  await press(call)
  const stop = service.stopRecording()
  // Checked without waiting for the stop: the microphone has to be closed within the call itself.
  expect(provider.isHearing).toBe(false)
  service.recordings.press(next)
  // The second stop names the meeting that is already ending. It must not close the hearing that
  // the press for m2 has just opened, which is the second of the two openings.
  await Promise.all([stop, service.stopRecording('m1')])
  expect([provider.isHearing, provider.openings]).toEqual([true, 2])
  window.page.emit('did-start-document')
  expect(provider.isHearing).toBe(true)
  service.markRendererReady()
  await vi.waitFor(() => expect(window.got.at(-1)).toBe('resume'))
})

it('tells a page that is loaded anew of the start that is still under way, so that it can be stopped', async () => {
  let goOn!: (value?: unknown) => void
  provider.hurdle = new Promise((resolve) => (goOn = resolve))
  const start = press(call)
  // The start still hangs here, so no 'started' has been sent. The new page is told through
  // 'interruption' that something is under way, and hears 'started' once the start gets through.
  window.page.emit('did-start-document')
  service.markRendererReady()
  expect(window.got.at(-1)).toBe('interruption')
  goOn()
  await start
  expect(window.got.at(-1)).toBe('started session-1')
})
it('keeps what was said for a start that is stopped, until it is written down or its user throws it away', async () => {
  provider.lengthMs = 5000
  // Both rounds reject the last start with the same message. The difference is that the kept words
  // go through the provider and give 'ended window-1', while discarded ones leave nothing to write
  // down.
  for (const isWritten of [true, false]) {
    service.recordings.press(next)
    await service.recordings.startLater({ meetingId: 'm2', lacked: 'connection' })
    await service.stopRecording()
    expect([provider.isHearing, service.getState().isInterrupted]).toEqual([false, false])
    if (!isWritten) service.recordings.discard('m2')
    window.got.length = 0
    await expect(service.startMeetingRecording({ ...call, meetingId: 'm2' })).rejects.toThrow(
      'The recording was stopped before it had started'
    )
    expect(window.got.includes('ended window-1')).toBe(isWritten)
  }
  // Two openings are the two presses. Writing down what was kept must not open the microphone
  // again.
  expect([provider.isHearing, provider.openings]).toEqual([false, 2])
})

it('takes a press for a mistake that is taken back at once', async () => {
  // One second of speech is dropped with the stop, whereas the five seconds of the test before
  // were kept and written down.
  provider.lengthMs = 1000
  service.recordings.press(next)
  await service.stopRecording()
  expect(provider.isHearing).toBe(false)
  await expect(service.startMeetingRecording({ meetingId: 'm2', mode: 'adhoc' })).rejects.toThrow('stopped before it had started')
  expect(provider.startRecording).not.toHaveBeenCalled()
})

it('tells nobody else that a recording has lost words', async () => {
  await press(call)
  // The recording was begun by ann. The same kind of error is held back while ben is signed in and
  // shown once ann is back.
  for (const name of ['ben', 'ann']) {
    account = name
    provider.emit('provider:error', { type: 'gateway-finalize-failed', message: `Missing, ${name}`, windowId: 'window-1' })
  }
  expect(window.got.filter((event) => event.startsWith('error'))).toEqual(['error Missing, ann'])
})

it('says that the microphone is gone while a recording has no connection, for as long as it is', async () => {
  await press(call)
  const send = vi.spyOn(window.page, 'send')
  provider.emit('provider:reconnecting', { attempt: 1, maxAttempts: 3 })
  provider.emit('provider:reconnect-failed', { windowId: 'window-1', lacked: 'microphone' })
  expect(send).toHaveBeenLastCalledWith('recording:interruption', [
    { meetingId: 'm1', meetingTitle: 'Demo', waitsFor: 'microphone', recorded: 'text' }
  ])
  // Without a connection but with a microphone the recording counts as reconnecting, so the list
  // is emptied and `isReconnecting` takes over.
  provider.emit('provider:reconnect-failed', { windowId: 'window-1', lacked: 'connection' })
  expect(send).toHaveBeenLastCalledWith('recording:interruption', [])
  expect(service.getState()).toMatchObject({ isRecording: true, isReconnecting: true })
  provider.emit('provider:reconnect-failed', { windowId: 'window-1', lacked: 'microphone' })
  // Forgets the earlier empty list, so that the one expected below must have been sent by the
  // reconnection.
  send.mockClear()
  provider.emit('provider:reconnected', { isWhole: true })
  expect(send).toHaveBeenCalledWith('recording:interruption', [])
  expect(send).toHaveBeenLastCalledWith('recording:reconnected', { isWhole: true })
})

it('really records when it is asked to while it stops, in the session of the new request', async () => {
  await press(call)
  const stop = service.stopRecording()
  const start = press({ ...call, sessionId: 'session-2' })
  // What the page says when its own state ends.
  service.noteLocalSessionId(null)
  // The `null` above belongs to the recording that ends. It must not take session-2 away from the
  // start that is waiting behind the stop.
  await Promise.all([stop, start])
  service.noteLocalSessionId('session-2')
  // The second window shows that a new recording was opened, and that the old one was not simply
  // kept on.
  expect(provider.active).toBe('window-2')
  expect(service.getState()).toMatchObject({ isRecording: true, sessionId: 'session-2' })
  expect(window.got).toEqual(['started session-1', 'ending window-1', 'ended window-1', 'started session-2'])
})

it('names the reason when it stops by itself, also to whoever stops it meanwhile', async () => {
  await press(call)
  // A session that is not the recorded one leaves the recording running and gives false.
  expect(await service.stopExpiredSession('session-0')).toBe(false)
  const stops = [service.stopExpiredSession('session-1'), service.stopRecording(), service.handleAutoStop('silence')]
  // The first reason holds. The stop of the user and the one for silence wait for the same end,
  // and the page gets 'auto-stopped session_expired' in place of 'ended'.
  expect(await Promise.all(stops)).toEqual([true, undefined, undefined])
  expect(window.got.slice(1)).toEqual(['ending window-1', 'auto-stopped session_expired'])
})

it('takes a call for ended when its app lets go of the microphone, but not while there is none', async () => {
  vi.useFakeTimers()
  // One poll is a snapshot of the apps that use the microphone followed by five seconds of fake
  // time; without an argument no app uses it.
  const poll = async (app?: string) => {
    const processes = app ? [{ bundleId: app, pid: 1, deviceUID: '', deviceName: '' }] : []
    detection.emit('update', { pollAt: Date.now(), processes, activeInputCount: processes.length, isApiSupported: true })
    await vi.advanceTimersByTimeAsync(5000)
  }
  await press(call)
  for (let polls = 0; polls < 7; polls++) await poll('us.zoom.xos')
  // With no microphone present, an empty poll says nothing about the call, so three of them leave
  // the recording on. The same three end it once a microphone is back.
  provider.hasMicrophone.mockResolvedValue(false)
  for (let polls = 0; polls < 3; polls++) await poll()
  expect(service.getState().isRecording).toBe(true)
  provider.hasMicrophone.mockResolvedValue(true)
  for (let polls = 0; polls < 3; polls++) await poll()
  expect(window.got.at(-1)).toBe('auto-stopped meeting_closed')
  // Later tests wait on real timers and would stand still under the fake ones.
  vi.useRealTimers()
})

it('leaves nothing on after a failure, and can record again', async () => {
  service.recordings.press({ ...next, meetingId: 'm1' })
  // Fails the start after the provider has already opened window-1. That recording has to be ended
  // again before the error is told, hence 'ended window-1' ahead of 'error No detection'.
  detection.start.mockImplementationOnce(() => {
    throw new Error('No detection')
  })
  await expect(service.startMeetingRecording(call)).rejects.toThrow('No detection')
  expect(provider.active).toBeUndefined()

  // A listener that throws must not make the start fail, which the next press shows.
  service.on('recording:started', () => {
    throw new Error('A listener of another feature')
  })
  await press(call)
  provider.stopRecording.mockRejectedValueOnce(new Error('No answer'))
  await service.stopRecording()
  // The rejected stop took the place of the scripted one, which would have cleared this. Left set,
  // the next start would throw 'Already recording'.
  provider.active = undefined
  await press(call)
  expect(window.got).toEqual([
    'ended window-1',
    'error No detection',
    'started session-1',
    'ending window-2',
    'error No answer',
    'started session-1'
  ])
})

it('waits for the last sentences of a recording that broke off before it records again', async () => {
  await press(call)
  // The provider is no longer recording but has not announced the end, so the service still has
  // window-1 open when the next start arrives.
  provider.active = undefined
  const start = press({ ...call, sessionId: 'session-2' })
  // Said while the new start waits. The sentence has to reach the page before 'ended window-1',
  // still as part of the old recording.
  provider.say('The last words')
  await start
  expect(window.got).toEqual([
    'started session-1',
    'ending window-1',
    'realtime-transcript The last words',
    'ended window-1',
    'started session-2'
  ])

  provider.emit('provider:recording-ended', { windowId: 'window-2' })
  expect(service.getState().isRecording).toBe(false)
})

it('keeps apart the sessions of one recording and the next', async () => {
  // Named before any recording exists, this session is taken over by the next start that brings
  // none.
  service.noteLocalSessionId('session-1')
  await press(adhoc)
  expect(service.getState().sessionId).toBe('session-1')
  expect(() => service.noteLocalSessionId('session-2')).toThrow('Cannot replace the session identity of an active recording')
  // Taking the name away does not free the recording for another session: session-2 is still
  // refused, while session-1 may be named again.
  service.noteLocalSessionId(null)
  expect(() => service.noteLocalSessionId('session-2')).toThrow('Cannot replace the session identity of an active recording')
  service.noteLocalSessionId('session-1')

  const stop = service.stopRecording()
  // The page can repeat the old session during the stop and after it. Neither may tie the next
  // recording to session-1.
  service.noteLocalSessionId('session-1')
  await stop
  service.noteLocalSessionId('session-1')
  const start = press({ ...adhoc, sessionId: 'session-2' })
  expect(() => service.noteLocalSessionId('session-3')).toThrow('Cannot replace the session identity of a recording that is starting')
  await start
  expect(service.getState().sessionId).toBe('session-2')
})

it('places the video by the time of its session, which began after the first words', async () => {
  const now = Date.now()
  // The clock stands still so that the session begins exactly 1000 ms after the first words. The
  // provider's position of 1200 then lies at 200 in the session.
  const clock = vi.spyOn(Date, 'now').mockReturnValue(now)
  provider.startRecording.mockResolvedValueOnce({ windowId: 'window-1', heardSince: now - 1000 })
  await press(call)
  clock.mockRestore()
  expect([service.transcriptPositionMsForMeeting('m1'), service.transcriptPositionMsForMeeting('m2')]).toEqual([200, undefined])
})

it('goes on in another session when the backend has lost the first, also after the end, and records again', async () => {
  await press(call)
  provider.say('One')
  expect(service.replaceLostSession('session-0', 'session-9')).toBeUndefined()
  // Gives the place in the recording where the new session takes over, here the provider's 1200. A
  // session that is not the current one gives undefined, as above.
  expect(service.replaceLostSession('session-1', 'session-2')).toBe(1200)
  // What the page's mirror says next.
  service.noteLocalSessionId('session-2')
  expect(service.getState().sessionId).toBe('session-2')
  await service.stopRecording()
  // A session can also be replaced after the stop, as long as its sentences are unsaved. 'One' was
  // said in session-1 and is handed over under session-3.
  service.replaceLostSession('session-2', 'session-3')
  service.noteLocalSessionId('session-3')

  await press({ ...call, sessionId: 'session-4' })
  const send = vi.spyOn(window.page, 'send')
  service.markRendererReady()
  // Matching a whole array also checks its length, so the unsaved sentence is the one message
  // sent.
  expect(send.mock.calls).toMatchObject([
    ['recording:realtime-transcript', { segment: { text: 'One' }, origin: { sessionId: 'session-3', sessionBeganMs: 1200 } }]
  ])
})

it('gives a reloaded page every sentence that it has not saved, and what it missed', async () => {
  await press(call)
  // All three are said, but just the first event is kept, to report it as saved.
  const [one] = [provider.say('One'), provider.say('Two'), provider.say('Thr', true)]
  service.noteTranscriptPersisted({ window: one.window, endMs: 2 })
  window.got.length = 0

  window.page.emit('did-start-document')
  // Finals that are said while the page loads are held for it, whereas the audio level is dropped.
  // The half-said 'Thr' does not come back either; its place is taken by the final.
  provider.say('Three')
  provider.emit('provider:audio-level', { level: 1, rmsLevel: 1, peakLevel: 1, dbLevel: 1 })
  expect(window.got).toEqual([])
  service.markRendererReady()
  expect(window.got).toEqual(['realtime-transcript Two', 'realtime-transcript Three'])
  expect(provider.notePersistedFinal).toHaveBeenCalledOnce()
})

it('tells the page of silence once, and of every level of a voice, when the window is seen', async () => {
  await press(call)
  const send = vi.spyOn(window.page, 'send')
  const hear = (...levels: number[]) => {
    for (const level of levels) provider.emit('provider:audio-level', { level, rmsLevel: level, peakLevel: 0, dbLevel: 0 })
  }
  // Of these, 1, 1, 0.01 and 0.5 are sent. 0.01 is the first quiet level and gets through, 0.005
  // and 0 repeat the silence, and 0.5 is a voice again.
  hear(1, 1, 0.01, 0.005, 0, 0.5)
  // Nothing is sent out of sight, not even the change to silence. The page still shows 0.5 when
  // the window returns, so 0.007 has to be sent and 0.006 does not.
  window.isOutOfSight = true
  hear(1, 0.009, 0.008)
  window.isOutOfSight = false
  hear(0.007, 0.006)
  expect(send.mock.calls.map(([, data]) => data)).toMatchObject([1, 1, 0.01, 0.5, 0.007].map((level) => ({ level })))
})

it('offers what earlier recordings have left while the next one runs, without a reload', async () => {
  for (const sessionId of ['session-1', 'session-2']) {
    await press({ ...call, sessionId })
    provider.say(`In ${sessionId}`)
    await service.stopRecording()
  }
  // The third recording is running when the page becomes ready. The sentences of the two before it
  // are offered under their own sessions.
  await press({ ...call, sessionId: 'session-3' })
  const send = vi.spyOn(window.page, 'send')
  service.markRendererReady()
  expect(send.mock.calls.map(([, data]) => data)).toMatchObject(
    ['session-1', 'session-2'].map((sessionId) => ({ segment: { text: `In ${sessionId}` }, origin: { sessionId, isAbandoned: false } }))
  )

  // An end that nobody asked for and that names no lack. The meeting is then listed as an
  // interruption that waits for nothing.
  provider.emit('provider:recording-ended', { windowId: 'window-5' })
  expect(send).toHaveBeenCalledWith('recording:ended', { windowId: 'window-5' })
  const givenUp = { meetingId: 'm1', meetingTitle: 'Demo', waitsFor: null, recorded: 'text', isOver: false }
  expect(send).toHaveBeenLastCalledWith('recording:interruption', [givenUp])
})

it('waits for an interrupted recording until another one is wanted, also when that fails', async () => {
  await press(call)
  provider.active = undefined
  // Ending for want of a connection leaves the recording waiting to go on. The wish for another
  // meeting gives up that wait, even though its own start fails.
  provider.emit('provider:recording-ended', { windowId: 'window-1', lacked: 'connection' })
  const send = vi.spyOn(window.page, 'send')
  const other = { ...call, meetingId: 'm2', sessionId: 'session-2' }
  provider.startRecording.mockRejectedValueOnce(new Error('No network'))
  await expect(press(other)).rejects.toThrow('No network')
  expect(window.got.at(-1)).toBe('error No network')
  expect(service.getState().isInterrupted).toBe(false)
  expect(send).toHaveBeenCalledWith('recording:interruption', [])
})

it('goes on after an expired sign-in, unless the user stops it while it still ends', async () => {
  await service.initialize()
  // The second argument is what has to be run before a sign-out; calling it here plays the
  // sign-out without a session behind it.
  const [, endForSignOut] = vi.mocked(endBeforeSignOut).mock.lastCall!
  for (const isStopped of [false, true]) {
    await press(call)
    // Not awaited yet, so that in the second round the user's stop falls into the running end.
    // That stop must win, and nothing is left to go on with.
    const ended = endForSignOut(true)
    if (isStopped) await service.stopRecording()
    await ended
    expect(service.getState()).toMatchObject({ isRecording: false, isInterrupted: !isStopped })
  }
})

it('has a start wait that finds out that the sign-in has expired', async () => {
  await service.initialize()
  const [, , { isUnderWay }] = vi.mocked(endBeforeSignOut).mock.lastCall! as Required<Parameters<typeof endBeforeSignOut>>
  service.recordings.press(next)
  // A press alone already counts as under way, before any start has been requested.
  expect(isUnderWay()).toBe(true)
  account = ''
  expect(await service.recordings.startLater({ meetingId: 'm2' })).toBe(true)
  expect(service.getState().isInterrupted).toBe(true)
})

it('leaves a start whose user is signed out meanwhile for their return, with what was said', async () => {
  const start = { meetingId: 'm2', mode: 'adhoc' as const }
  service.recordings.press(next)
  account = ''
  // The refused start must leave the press and its words in place. The same request succeeds once
  // ann is back, without a second press.
  await expect(service.startMeetingRecording(start)).rejects.toThrow('The recording was stopped before it had started')
  expect(provider.startRecording).not.toHaveBeenCalled()
  account = 'ann'
  await service.startMeetingRecording(start)
  expect(service.getState()).toMatchObject({ isRecording: true, currentMeetingId: 'm2' })
})

it('has a start tried again unless that is no use or others are in the way', async () => {
  const start = { meetingId: 'm2' }
  service.recordings.press(next)
  // A `null` need makes the start not worth another try. It holds for one call, after which the
  // default `undefined` applies and the missing microphone is what the start waits for.
  provider.findNeed.mockResolvedValueOnce(null)
  expect(await service.recordings.startLater(start)).toBe(false)
  provider.hasMicrophone.mockResolvedValue(false)
  const send = vi.spyOn(window.page, 'send')
  expect(await service.recordings.startLater(start)).toBe(true)
  const told = { meetingId: 'm2', meetingTitle: null, waitsFor: 'microphone', recorded: 'nothing', isOver: false }
  expect(send).toHaveBeenLastCalledWith('recording:interruption', [told])

  await press(call)
  // m1 is being recorded, so m2 may not wait in the background and the service does not count as
  // interrupted.
  expect(await service.recordings.startLater({ ...start, lacked: 'connection' })).toBe(false)
  expect(service.getState().isInterrupted).toBe(false)
})

it('tells a page that is reloaded meanwhile that the recording only ends', async () => {
  await press(call)
  let isOver = () => {}
  // Holds the provider's stop open, so the page is reloaded between 'ending' and 'ended'. The new
  // page has to be told 'ending' again.
  provider.hurdle = new Promise<void>((resolve) => (isOver = resolve))
  const stopped = service.stopRecording()
  window.page.emit('did-start-document')
  window.got.length = 0
  service.markRendererReady()
  expect(window.got).toContain('ending window-1')
  isOver()
  await stopped
})

it('names the session of a recording that ended unheard until the page knows of the end', async () => {
  await press(call)
  window.page.emit('did-start-document')
  await service.handleAutoStop('silence')
  // The page is loaded a second time before it was ready, so it still has not heard of the end.
  // The session stays named until 'auto-stopped' has been delivered.
  window.page.emit('did-start-document')
  expect(service.getState()).toMatchObject({ isRecording: false, recordingMode: 'calendar_event', sessionId: 'session-1' })
  service.markRendererReady()
  expect(window.got.at(-1)).toBe('auto-stopped silence')
  expect(service.getState().sessionId).toBeNull()
})

it('brings unsaved sentences back after the end of the app, to nobody but their user', async () => {
  await press(call)
  const [one, two] = [provider.say('One'), provider.say('Two')]
  service.noteTranscriptPersisted({ window: one.window, endMs: 2 })

  // Nothing is written on the way out: the app may just be gone.
  account = 'ben'
  startApp()
  // The sentence stays on disk while ben uses the app, and neither the sentence nor its session is
  // shown.
  service.markRendererReady()
  expect(service.getState().sessionId).toBeNull()
  expect(window.got).toEqual([])

  account = 'ann'
  startApp()
  expect(service.getState()).toMatchObject({ isRecording: false, recordingMode: 'calendar_event', sessionId: 'session-1' })
  service.noteLocalSessionId('session-1')
  service.markRendererReady()
  expect(window.got).toEqual(['realtime-transcript Two'])
  // The new service has to recognise a sentence by the `window` it got before the restart. Once
  // saved it is gone for good, and the next start finds no session.
  service.noteTranscriptPersisted({ window: two.window, endMs: 3 })

  startApp()
  expect(service.getState().sessionId).toBeNull()
  await press({ ...call, sessionId: 'session-2' })
})

it('keeps what is half said when the app quits', async () => {
  await press(call)
  // The provider ends its streams at once, and has no more than this.
  provider.cleanup = async () => void provider.say('Half')
  await service.cleanup()
  startApp()
  service.markRendererReady()
  expect(window.got).toEqual(['realtime-transcript Half'])
})

it('keeps what was said while the app stood still, and is read only as it quits', async () => {
  const { sound } = service.recordings.press({ ...next, meetingId: 'm2' })
  provider.cleanup = async () => {
    // The sound arrives well after the quit has begun. `service.cleanup` must wait for the
    // provider before it closes the sounds, or these five seconds would be missing.
    await new Promise((resolve) => setTimeout(resolve, 50))
    sound.add({ chunk: Buffer.alloc(5000 * 32), wallMs: Date.now(), speakerBacklogMs: 0 })
  }
  await service.cleanup()
  expect(provider.sounds.left().map(({ log }) => log.lengthMs)).toEqual([5000])
})

it.each(['quit', 'crash'])('writes down after a %s what was said before without a connection, for nobody but its user', async (end) => {
  provider.lengthMs = 5000
  service.recordings.press({ ...next, meetingId: 'new-note-1' })
  // The words were heard under a provisional id. They have to follow the meeting to m2, which is
  // the id the resumption carries.
  service.recordings.meetingMade('new-note-1', 'm2')
  // The other case does nothing, so whatever is found later must have reached the disk while it
  // was being heard.
  if (end === 'quit') await service.cleanup()

  account = 'ben'
  startApp()
  await service.initialize()
  service.markRendererReady()
  expect(window.got).toEqual([])

  account = 'ann'
  startApp()
  await service.initialize()
  const send = vi.spyOn(window.page, 'send')
  service.markRendererReady()
  const resumption = { meetingId: 'm2', mode: 'adhoc', isOver: true }
  await vi.waitFor(() => expect(send).toHaveBeenCalledWith('recording:resume', expect.objectContaining(resumption)))
  expect(service.getState().isInterrupted).toBe(false)
  const nameSpeakers = vi.spyOn(speakerIdentification, 'beginRecording')
  await expect(service.startMeetingRecording({ meetingId: 'm2', mode: 'adhoc' })).rejects.toThrow('stopped before it had started')
  expect(nameSpeakers).not.toHaveBeenCalled()
  // The words pass through the provider once as a recording, but from the file: the microphone
  // stays closed and no speakers are named. Afterwards the file is gone.
  expect([provider.startRecording.mock.calls.length, provider.openings]).toEqual([1, 0])
  expect(readdirSync(join(speechFolder, 'sound'))).toEqual([])
})

it.each(['quit', 'crash'])('asks after a %s for what was said until a start was refused, and for nothing of a mere press', async (end) => {
  for (const [meetingId, lengthMs] of [
    ['m2', 2500],
    ['m3', 300]
  ] as const) {
    provider.lengthMs = lengthMs
    service.recordings.press({ ...next, meetingId })
    // Refused both times, yet the 2500 ms for m2 are kept and asked for after the restart, while
    // the 300 ms for m3 leave no file behind.
    expect(await service.recordings.startLater({ meetingId, lacked: null })).toBe(false)
  }
  if (end === 'quit') await service.cleanup()

  startApp()
  await service.initialize()
  const send = vi.spyOn(window.page, 'send')
  service.markRendererReady()
  await vi.waitFor(() => expect(send).toHaveBeenCalledWith('recording:resume', expect.objectContaining({ meetingId: 'm2', isOver: true })))
  expect(readdirSync(join(speechFolder, 'sound'))).toHaveLength(1)
})

it('goes on after a crash where the last words were saved, and finishes the meeting for the reason that ended it', async () => {
  provider.lengthMs = 5000
  // A resolved value skips the scripted start, so the log is not emptied and the five seconds stay
  // unwritten for the restart to find.
  provider.startRecording.mockResolvedValueOnce({ windowId: 'window-1', heardSince: Date.now() })
  await press({ ...call, sessionId: undefined })
  service.noteLocalSessionId('session-1')
  service.replaceLostSession('session-1', 'session-2')
  provider.say('One')
  // This stop does not settle, so the recording is still ending for silence when the app is
  // started anew. The reason has to be on disk by then, because it is reported after the words are
  // written down.
  provider.stopRecording.mockReturnValueOnce(new Promise(() => {}))
  void service.handleAutoStop('silence')

  startApp()
  await service.initialize()
  const send = vi.spyOn(window.page, 'send')
  service.markRendererReady()
  const resumption = { meetingId: 'm1', sessionId: 'session-2', isOver: true }
  await vi.waitFor(() => expect(send).toHaveBeenCalledWith('recording:resume', expect.objectContaining(resumption)))
  // Speaks while the provider stops, as last sentences do. 'Two' gets position 2 behind 'One' from
  // before the crash, so the numbering runs on across the restart.
  provider.stopRecording.mockImplementationOnce(async () => void provider.say('Two'))
  await expect(service.startMeetingRecording({ ...call, sessionId: 'session-2' })).rejects.toThrow('stopped before it had started')
  const sentences = send.mock.calls.filter(([channel]) => channel === 'recording:realtime-transcript')
  expect(sentences.map(([, event]) => (event as RecordingTranscriptEvent).origin!.position)).toEqual([1, 2])
  expect(window.got.at(-1)).toBe('auto-stopped silence')
})

it('clears after a crash what nobody can ask for, and no file of a newer version', async () => {
  // Both sounds are five seconds long, so their length does not decide. The first belongs to no
  // meeting, the second carries a version of 99, and one of the two is left after `initialize`.
  for (const about of [{ ...next, meetingId: null, account, isPartWritten: true }, { version: 99 }])
    provider.sounds.begin(about).add({ chunk: Buffer.alloc(160_000), wallMs: Date.now(), speakerBacklogMs: 0 })
  expect(readdirSync(join(speechFolder, 'sound'))).toHaveLength(2)
  startApp()
  await service.initialize()
  expect(readdirSync(join(speechFolder, 'sound'))).toHaveLength(1)
})

it('has a meeting go on behind the words that were written down late, which can be dated later than now, also after a restart', async () => {
  provider.lengthMs = 50_000
  service.recordings.press(next)
  await service.stopRecording()
  // The sound is dated a minute back and the late sentence ends at 50,000 ms, so the meeting
  // already reaches 50 seconds when the next session begins.
  provider.startRecording.mockResolvedValueOnce({ windowId: 'window-1', heardSince: Date.now() - 60_000 })
  provider.stopRecording.mockImplementationOnce(async () => {
    const segment = { id: 's', speaker: 'Me', text: 'Late', startTime: 40_000, endTime: 50_000, isHost: true, words: [] }
    provider.emit('provider:realtime-transcript', { segment, isPartial: false, window: null })
  })
  const start = { meetingId: 'm2', mode: 'adhoc' as const, sessionId: 'session-1' }
  await expect(service.startMeetingRecording(start)).rejects.toThrow('stopped before it had started')

  startApp()
  service.markRendererReady()
  const send = vi.spyOn(window.page, 'send')
  await press({ ...start, sessionId: 'session-2' })
  provider.say('Again')
  const { origin } = send.mock.lastCall![1] as RecordingTranscriptEvent
  // Time in the session is time in the recording minus `sessionBeganMs`, as 1200 - 1000 = 200 was
  // for the video. With about -50,000, the first new word lands at 50,000 or later, behind 'Late';
  // the bound leaves a second of room.
  expect(origin!.sessionBeganMs).toBeLessThan(-49_000)
})
