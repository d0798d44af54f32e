/*
 * Tests the speaker wiring from end to end: microphone updates go in through the detection
 * service, calls go in through the page handlers, and the messages sent to the page, the log
 * events and the spawned workers are what is checked. The platform, the browser bridge, the
 * calendar and the reader's worker are mocked, while the identification service and the stored
 * settings are real. The wiring is done once for the module, so every test starts by ending
 * whatever recording the last one left open.
 */
import { EventEmitter } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import { openUrl } from '#native/shell/open-url.ts'
import { answerMainWindow } from '../../core/channels/page-calls.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { systemTools } from '../../core/install-location/system-tools.ts'
import { macSystem } from '../../core/permissions/permissions.ts'
import { setSpeakerNamesExtensionSuggestion, setSpeakerNamesPromptHistory } from '../../core/preferences/speaker-names-records.ts'
import { settings } from '../../core/storage.ts'
import { findCalendarEventForMeeting } from '../../meetings/calendar/find-calendar-event.ts'
import { meetingDetectionService } from '../../meetings/detection/meeting-detection-service.ts'
import { speakerIdentification } from '../../speakers/speaker-identification.ts'
import { ALL_SOURCES, logged, loggedEvents } from '../../speakers/test-support/named-recording.ts'
import { handleSetSpeakerIdentificationConfig } from '../../speakers/speaker-config.ts'
import { registerSpeakerIdentificationHandlers, wireSpeakerIdentification } from './speaker-wiring.ts'

/**
 * The factories of `vi.mock` run before the module's own constants are set, so the mocks they hand
 * out have to be created in `vi.hoisted`.
 */
const { connectedClients, spawnMeetingAxWorker } = vi.hoisted(() => ({ connectedClients: vi.fn(), spawnMeetingAxWorker: vi.fn() }))
// On any other platform no reader factory would be set, and the status would say 'unsupported'.
vi.mock('#native/host/host-platform.ts', () => ({ hostPlatform: () => 'darwin' }))
vi.mock('#native/shell/open-url.ts')
vi.mock('../../core/channels/page-calls.ts')
vi.mock('../../core/channels/send-to-page.ts')
vi.mock('../../core/log/main-log.ts')
vi.mock('../../meetings/calendar/find-calendar-event.ts')
vi.mock('../../meetings/detection/detection-worker.ts')
vi.mock('../../speakers/bridge/start-browser-bridge.ts', () => ({ startBrowserBridge: () => ({ connectedClients }) }))
vi.mock('../../speakers/reader/spawn-meeting-ax-worker.ts', () => ({ spawnMeetingAxWorker }))

const [ZOOM, CHROME, ARC] = ['us.zoom.xos', 'com.google.Chrome', 'company.thebrowser.Browser']
const DAY_MS = 24 * 60 * 60_000

app.setPath('userData', mkdtempSync(join(tmpdir(), 'speaker-wiring-')))
registerSpeakerIdentificationHandlers()
wireSpeakerIdentification()
/**
 * The mocked `answerMainWindow` registers nothing, so its recorded calls serve as the table of
 * handlers. It must be copied here, because `clearAllMocks` wipes those calls before the first
 * test.
 */
const handlers = new Map(vi.mocked(answerMainWindow).mock.calls as [string, (argument?: unknown) => unknown][])
const call = (action: string, argument?: unknown) => handlers.get(`speaker-identification:${action}`)!(argument)
/**
 * The part of each channel name after the colon, in the order of sending.
 */
const told = () => vi.mocked(sendToPage).mock.calls.map(([, channel]) => channel.split(':')[1])
const isTrusted = vi.spyOn(macSystem, 'isAccessibilityTrusted')

/**
 * Stands for one poll of the detection service, with the given apps using the microphone.
 */
function onMicrophone(...bundleIds: string[]): void {
  const processes = bundleIds.map((bundleId) => ({ bundleId, pid: 1, deviceUID: '', deviceName: '' }))
  meetingDetectionService.emit('update', { pollAt: 0, processes, activeInputCount: processes.length, isApiSupported: true })
}

/**
 * The recording has to begin first, since microphone updates are followed only while one runs.
 */
function record(...bundleIds: string[]): void {
  speakerIdentification.beginRecording({ identifySpeakersByName: true, meetingId: 'm1' })
  onMicrophone(...bundleIds)
}

async function endCall(): Promise<void> {
  speakerIdentification.endRecording()
  // The offer after a call runs detached, so nothing returns its promise. One turn of the event
  // loop lets its mocked steps settle before a test looks at the outcome.
  await new Promise(setImmediate)
}

beforeEach(async () => {
  // Precedes the clearing of the mocks, so that whatever this ending sends or logs does not count
  // in the next test.
  await endCall()
  vi.clearAllMocks()
  handleSetSpeakerIdentificationConfig({ ...ALL_SOURCES, selfDisplayName: null })
  setSpeakerNamesPromptHistory({ dismissCount: 0 })
  setSpeakerNamesExtensionSuggestion(undefined)
  connectedClients.mockReturnValue(0)
  isTrusted.mockReturnValue(true)
  spawnMeetingAxWorker.mockReturnValue(Object.assign(new EventEmitter(), { kill() {}, postMessage() {} }))
  // By default the calendar knows a Meet call, so an offer fails to appear only when a test
  // changes something.
  vi.mocked(findCalendarEventForMeeting).mockResolvedValue({ event: {} as never, meetingUrl: 'https://meet.google.com/abc' })
})

it('keeps its flags when it is sent bad ones', () => {
  // One bad flag refuses the whole request: `enabled: false` is valid, but is not taken either.
  // Notification preferences, by contrast, are taken key by key.
  expect(handleSetSpeakerIdentificationConfig({ ...ALL_SOURCES, enabled: false, zoom: 'yes' }).success).toBe(false)
  expect(speakerIdentification.getConfig().enabled).toBe(true)
})

describe('the question for Accessibility access', () => {
  beforeEach(() => void isTrusted.mockReturnValue(false))

  it('is put once, and goes when access is given; the meeting app is then read before the browser', async () => {
    record(CHROME, ZOOM)
    // A second poll with the same apps must neither ask again nor log the block again.
    onMicrophone(CHROME, ZOOM)
    expect(call('get-status')).toMatchObject({ accessibility: 'not-granted', bridgeAvailable: true })
    isTrusted.mockReturnValue(true)
    // The id that no one recognizes is to be missing from recognized_bundle_ids in the summary.
    onMicrophone(CHROME, ZOOM, 'com.odd/id')
    expect(told()).toEqual(['accessibility-prompt', 'accessibility-prompt-hide'])
    // Chrome is first in the list, yet only Zoom gets a worker.
    expect(spawnMeetingAxWorker.mock.calls).toEqual([['zoom', null]])
    expect(['blocked', 'unblocked'].map((state) => loggedEvents(`speaker-source-${state}`).length)).toEqual([1, 1])
    await endCall()
    expect(loggedEvents('speaker-attribution-summary')).toMatchObject([
      { detection_polls: { reader_app_detected: 3 }, latest_detection: { reader_bundle_id: ZOOM, recognized_bundle_ids: [CHROME, ZOOM] } }
    ])
    expect(meetingDetectionService.listenerCount('update')).toBe(0)
  })

  it('rests for a day after each refusal, and for good after three', () => {
    let now = 0
    const clock = vi.spyOn(Date, 'now').mockImplementation(() => now)
    // The steps add up to 0, a day less a minute, exactly one day, two days and eleven days. The
    // question is put at 0, not a minute too early, again at exactly one day and at two days. That
    // makes three dismissals, so nine more days do not bring it back.
    const asked = [0, DAY_MS - 60_000, 60_000, DAY_MS, 9 * DAY_MS].map((laterMs) => {
      now += laterMs
      vi.clearAllMocks()
      // Each round begins a new recording, which resets the flags of the last one and leaves the
      // stored history alone to decide.
      record(ZOOM)
      const isAsked = told().includes('accessibility-prompt')
      if (isAsked) call('dismiss-accessibility-prompt')
      return isAsked
    })
    clock.mockRestore()
    expect(asked).toEqual([true, false, true, true, false])
  })

  it('is not put for Meet while the extension is there', () => {
    connectedClients.mockReturnValue(1)
    record(CHROME)
    expect(told()).toEqual([])
  })
})

describe('the offer of the extension', () => {
  it('follows a Meet call in a browser that could not be read, and stands until the extension connects', async () => {
    record(ARC)
    await endCall()
    expect(told()).toEqual(['status-changed'])
    // An empty id, a number and 201 characters are refused. 'm2' is well formed and so succeeds,
    // but the offer belongs to 'm1' and stays undismissed, as the next status shows.
    expect(['', 7, 'x'.repeat(201), 'm2'].map((id) => call('dismiss-extension-suggestion', id))).toEqual(
      [false, false, false, true].map((success) => ({ success }))
    )
    expect(call('get-status')).toMatchObject({ extensionSuggestion: { meetingId: 'm1', browser: 'Arc', bannerDismissed: false } })
    call('dismiss-extension-suggestion', 'm1')
    expect(call('get-status')).toMatchObject({ extensionSuggestion: { bannerDismissed: true } })

    // The first attempt to open the store page in Arc works and the second fails.
    const run = vi.spyOn(systemTools, 'run').mockResolvedValueOnce('').mockRejectedValueOnce(new Error('not there'))
    // The number is how often the default browser should have been used so far: not after the
    // first attempt, once after the second.
    for (const opensDefault of [0, 1]) {
      await call('install-extension')
      expect(openUrl).toHaveBeenCalledTimes(opensDefault)
    }
    expect(run).toHaveBeenCalledWith('/usr/bin/open', ['-b', ARC, vi.mocked(openUrl).mock.calls[0]![0]])

    // The order matters. A connection ends the offer, and it must stay gone when the extension
    // disconnects again, so it is dropped and not merely hidden.
    for (const clients of [1, 0]) {
      connectedClients.mockReturnValue(clients)
      expect(call('get-status')).toMatchObject({ extensionSuggestion: null })
    }
  })

  const calendar = vi.mocked(findCalendarEventForMeeting)
  // Each row changes one thing about the Arc call that leads to an offer above. The optional
  // function acts between the start and the end of the recording. In the last row the first look
  // finds no extension and later looks find one, so the connection has to be checked again before
  // the offer is made.
  it.each<[string, string[], (() => unknown)?]>([
    ['the browser could be read', [CHROME]],
    ['the call was in an app', [ARC, ZOOM]],
    ['the extension reported', [ARC], () => speakerIdentification.meetSink()!.clear()],
    ['the calendar has no such call', [ARC], () => calendar.mockResolvedValue(undefined)],
    ['the calendar fails', [ARC], () => calendar.mockRejectedValue(new Error('offline'))],
    ['the extension connects meanwhile', [ARC], () => connectedClients.mockReturnValueOnce(0).mockReturnValue(1)]
  ])('is not made when %s', async (_, bundleIds, happen) => {
    record(...bundleIds)
    happen?.()
    await endCall()
    expect(told()).toEqual([])
  })

  it('is only logged when it can’t be stored', async () => {
    // Fails just the next write. The resets in `beforeEach` are over by then, so it hits the
    // storing of the offer.
    vi.spyOn(settings(), 'set').mockImplementationOnce(() => {
      throw new Error('disk full')
    })
    record(ARC)
    await endCall()
    expect(logged('Failed to offer the browser extension')).toHaveLength(1)
  })
})
