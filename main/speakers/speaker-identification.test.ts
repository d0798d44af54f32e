import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { MeetingAppReaderFactory, SpeakerEventSink } from './speaker-event-sink.ts'
import { ALL_SOURCES, beginNamedRecording, logged, loggedEvents } from './test-support/named-recording.ts'

vi.mock('../core/log/main-log.ts')

const ZOOM = { bundleId: 'us.zoom.ZoomHybridConf' }
const TEAMS = { bundleId: 'com.microsoft.teams2' }
const CHROME = { bundleId: 'com.google.Chrome.helper' }

let sinks: SpeakerEventSink[]
const stop = vi.fn()
const factory: MeetingAppReaderFactory = ({ sink }) => (sinks.push(sink), { stop })

function begin(...config: Parameters<typeof beginNamedRecording>) {
  const recording = beginNamedRecording(...config)
  recording.service.setMeetingAppReaderFactory(factory)
  return recording
}

beforeEach(() => {
  vi.useFakeTimers().clearAllTimers().resetAllMocks()
  sinks = []
})

describe('the name of a sentence', () => {
  it('is that of who spoke, else of the one other person, and never the user’s', () => {
    const { service, nameOfNextSentence } = begin({ selfDisplayName: 'Dana' })
    service.noteMeetingAppOnMic(ZOOM)
    service.noteCaptureMode('mic-and-speaker')
    for (const [wallMs, speakerBacklogMs] of [
      [0, 5000],
      [0, 9000]
    ] as const)
      service.noteAudioDelivered({ wallMs, recordingMs: 0, speakerBacklogMs })
    const zoom = sinks[0]!
    expect(nameOfNextSentence()).toBeUndefined()
    zoom.observe({ participantName: 'Bo' })
    expect(nameOfNextSentence()).toBe('Bo')
    expect(service.attribute({ track: 0, isFinal: true, startMs: 2000, endMs: 4000 })).toBeUndefined()
    expect(service.attribute({ track: 1, isFinal: false, startMs: 2000, endMs: 4000 })).toBeUndefined()

    zoom.clear()
    zoom.updateRoster({ remoteNames: ['Ana'], unnamedRemoteTiles: 0, participantCount: 2, observedAtMs: Date.now(), selfTileSeen: false })
    expect(nameOfNextSentence()).toBe('Ana')
    zoom.observe({ participantName: 'dana' })
    expect(nameOfNextSentence()).toBeUndefined()
    zoom.clear()
    zoom.setSelf({ displayName: 'Ana' })
    expect(nameOfNextSentence()).toBeUndefined()

    service.endRecording()
    expect(loggedEvents('speaker-attribution-summary')).toMatchObject([
      {
        meeting_id: 'm1',
        outcome_counts: { no_speaker_events: 1, timeline: 1, fallback: 1, self: 1, fallback_is_self: 1 },
        final_tracks: { system: 5, microphone: 1 },
        sources: { zoom: { remote: 1, self: 1, clear: 2, rosters: 1 } },
        track1_finals: 5,
        named: 2,
        named_by_fallback: 1,
        events_zoom: 4,
        capture_mode: 'mic-and-speaker',
        offset_ms_buckets: { '300_to_1000': 1 },
        contested_buckets: { none: 1 },
        speaker_backlog_ms_max: 5000,
        speaker_backlog_buckets: { gt_5000: 1 }
      }
    ])
    expect(logged('').join()).not.toMatch(/Ana|Dana|Bo\b/)
  })

  it('waits in Meet until the user’s own tile is known, without falling back', () => {
    const { service, nameOfNextSentence } = begin({ selfDisplayName: 'Dana' })
    service.noteMeetingAppOnMic(CHROME)
    sinks[0]!.observe({ participantName: 'Ana' })
    expect(nameOfNextSentence()).toBeUndefined()
    sinks[0]!.confirmSelfTile()
    expect(nameOfNextSentence()).toBe('Ana')

    const extension = service.meetSink()!
    extension.observe({ participantName: 'Bo' })
    extension.updateRoster({
      remoteNames: ['Bo'],
      unnamedRemoteTiles: 0,
      participantCount: 2,
      observedAtMs: Date.now(),
      selfTileSeen: false
    })
    expect([nameOfNextSentence(), nameOfNextSentence()]).toEqual([undefined, undefined])
    extension.setSelf({ participantIds: ['me'] })
    sinks[0]!.observe({ participantName: 'Ana' })
    expect(nameOfNextSentence()).toBe('Bo')
    expect(service.endRecording()).toMatchObject({ blockedNoSelfTile: 1, blockedNoSelfId: 2, suppressedByExtension: 1 })
    expect(loggedEvents('speaker-attribution-missing').map(({ outcome }) => outcome)).toEqual([
      'blocked_no_self_tile',
      'blocked_no_self_id'
    ])
  })
})

describe('readers', () => {
  it('follow the app on the microphone, and one that fails to stop holds nothing up', () => {
    const { service } = begin({ meetAx: false })
    stop.mockImplementation(() => {
      throw new Error('stuck')
    })
    for (const holder of [ZOOM, ZOOM, undefined, CHROME, { bundleId: 'com.microsoft.teams' }, TEAMS]) service.noteMeetingAppOnMic(holder)
    expect(sinks.map(({ source }) => source)).toEqual(['zoom', 'teams'])
    expect(sinks[0]!.diagnostics.snapshot().reader_status).toEqual({ 'meet-ax': 'source_disabled' })
    expect(service.endRecording()).toBeDefined()
    expect(logged('reader failed')).toEqual(['Stopping the zoom reader failed: stuck', 'Stopping the teams reader failed: stuck'])
  })

  it('leave Meet to the extension until it has been silent for ten seconds', () => {
    const { service } = begin()
    service.meetSink()!.clear()
    const started = [0, 10_000, 1].map((ms) => {
      vi.advanceTimersByTime(ms)
      service.noteMeetingAppOnMic(CHROME)
      return sinks.length
    })
    expect(started).toEqual([0, 0, 1])
    expect(logged('reader not started')).toHaveLength(1)
  })
})

it('keeps recordings apart, each with the flags that it began with', () => {
  const { service } = begin({ meet: false })
  const stopped = vi.fn()
  service.on('recording-stopped', stopped).setConfig(ALL_SOURCES)
  expect(service.meetSink()).toBeUndefined()
  service.noteMeetingAppOnMic(ZOOM)
  for (const browser of [CHROME.bundleId, 'com.apple.Safari', 'company.thebrowser.browser.helper', 'com.brave.Browser'])
    service.noteBrowserOnMic(browser)

  const { nameOfNextSentence } = begin({}, service)
  expect(stopped.mock.calls).toEqual([[{ meetingId: 'm1', browserWithoutReader: 'company.thebrowser.Browser', extensionReported: false }]])
  sinks[0]!.observe({ participantName: 'Late' })
  expect(nameOfNextSentence()).toBeUndefined()
  vi.advanceTimersByTime(30_000)
  expect(loggedEvents('speaker-identification-diagnostics')).toMatchObject([{ phase: 'periodic' }])
})

it.each([
  [{ enabled: false }, true, 'feature_disabled'],
  [{}, false, 'preference_disabled'],
  [{ zoom: false, teams: false, meet: false, meetAx: false }, true, 'all_sources_disabled']
])('only tells the log why it names nobody (%j)', (flags, identifySpeakersByName, reason) => {
  const { service, nameOfNextSentence } = begin(flags)
  service.beginRecording({ identifySpeakersByName })
  vi.clearAllMocks()
  service.bindRecordingSession('s1')
  service.bindRecordingSession('s1')
  service.noteMeetingAppOnMic(ZOOM)
  nameOfNextSentence()
  vi.advanceTimersByTime(60_000)
  expect([service.endRecording(), sinks]).toEqual([undefined, []])
  expect(loggedEvents('speaker-identification-linked')).toHaveLength(1)
  expect(loggedEvents('speaker-identification-diagnostics')).toMatchObject([
    { phase: 'final', activation_reason: reason, recording_session_id: 's1', outcome_counts: { disabled: 1 } }
  ])
})
