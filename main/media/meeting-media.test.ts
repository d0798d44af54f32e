import { EventEmitter } from 'node:events'
import { chmodSync, cpSync, existsSync, mkdirSync, mkdtempSync, readdirSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { afterAll, afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import { listCaptureSources } from '#native/shell/capture/capture-sources.ts'
import { displayCapture } from '#native/shell/capture/display-capture.ts'
import { pageChannels } from '#native/shell/page-channels.ts'
import { power } from '#native/shell/power.ts'
import { schemes } from '#native/shell/schemes.ts'
import { screens } from '#native/shell/screens.ts'
import type { CaptureStartResult } from '#shared/media/capture.ts'
import type { MeetingMediaPlayback, MeetingMediaStorageUsage } from '#shared/media/meeting-recording.ts'
import { playableAddress } from '#shared/media/playable-address.ts'
import { publishMeetingMediaAudio } from '../capture/meeting-media-audio.ts'
import { queueLog } from '../core/log/main-log.ts'
import { setCurrentMainWindow } from '../core/main-window/current-main-window.ts'
import { isMeetingVideoRecording } from '../windows/menus/reload-window.ts'
import { FakeWindow } from '../windows/test-support/fake-window.ts'
import { serializeActivation } from './capture/active-capture.ts'
import { answerDisplayRequest } from './capture/display-grant.ts'
import { setTranscriptPositionProbe } from './capture/video-intake.ts'
import { clearMeetingMediaRecordings, finalizeMeetingMediaCapture, registerMeetingMediaPocHandlers } from './meeting-media.ts'
import { mediaState } from './media-state.ts'
import { getUploadableMeetingMediaRecording, setMeetingMediaUploadCheck } from './recordings/recording-use.ts'
import { createMeetingAudioStore } from './session/audio-store.ts'
import { readSession } from './session/session-folder.ts'
import { encodedVideo, watch } from './test-support/recorded-session.ts'
import { SHARED_FOLDER } from './test-support/temporary-folder.ts'
import { failNext, leaveFree } from './test-support/troubled-disk.ts'

const signedIn = vi.hoisted(() => ({ userId: '' }))
const backend = vi.hoisted(() => ({ status: 'PROCESSING' as string | undefined }))
vi.mock('node:fs/promises', { spy: true })
vi.mock('../core/session/stored-session.ts', () => ({
  getIdentity: () => (signedIn.userId ? { orgId: 'org', ...signedIn } : undefined),
  getSession: () => ({})
}))
vi.mock('./upload/meeting-recordings-api.ts', async (importOriginal) => {
  const actual = await importOriginal<typeof import('./upload/meeting-recordings-api.ts')>()
  const getRecording = async () => {
    if (!backend.status) throw new TypeError('fetch failed')
    if (backend.status === 'DELETED') throw new actual.MeetingRecordingApiError('read', 404)
    return { status: backend.status }
  }
  return { ...actual, getRecording }
})
vi.mock('./session/audio-store.ts', { spy: true })
vi.mock('../core/log/main-log.ts', () => ({ queueLog: vi.fn() }))
vi.mock('#native/shell/capture/capture-sources.ts', { spy: true })
vi.mock('#native/shell/folder-dialog.ts', () => ({ showFolderDialog: async () => join(userData, 'chosen') }))
vi.mock('#native/shell/power.ts', async () => ({ power: new (await import('node:events')).EventEmitter() }))

const WINDOW = 'window:1:0'
const SCREEN = 'screen:1:0'
const TRACK = { width: 1280, height: 720, frameRate: 15 }
const DIAGNOSTICS = {
  schemaVersion: 1,
  requestedResolution: '1080p',
  activeResolution: '720p',
  captureConstraints: { widthMax: 1280, heightMax: 1280, frameRateMax: 30 },
  ...{ acquiredTrack: TRACK, sizedTrack: {}, outputTrack: TRACK, outputTarget: TRACK },
  ...{ requestedMimeType: 'video/mp4', actualMimeType: 'video/mp4' }
}
const FRAME = { timestampUs: 0, arrivalMs: 0, sequence: 0 }

const userData = mkdtempSync(join(SHARED_FOLDER, 'kiroa-media-'))
const video = await encodedVideo('mp4', 1)
let window: FakeWindow & { page: EventEmitter }
let sourceIds: string[]
let users = 0

const call = <T>(name: string, ...values: unknown[]) =>
  pageChannels.invoke({ page: window.page as never }, `meeting-media:${name}`, values) as Promise<T>
const events = () => (window.heard('meeting-media:event') as { type: string }[]).map(({ type }) => type)
const start = (options: object = {}) =>
  call<CaptureStartResult>('start', { sourceId: WINDOW, format: 'mp4', includeAudio: true, meetingId: 'm', ...options })
const hear = () => publishMeetingMediaAudio(Buffer.alloc(6400), 2, 1)
const askForPictures = (request: object = {}) =>
  answerDisplayRequest({ page: window.page as never, wantsVideo: true, wantsAudio: false, ...request })?.id
const settled = () => serializeActivation(() => {})
const impacts = () => vi.mocked(queueLog).mock.calls.flatMap(([, , , { event }]) => event ?? [])

async function pageLoads(): Promise<void> {
  await call('set-feature-enabled', true)
  await call('list-windows')
}

async function signIn(userId: string): Promise<void> {
  signedIn.userId = userId
  clearMeetingMediaRecordings()
  await settled()
  await pageLoads()
}

async function record(options?: object): Promise<CaptureStartResult> {
  const started = await start(options)
  hear()
  await call('mark-video-started', started.sessionId)
  await call('append-chunk', started.sessionId, video)
  await call('stop', started.sessionId)
  return started
}

app.setPath('userData', userData)
registerMeetingMediaPocHandlers()

beforeEach(async () => {
  const fake = new FakeWindow()
  window = Object.assign(fake, { page: Object.assign(new EventEmitter(), fake.page) })
  setCurrentMainWindow(window as never)
  sourceIds = [WINDOW, SCREEN]
  vi.mocked(listCaptureSources).mockImplementation(async (kind) =>
    sourceIds.filter((id) => id.startsWith(kind)).map((id) => ({ id, name: id }))
  )
  mediaState.outputDirectory = undefined
  await signIn(`user-${++users}`)
  vi.mocked(queueLog).mockClear()
})
afterEach(() => vi.useRealTimers())
afterAll(() => rmSync(userData, { recursive: true }))

describe('after a minute in which the app stood still', () => {
  const standStill = (clockSetByMs = 0) => {
    const [{ now }, { now: today }, { bigint }] = [performance, Date, process.hrtime]
    const clocks = [
      vi.spyOn(performance, 'now').mockImplementation(() => now.call(performance) + 60_000),
      vi.spyOn(Date, 'now').mockImplementation(() => today() + 60_000 + clockSetByMs),
      vi.spyOn(process.hrtime, 'bigint').mockImplementation(() => bigint() + 60_000_000_000n)
    ]
    onTestFinished(() => clocks.forEach((clock) => clock.mockRestore()))
  }
  const hearMinute = async () => {
    for (let second = 0; second < 60; second++) {
      await delay(10)
      publishMeetingMediaAudio(Buffer.alloc(64_000), 2, 2)
    }
  }

  it.each([undefined, 'yesterday'])('keeps all that was said, also when the stop comes before it, and at %s', async (endedAt) => {
    const { sessionId, root } = await start({ meetingId: 'standstill' })
    hear()
    standStill()
    await Promise.all([call('stop', sessionId, 'user', undefined, endedAt), hearMinute()])
    expect(await readSession(root)).toMatchObject({ audio: { frames: 1600 + 60 * 16_000 } })
  })

  it.each([
    ['before that', 0, 0],
    ['after that', 0, 0],
    ['before that, with a clock that was set back first', -3000, 0],
    ['before that, with a clock that was set ahead since', 0, 3000]
  ])('keeps nothing that was said once its page had ended the video, of which it hears %s', async (when, setBeforeMs, setSinceMs) => {
    const { sessionId, root } = await start({ meetingId: 'standstill' })
    await call('mark-video-started', sessionId)
    await call('append-chunk', sessionId, video)
    hear()
    // The headset is changed.
    publishMeetingMediaAudio(Buffer.alloc(6400), 2, 2)
    const endedAt = Date.now() + 20_000 + setBeforeMs
    standStill(setBeforeMs + setSinceMs)
    const heard = hearMinute()
    if (when === 'after that') await heard.then(() => delay(1000))
    await Promise.all([call('stop', sessionId, 'user', undefined, endedAt), heard])
    const { audio } = (await readSession(root))!
    expect(audio).toMatchObject({ received: true, partial: false, epochs: [1, 2] })
    await call('export-playback', sessionId)
    for (const name of ['microphone', 'system']) expect(Math.round((await watch(join(root, `processed/${name}.m4a`))).sound)).toBe(21)
  })

  it('keeps all of the sound when a full disk lets nothing be cut off', async () => {
    const { sessionId, root } = await start({ meetingId: 'standstill' })
    publishMeetingMediaAudio(Buffer.alloc(6400), 2, 2)
    const endedAt = Date.now() + 20_000
    standStill()
    await hearMinute()
    await failNext('appendFile', 'ENOSPC')
    await call('stop', sessionId, 'user', undefined, endedAt)
    expect(await readSession(root)).toMatchObject({ audio: { partial: true, frames: 1600 + 60 * 16_000 } })
    await call('export-playback', sessionId)
    expect(Math.round((await watch(join(root, 'processed/system.m4a'))).sound)).toBe(60)
  })
})

it('keeps all of a video’s sound that a busy machine brings late, though it hears late of the end, too', async () => {
  vi.useFakeTimers({ toFake: ['Date', 'performance'] })
  const { sessionId, root } = await start({ meetingId: 'busy' })
  const hearSlowly = (packets: number, pauseMs: number) => {
    for (let heard = 0; heard < packets; heard++) {
      vi.advanceTimersByTime(pauseMs)
      hear()
    }
  }
  hearSlowly(30, 200)
  const endedAt = Date.now()
  hearSlowly(30, 100)
  await call('stop', sessionId, 'user', undefined, endedAt)
  expect(await readSession(root)).toMatchObject({ audio: { frames: 60 * 1600 } })
})

it('records a meeting, exports it once, plays it under an address of its own, and deletes it', async () => {
  setTranscriptPositionProbe((meetingId) => (meetingId === 'a/b' ? 1234 : undefined))
  const folder = await call<string>('choose-output-directory')
  const { sessionId, root } = await start({ meetingId: 'a/b' })
  expect(dirname(root)).toMatch(new RegExp(`^${folder}/meeting-[0-9a-f]{32}$`))
  expect([askForPictures({ wantsAudio: true }), askForPictures({ page: {} }), askForPictures(), askForPictures()]).toEqual([
    undefined,
    undefined,
    WINDOW,
    undefined
  ])
  hear()
  const firstSourceFrame = { width: 1, height: 1, drawWidth: 1, drawHeight: 1, scale: 1, upscaled: false }
  await call('mark-video-started', sessionId, { ...DIAGNOSTICS, firstSourceFrame })
  await call('mark-video-started', sessionId, { ...DIAGNOSTICS, firstSourceFrame: undefined })
  await call('append-chunk', sessionId, video)
  expect([await call('list-recordings', 'a/b'), isMeetingVideoRecording()]).toMatchObject([[{ status: 'recording' }], true])
  await expect(call('export-playback')).rejects.toThrow('finish recording before exporting playback')

  // The page asks for the export the moment it hears of the stop.
  const exported = new Promise<MeetingMediaPlayback>((resolve) =>
    window.page.send.mockImplementation(
      (_, { type }: { type: string }) => type === 'stopped' && setImmediate(() => resolve(call('export-playback')))
    )
  )
  const stops = await Promise.all([
    call('stop', 'other'),
    call('stop', sessionId, 'meeting-ended', { name: 5 }),
    call('stop', sessionId, 'user')
  ])
  expect(stops).toMatchObject([null, { partial: false, videoBytes: video.length, audio: { received: true } }, null])
  const playback = await exported
  expect([await call('export-playback', sessionId), events()]).toEqual([playback, ['stopping', 'stopped', 'playback-ready']])
  expect(await readSession(root)).toMatchObject({
    reason: 'meeting-ended',
    transcriptOffsetMs: 1234,
    videoCapture: { firstSourceFrame },
    rawPruned: {}
  })
  expect(await getUploadableMeetingMediaRecording(sessionId)).toMatchObject({ playbackPath: playback.path, meetingId: 'a/b' })
  await expect(start({ meetingId: 'a/b' })).rejects.toThrow('meeting already has a video recording')

  const status = async (url: string) => (await schemes.answer(playableAddress(url), 'HEAD', {}))!.status
  const { url } = playback
  const urls = [url, `${url}?x`, url.replace('mp4', 'webm'), url.replace(/\/\/.{8}/, '//00000000')]
  expect(await Promise.all(urls.map(status))).toEqual([200, 404, 404, 404])

  setMeetingMediaUploadCheck(() => true)
  expect(await call('delete-recordings', [sessionId])).toMatchObject({ failedSessionIds: [sessionId] })
  setMeetingMediaUploadCheck(() => false)
  const { usedBytes } = await call<{ usedBytes: number }>('get-storage-usage')
  expect(usedBytes).toBeGreaterThan(video.length)
  expect(await call('delete-recordings', [sessionId, 'other', sessionId])).toEqual({
    deletedSessionIds: [sessionId],
    freedBytes: usedBytes,
    failedSessionIds: ['other']
  })
  expect([readdirSync(folder), await status(url), await call('list-meetings-with-video')]).toEqual([[], 404, []])
})

it('deletes all of a deleted meeting, whatever is being done with it, and nothing of another', async () => {
  const other = await record({ meetingId: 'other' })
  const exporting = await record()
  const stopUpload = vi.fn()
  setMeetingMediaUploadCheck(() => true, stopUpload)
  const playback = call('export-playback', exporting.sessionId).catch(() => {})
  await call('set-feature-enabled', false)
  await call('delete-of-meeting', 'm')
  await playback
  expect([existsSync(dirname(exporting.root)), existsSync(other.root)]).toEqual([false, true])
  expect(stopUpload.mock.calls).toEqual([[exporting.sessionId]])

  setMeetingMediaUploadCheck(() => false)
  await pageLoads()
  const running = await start()
  await call('append-chunk', running.sessionId, video)
  await call('delete-of-meeting', 'm')
  expect(existsSync(running.root)).toBe(false)
  // A folder that is another recording's is left alone.
  rmSync(other.root, { recursive: true })
  const { root } = await record({ meetingId: 'third' })
  cpSync(root, other.root, { recursive: true })
  await call('delete-of-meeting', 'other')
  expect([existsSync(other.root), await call('list-meetings-with-video')]).toEqual([true, ['other', 'third']])
})

it('takes an upload for a second copy only once it plays there', async () => {
  const { root } = await record()
  const hasCopy = async (status?: string) => {
    backend.status = status
    const { recordings } = await call<MeetingMediaStorageUsage>('get-storage-usage')
    return recordings[0]?.hasCopy
  }
  expect(await hasCopy('READY')).toBe(false)
  writeFileSync(join(root, 'upload.json'), '{"attempt":1,"recordingId":"r","uploaded":true}')
  expect([await hasCopy('PROCESSING'), await hasCopy('PROCESSING_FAILED'), await hasCopy()]).toEqual([false, false, false])
  expect([await hasCopy('READY'), await hasCopy()]).toEqual([true, true])
  expect([await hasCopy('DELETED'), await hasCopy()]).toEqual([false, false])
})

it.each<[string, string, ...unknown[]]>([
  ['invalid capture options', 'start', { sourceId: WINDOW, resolution: '720p' }],
  ['invalid audio option', 'start', { sourceId: WINDOW, includeAudio: 1 }],
  ['invalid meeting ID', 'start', { sourceId: WINDOW, meetingId: 'a\nb' }],
  ['invalid recording format', 'start', { sourceId: WINDOW, format: 'avi' }],
  ['select an allowed window or screen source', 'start', { sourceId: 'window:2:0' }],
  ['no matching active capture', 'append-chunk', 'other', video],
  ['invalid video timing entry', 'append-video-timestamp', 'other', FRAME],
  ['invalid stop reason', 'stop', 'other', 'bored'],
  ['no paused capture to resume', 'resume-capture', 'other'],
  ['no matching finalized capture', 'export-playback', 'other'],
  ['no finalized capture to export', 'export-playback'],
  ['invalid meeting ID', 'list-recordings', 'x'.repeat(257)],
  ['invalid recording sessions', 'delete-recordings', ['']],
  ['no matching finalized capture', 'reveal-output', '..']
])('says "%s" to %s', async (message, name, ...values) => {
  await expect(call(name, ...values)).rejects.toThrow(message)
})

it('starts one capture only, of a window that is still there, while it is switched on', async () => {
  sourceIds = [SCREEN]
  await expect(start()).rejects.toThrow('select an allowed window or screen source')
  const [first, second] = await Promise.allSettled([start({ sourceId: SCREEN }), start({ sourceId: SCREEN })])
  expect(second).toMatchObject({ reason: { message: 'capture already active' } })
  const { sessionId, root } = (first as PromiseFulfilledResult<CaptureStartResult>).value
  await expect(call('mark-video-started', sessionId, { ...DIAGNOSTICS, sizedTrack: { width: 0 } })).rejects.toThrow(
    'invalid video capture diagnostics'
  )
  await call('set-feature-enabled', false)
  expect(askForPictures()).toBeUndefined()
  await settled()
  expect(await readSession(root)).toMatchObject({ reason: 'page-left', partial: true })
  await expect(start()).rejects.toThrow('meeting media capture unavailable')
})

it('waits 30 seconds for a page that reloads, with the sound going on', async () => {
  vi.useFakeTimers()
  const { sessionId, root } = await start()
  await call('mark-video-started', sessionId, DIAGNOSTICS)
  await call('append-chunk', sessionId, video)
  window.page.emit('did-start-document')
  await call('set-feature-enabled', false)
  hear()
  await expect(call('append-chunk', sessionId, video)).rejects.toThrow('capture is paused for a page reload')
  await vi.advanceTimersByTimeAsync(29_000)
  await pageLoads()
  expect(askForPictures()).toBeUndefined()
  expect(await call('get-resumable-capture')).toEqual({
    sessionId,
    sourceId: WINDOW,
    format: 'mp4',
    meetingId: 'm',
    resolution: '720p',
    requestedResolution: '1080p'
  })
  await call('resume-capture', sessionId, WINDOW)
  await call('mark-video-started', sessionId)
  await call('append-chunk', sessionId, video)
  await vi.advanceTimersByTimeAsync(15_001)
  expect([askForPictures(), events()]).toEqual([undefined, []])

  window.page.emit('process-gone')
  await vi.advanceTimersByTimeAsync(30_000)
  await settled()
  const segment = { bytes: video.length, videoStartedMonotonicNs: expect.any(String) }
  expect(await readSession(root)).toMatchObject({
    reason: 'page-left',
    partial: true,
    audio: { frames: 1600 },
    videoSegments: [segment, segment]
  })
})

it.each([
  ['in time', 0, 40],
  ['late, as while the app starts', 300, 340],
  ['after the clock was set back', -60_000, 40],
  ['after the clock was set ahead', 3_600_000, 40]
])('knows when a video began though the page tells of it %s', async (_, sinceFirstFrameMs, ageMs) => {
  vi.useFakeTimers()
  const { sessionId, root } = await start()
  await call('mark-video-started', sessionId, undefined, Date.now() - sinceFirstFrameMs)
  const startedNs = String(process.hrtime.bigint() - BigInt(ageMs) * 1_000_000n)
  await call('append-chunk', sessionId, video)
  await call('stop', sessionId)
  expect(await readSession(root)).toMatchObject({ videoStartedMonotonicNs: startedNs })
})

it('goes on with another source when the page has lost its own, however long it waits for one after a reload', async () => {
  vi.useFakeTimers()
  const { sessionId, root } = await start()
  await call('append-chunk', sessionId, video)
  await call('resume-capture', sessionId, '')
  window.page.emit('did-start-document')
  await pageLoads()
  expect(await call('get-resumable-capture')).toMatchObject({ sessionId, sourceId: '' })
  await call('resume-capture', sessionId, '')
  expect([askForPictures(), isMeetingVideoRecording()]).toEqual([undefined, false])
  await vi.advanceTimersByTimeAsync(31_000)
  sourceIds = [SCREEN]
  await call('list-windows')
  await expect(call('resume-capture', sessionId, WINDOW)).rejects.toThrow('select an allowed window or screen source')
  await call('resume-capture', sessionId, SCREEN)
  expect(askForPictures()).toBe(SCREEN)
  await call('append-chunk', sessionId, video)
  await call('stop', sessionId)
  expect(await readSession(root)).toMatchObject({ videoSegments: [{ bytes: video.length }, { bytes: video.length }] })
})

it('notes in the log what may spoil a video, each thing once, and stops for none of it', async () => {
  vi.useFakeTimers()
  const { sessionId } = await start({ sourceId: SCREEN })
  await call('mark-video-started', sessionId)
  sourceIds = []
  power.emit('lock-screen')
  for (let times = 0; times < 3; times++) screens.emit('changed')
  await vi.advanceTimersByTimeAsync(7000)
  await call('append-video-timestamp', sessionId, FRAME)
  vi.mocked(listCaptureSources).mockRejectedValueOnce(new Error('no')).mockRejectedValueOnce(new Error('no'))
  sourceIds = [SCREEN]
  await vi.advanceTimersByTimeAsync(3000)
  await call('stop', sessionId)
  power.emit('suspend')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(impacts()).toEqual([
    ...['lock-screen', 'display-metrics-changed', 'source-missing', 'video-frames-stalled', 'video-frames-resumed'],
    ...['source-enumeration-failed', 'source-enumeration-recovered', 'source-returned', 'capture-stopping']
  ])
})

it('ends the pictures at a sign-out, and shows the next account nothing of the former one', async () => {
  const endStreams = vi.spyOn(displayCapture, 'endStreams')
  const former = signedIn.userId
  const earlier = await record({ meetingId: 'earlier' })
  const { url } = await call<MeetingMediaPlayback>('export-playback')
  await record({ meetingId: 'exporting' })
  const exporting = call('export-playback').catch(String)
  const { sessionId, root } = await start()
  await call('append-chunk', sessionId, video)
  window.page.send.mockClear()
  endStreams.mockClear()
  signedIn.userId = ''
  clearMeetingMediaRecordings()
  // Without waiting for the disk.
  expect(endStreams).toHaveBeenCalled()
  await pageLoads()
  await expect(start({ meetingId: 'late' })).rejects.toThrow('meeting media capture unavailable')
  await signIn('next')
  expect(await exporting).toBe('Error: recording access was revoked')
  expect([events(), await readSession(root)]).toMatchObject([['stopping'], { reason: 'source-closed', partial: true }])
  expect([await call('list-meetings-with-video'), (await schemes.answer(playableAddress(url), 'GET', {}))!.status]).toEqual([[], 404])

  await signIn(former)
  expect(await call('list-meetings-with-video')).toEqual(['earlier', 'exporting', 'm'])
  expect(await call('export-playback', earlier.sessionId)).toMatchObject({ path: join(earlier.root, 'processed/playback.mp4') })
})

it('lets a meeting try again whose capture got no picture, whether it was stopped or the app was killed', async () => {
  const onlySound = await start()
  hear()
  await call('stop', onlySound.sessionId, 'recorder-error')
  const nothing = await start()
  expect(await call('stop', nothing.sessionId)).toMatchObject({ partial: true })
  expect(events()).not.toContain('error')
  const killed = await start()
  cpSync(killed.root, `${killed.root}-then`, { recursive: true })
  await signIn(signedIn.userId)
  cpSync(`${killed.root}-then`, killed.root, { recursive: true })
  await signIn(signedIn.userId)
  expect(await call('list-recordings', 'm')).toMatchObject([onlySound, killed].map(({ sessionId }) => ({ sessionId, videoBytes: 0 })))
  await record()
})

it('stops on a full disk and on one that fails, and keeps what it has', async () => {
  const full = await start({ meetingId: 'full' })
  await call('append-chunk', full.sessionId, video)
  const makeRoom = leaveFree(1)
  hear()
  await vi.waitFor(() => expect(events()).toEqual(['stopping', 'stopped']), 10_000)
  expect(window.heard('meeting-media:event')[0]).toMatchObject({ cannotWrite: true })
  await expect(start()).rejects.toThrow('Could not initialize capture output')
  makeRoom()

  const failing = await start({ meetingId: 'failing' })
  await call('append-chunk', failing.sessionId, video)
  await failNext('appendFile', 'EIO')
  await expect(call('append-chunk', failing.sessionId, video)).rejects.toThrow('capture storage failed')
  expect(window.heard('meeting-media:event').at(-1)).toMatchObject({
    message: 'Capture could not be finalized; partial output may be available.'
  })
  await signIn(signedIn.userId)
  for (const { sessionId, meetingId } of [full, failing]) {
    expect(await call('get-latest-recording', meetingId)).toMatchObject({ partial: true, videoBytes: video.length })
    expect(existsSync((await call<MeetingMediaPlayback>('export-playback', sessionId)).path)).toBe(true)
  }
})

it('takes no folder in which others may write: not at the choice, for a new video or for an export', async () => {
  const folder = join(userData, 'chosen')
  mkdirSync(folder, { recursive: true })
  chmodSync(userData, 0o755)
  const refused = /Other users of this computer can write in .*chosen.* Let only yourself write there/
  const refusesWhileOpen = async (attempt: () => Promise<unknown>) => {
    chmodSync(folder, 0o777)
    await expect(attempt()).rejects.toThrow(refused)
    chmodSync(folder, 0o700)
    return await attempt()
  }
  expect(await refusesWhileOpen(() => call('choose-output-directory'))).toBe(folder)
  const { sessionId } = (await refusesWhileOpen(record)) as CaptureStartResult
  await refusesWhileOpen(() => call('export-playback', sessionId))
})

it('has room for the sound of four hours, with a line in the journal for every 20 ms', async () => {
  await record()
  expect(vi.mocked(createMeetingAudioStore).mock.lastCall![0].maxBytes).toBeGreaterThan(4 * 3600 * (16_000 * 4 + 50 * 250))
})

it('does not call a recording on an unplugged disk lost, and exports it when the disk is back', async () => {
  const folder = await call<string>('choose-output-directory')
  const { sessionId } = await record()
  renameSync(folder, `${folder}-away`)
  await expect(call('export-playback', sessionId)).rejects.toThrow("the recording's folder could not be used")
  renameSync(`${folder}-away`, folder)
  expect(await call('export-playback', sessionId)).toMatchObject({ sessionId })
})

it('deletes no folder that has become somebody else’s', async () => {
  const { sessionId, root } = await record()
  writeFileSync(join(root, 'session.json'), '{"sessionId": "other"}')
  expect([await call('delete-recordings', [sessionId]), existsSync(root)]).toMatchObject([{ failedSessionIds: [sessionId] }, true])
})

// The last one: no capture starts after it.
it('finishes the capture of a window that closes, and any at the end of the app', async () => {
  const closed = await start()
  window.destroy()
  await settled()
  expect([events(), await readSession(closed.root)]).toMatchObject([[], { reason: 'page-left', partial: true }])
  await pageLoads()
  const { root } = await start()
  const late = start().catch(String)
  await finalizeMeetingMediaCapture()
  expect([await late, await readSession(root)]).toMatchObject([
    'Error: capture unavailable while app is quitting',
    { reason: 'source-closed' }
  ])
})
