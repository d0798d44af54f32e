/*
 * Runs the uploader on a real temporary folder, before a backend and a storage that live in
 * memory. The map `parts` ties the two together: the fake backend hands out the part number as the
 * address, `putPart` files the body under it, and `remote` lists the map as the uploaded parts. A
 * test changes an answer or a file, starts a run and waits with `ended` until it has settled. The
 * emitted states, the ids used for creation, the stored note and the recorded waits then show
 * which way the run went.
 */
import { createHash, randomBytes } from 'node:crypto'
import { once } from 'node:events'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import type { MeetingRecording } from '#packages/openapi-client/operations/index.ts'
import type { MeetingVideoUploadState } from '#shared/media/meeting-video-upload.ts'
import { fileSystem } from './file-system.ts'
import { MeetingRecordingApiError } from './meeting-recordings-api.ts'
import { MeetingVideoUploader } from './meeting-video-uploader.ts'
import { INVALID_MEDIA_CODE, MEETING_HAS_VIDEO_CODE } from './recording-status.ts'
import { failed } from './upload-failures.ts'
import type { UploaderDependencies } from './upload-run.ts'

type Api = UploaderDependencies['api']

const PART_SIZE = 100
const UPLOADED = { status: 'uploaded' }
const PAUSED = { status: 'paused' }
/**
 * The operation is `read` whichever call is refused, which does no harm where errors are told
 * apart by `isRefusal`, as that looks at the status alone.
 */
const refusal = (status: number, code?: string) => new MeetingRecordingApiError('read', status, code)

/** An uploader with a real recording's folder, before a backend that takes everything. */
function setUp({ bytes = 450, stored }: { bytes?: number; stored?: object } = {}) {
  const root = mkdtempSync(join(tmpdir(), 'upload-'))
  onTestFinished(() => rmSync(root, { recursive: true, force: true }))
  const playbackPath = join(root, 'playback.webm')
  const storedPath = join(root, 'upload.json')
  // The first four bytes are the ones `readMediaHeader` expects of a WebM. The random rest makes
  // parts that were swapped or sent twice show up when the file is compared.
  const file = Buffer.concat([Buffer.from('1a45dfa3', 'hex'), randomBytes(bytes - 4)])
  writeFileSync(playbackPath, file)
  if (stored) writeFileSync(storedPath, JSON.stringify(stored))
  const recording = { sessionId: 's', meetingId: 'm', root, playbackPath, format: 'webm' as const, createdAt: '2026-10-01T10:00:00.000Z' }

  const parts = new Map<number, Uint8Array>()
  // Reads `parts` at the time of the call, so a recording fetched in the middle of an upload lists
  // what has arrived by then.
  const remote = (fields?: Partial<MeetingRecording>): MeetingRecording => ({
    id: 'r',
    status: 'UPLOADING',
    bytes_total: bytes,
    part_size: PART_SIZE,
    part_count: Math.ceil(bytes / PART_SIZE),
    uploaded_parts: [...parts].map(([part_number, { length }]) => ({ part_number, size_bytes: length })),
    ...fields
  })
  const api = {
    createRecording: vi.fn<Api['createRecording']>(async () => remote()),
    getRecording: vi.fn<Api['getRecording']>(async () => remote()),
    createPartUploadUrl: vi.fn<Api['createPartUploadUrl']>(async (_session, _id, part, { sha256_b64 }) => ({
      url: String(part),
      required_headers: { Host: 'storage', 'Content-Length': '1', checksum: sha256_b64 }
    })),
    completeRecording: vi.fn<Api['completeRecording']>(async () => remote({ status: 'READY' }))
  }
  const takePart: UploaderDependencies['putPart'] = async (url, headers, body) => {
    // The comparison is exact: `Host` and `Content-Length`, which the fake backend also asks for,
    // must have been left out before this point, and the checksum must fit the bytes that really
    // came. Anything else gets a 400.
    if (JSON.stringify(headers) !== JSON.stringify({ checksum: createHash('sha256').update(body).digest('base64') })) return 400
    parts.set(Number(url), body)
    return 200
  }
  const states: MeetingVideoUploadState[] = []
  // The file system is copied so that a test can replace one of its functions without changing the
  // shared object.
  const dependencies = {
    api,
    fileSystem: { ...fileSystem },
    getSession: vi.fn<UploaderDependencies['getSession']>(() => ({ token: 't', userId: 'ann', orgId: 'acme' })),
    putPart: vi.fn(takePart),
    emit: (_: string, state: MeetingVideoUploadState) => void states.push(state),
    onFailure: vi.fn(),
    sleep: vi.fn<NonNullable<UploaderDependencies['sleep']>>(async () => {})
  }
  const uploader = new MeetingVideoUploader(dependencies)
  async function ended(): Promise<MeetingVideoUploadState | undefined> {
    // The uploader forgets a run just before it emits the closing state, in the same synchronous
    // stretch, so the last entry is the final state by the time this poll sees the run gone.
    await vi.waitUntil(() => !uploader.isUploading('s'), { interval: 2, timeout: 30_000 })
    return states.at(-1)
  }
  return {
    ...dependencies,
    ...{ uploader, recording, file, parts, remote, takePart, states, storedPath, ended },
    // `start` runs synchronously and its result is dropped; what counts is the state at the end.
    upload: () => (uploader.start(recording), ended()),
    stored: () => readFileSync(storedPath, 'utf8'),
    assembled: () => Buffer.concat([...parts].sort(([one], [other]) => one - other).map(([, part]) => part)),
    clientIds: () => api.createRecording.mock.calls.map(([, request]) => request.client_recording_id),
    waits: () => dependencies.sleep.mock.calls.map(([ms]) => ms)
  }
}
type Setting = ReturnType<typeof setUp>

// 450 bytes make five parts with a last one of 50, while 400 divide evenly into four, where a
// wrong count would leave an empty fifth.
it.each([450, 400])('uploads %i bytes in one run, however often it is started, and then never again', async (bytes) => {
  const { uploader, recording, api, states, file, ...upload } = setUp({ bytes })
  writeFileSync(join(recording.root, 'session.json'), '{"transcriptOffsetMs":1200}')
  const begun = { status: 'uploading', uploadedBytes: 0, totalBytes: 0 }
  // The elements are evaluated in order, so `states` is spread after both starts. Three equal
  // entries mean that the second start joined the first run and published nothing more.
  expect([uploader.start(recording), uploader.start(recording), ...states]).toEqual([begun, begun, begun])
  expect(await upload.ended()).toEqual(UPLOADED)

  expect(upload.assembled()).toEqual(file)
  expect(states.at(-2)).toEqual({ status: 'uploading', uploadedBytes: bytes, totalBytes: bytes })
  expect(upload.stored()).toBe('{"attempt":1,"recordingId":"r","uploaded":true}')
  // The note on disk is enough for this second run, so neither a read nor another creation may
  // reach the backend.
  expect(await upload.upload()).toEqual(UPLOADED)
  expect(api.getRecording).not.toHaveBeenCalled()
  expect(api.createRecording.mock.calls.map(([, request]) => request)).toEqual([
    {
      meeting_id: 'm',
      client_recording_id: 's:1',
      media_format: 'WEBM',
      file_name: 'playback.webm',
      bytes_total: bytes,
      recording_started_at: recording.createdAt,
      transcript_offset_ms: 1200
    }
  ])
})

it('holds three parts at most, however many there are', async () => {
  const upload = setUp({ bytes: 200 * PART_SIZE })
  let [held, mostHeld] = [0, 0]
  upload.fileSystem.readRange = (path, start, length) => {
    // Reads of another length are not parts and are left out. A part counts as held from the start
    // of its read until its transfer has settled, which covers the time its bytes are in memory.
    if (length === PART_SIZE) mostHeld = Math.max(mostHeld, ++held)
    return fileSystem.readRange(path, start, length)
  }
  upload.putPart.mockImplementation((...part) => upload.takePart(...part).finally(() => held--))
  expect([await upload.upload(), mostHeld]).toEqual([UPLOADED, 3])
})

describe('an upload begun earlier', () => {
  // The attempt is deliberately not a whole number; a fresh start from this note must still use
  // the whole-numbered id `s:3`.
  const stored = { attempt: 2.5, recordingId: 'r' }

  it('goes on with the parts that are missing or have the wrong size', async () => {
    const { parts, file, ...upload } = setUp({ stored })
    // Part 3 has 50 bytes where 100 belong, so it counts as missing. That leaves 200 of 450 bytes
    // done, and parts 3, 4 and 5 to send.
    parts.set(1, file.subarray(0, 100)).set(2, file.subarray(100, 200)).set(3, file.subarray(200, 250))
    expect(await upload.upload()).toEqual(UPLOADED)
    expect(upload.states[1]).toEqual({ status: 'uploading', uploadedBytes: 200, totalBytes: 450 })
    expect(upload.putPart.mock.calls.map(([part]) => part).sort()).toEqual(['3', '4', '5'])
    expect([upload.assembled(), upload.clientIds()]).toEqual([file, []])
  })

  // The columns are the backend's answer, the state shown before the upload, its end, and the ids
  // of new recordings. With 451 bytes the two states differ in kind: `getState` looks at the
  // status and shows a pause, while the run finds that the size does not fit the file and begins
  // anew.
  it.each<[Partial<MeetingRecording> | Error, object, object, string[]]>([
    [{ status: 'PROCESSING_FAILED' }, UPLOADED, UPLOADED, []],
    [{ status: 'COMPLETING' }, PAUSED, UPLOADED, []],
    [{ bytes_total: 451 }, PAUSED, UPLOADED, ['s:3']],
    [{ status: 'UPLOAD_FAILED' }, { status: 'not-uploaded' }, UPLOADED, ['s:3']],
    [{ status: 'UPLOAD_FAILED', failure_code: INVALID_MEDIA_CODE }, failed('invalid-media'), failed('invalid-media'), []],
    [refusal(404), { status: 'not-uploaded' }, UPLOADED, ['s:3']],
    [refusal(403), failed('unavailable'), failed('unavailable'), []],
    [refusal(503), PAUSED, failed('server'), []]
  ])('is judged by the backend’s answer %o', async (answer, shown, end, created) => {
    const { uploader, recording, api, ...upload } = setUp({ stored })
    api.getRecording.mockImplementation(async () => (answer instanceof Error ? Promise.reject(answer) : upload.remote(answer)))
    // The state is asked for first, so the upload starts from whatever `getState` has left in the
    // note.
    expect([await uploader.getState(recording), await upload.upload(), upload.clientIds()]).toEqual([shown, end, created])
    // A new recording takes all five parts of the 450 bytes; without one, nothing may have been
    // sent.
    expect(upload.parts.size).toBe(created.length * 5)
  })

  it('begins anew after it has expired', async () => {
    const upload = setUp({ stored })
    upload.api.createPartUploadUrl.mockRejectedValueOnce(refusal(410))
    // The run that meets the 410 fails, but it leaves a note with the next attempt and no
    // recording id. The following run therefore creates `s:3` and does not ask for the expired
    // recording again.
    expect([await upload.upload(), upload.stored()]).toEqual([failed('expired'), '{"attempt":3}'])
    expect([await upload.upload(), upload.clientIds()]).toEqual([UPLOADED, ['s:3']])
  })
})

// The last column lists the waits between tries. A lasting fault is tried four times, with 1, 2
// and 4 seconds in between, before the run fails. A 403 from the storage is worth another try
// because a new address may work, whereas a 400 ends the run without any wait.
it.each<[string, (setting: Setting) => unknown, object, number[]]>([
  ['a storage that fails once', ({ putPart }) => putPart.mockResolvedValueOnce(500), UPLOADED, [1000]],
  ['an expired address', ({ putPart }) => putPart.mockResolvedValueOnce(403), UPLOADED, [1000]],
  ['a busy backend', ({ api }) => api.createPartUploadUrl.mockRejectedValueOnce(refusal(429)), UPLOADED, [1000]],
  ['a backend that stays down', ({ api }) => api.createPartUploadUrl.mockRejectedValue(refusal(503)), failed('server'), [1000, 2000, 4000]],
  ['no network', ({ putPart }) => putPart.mockRejectedValue(new TypeError('offline')), failed('network'), [1000, 2000, 4000]],
  ['a rejected part', ({ putPart }) => putPart.mockResolvedValue(400), failed('server'), []],
  [
    'a refused address',
    ({ api }) => api.createPartUploadUrl.mockRejectedValue(refusal(422, INVALID_MEDIA_CODE)),
    failed('invalid-media'),
    []
  ],
  ['a deleted file', ({ recording }) => rmSync(recording.playbackPath), failed('file'), []],
  ['an empty file', ({ recording }) => truncateSync(recording.playbackPath), failed('invalid-media'), []],
  ['a damaged note of the upload', ({ storedPath }) => writeFileSync(storedPath, '{"att'), UPLOADED, []]
])('meets %s', async (_, trouble, end, waits) => {
  // One part keeps the list of waits readable, as parallel parts would mix theirs into it.
  const upload = setUp({ bytes: PART_SIZE })
  trouble(upload)
  expect([await upload.upload(), upload.waits()]).toEqual([end, waits])
})

it('tries three ids when they are taken, but only one for a meeting that has a video', async () => {
  const upload = setUp()
  // The single rejection is used up first, by the first upload; each later creation gets the plain
  // 409.
  upload.api.createRecording.mockRejectedValueOnce(refusal(409, MEETING_HAS_VIDEO_CODE)).mockRejectedValue(refusal(409))
  expect([await upload.upload(), await upload.upload()]).toEqual([failed('meeting-has-video'), failed('server')])
  // The first upload stops after `s:1`, since another id would not help a meeting that has a
  // video. The second begins with `s:1` again and gives up after `s:3`.
  expect(upload.clientIds()).toEqual(['s:1', 's:1', 's:2', 's:3'])
  expect(upload.onFailure).toHaveBeenCalledTimes(2)
})

it('sends no part of a file that has become shorter as if it were whole', async () => {
  const { api, recording, ...upload } = setUp()
  // The file shrinks after the recording was created for 450 bytes. Part 5 should hold 50 bytes,
  // but only 20 are left, so it must not be sent and the recording must not be completed.
  api.createRecording.mockImplementation(async () => (truncateSync(recording.playbackPath, 420), upload.remote()))
  expect([await upload.upload(), upload.parts.has(5)]).toEqual([failed('file'), false])
  expect(api.completeRecording).not.toHaveBeenCalled()
})

// The columns are the answer to the completion, what a later read shows, the end, and the number
// of waits of 2 seconds. A completion without an answer may still have arrived, so the read
// decides: `PROCESSING` means that it did. A recording still `COMPLETING` after five waits ends as
// a pause and not as a failure.
it.each<[Partial<MeetingRecording> | 'no answer', Partial<MeetingRecording>, object, number]>([
  ['no answer', { status: 'PROCESSING' }, UPLOADED, 0],
  ['no answer', { status: 'UPLOADING' }, failed('network'), 0],
  [{ status: 'COMPLETING' }, { status: 'READY' }, UPLOADED, 1],
  [{ status: 'COMPLETING' }, { status: 'COMPLETING' }, PAUSED, 5],
  [{ status: 'COMPLETING' }, { status: 'UPLOAD_FAILED' }, failed('server'), 1],
  [{ status: 'UPLOAD_FAILED', failure_code: INVALID_MEDIA_CODE }, {}, failed('invalid-media'), 0]
])('completes with %o and then reads %o', async (answer, later, end, polls) => {
  const { api, remote, ...upload } = setUp()
  api.completeRecording.mockImplementation(async () => (answer === 'no answer' ? Promise.reject(new Error('time-out')) : remote(answer)))
  api.getRecording.mockImplementation(async () => remote(later))
  expect([await upload.upload(), upload.waits()]).toEqual([end, Array<number>(polls).fill(2000)])
})

describe('a pause', () => {
  async function stalled(): Promise<Setting> {
    const upload = setUp()
    // The transfer hangs until its signal is aborted and then rejects, as a cut connection would.
    upload.putPart.mockImplementation((_url, _headers, _body, signal) => once(signal, 'abort').then(() => Promise.reject(new Error('cut'))))
    upload.uploader.start(upload.recording)
    // Three of the five parts are on their way, the most that a run sends at once, so nothing more
    // happens until the pause.
    await vi.waitUntil(() => upload.putPart.mock.calls.length === 3, { timeout: 30_000 })
    // Transfers already begun keep hanging; those of a resumed run go through.
    upload.putPart.mockImplementation(upload.takePart)
    // Emptied in place, because `emit` goes on pushing to this same array.
    upload.states.length = 0
    return upload
  }

  it('cuts the transfers, and is no failure', async () => {
    const { uploader, ...upload } = await stalled()
    // A paused run still counts as uploading until its transfers have been wound up.
    expect([uploader.pause('s'), uploader.isUploading('s')]).toEqual([PAUSED, true])
    await upload.ended()
    // One state comes from the pause itself and one from the end of the run. The cut transfers are
    // neither tried again nor reported.
    expect([upload.states, upload.waits(), upload.onFailure.mock.calls]).toEqual([[PAUSED, PAUSED], [], []])
  })

  it('is not heard of again once the upload was resumed', async () => {
    const upload = await stalled()
    upload.uploader.pause('s')
    expect(await upload.upload()).toEqual(UPLOADED)
    // The new run has taken the old one's place, so the old one ends without emitting, and the
    // pause at index 0 stays the only one.
    expect(upload.states.findLastIndex(({ status }) => status === 'paused')).toBe(0)
  })

  it('lets the next run wait for a recording that is just being created', async () => {
    const { uploader, recording, api, ...upload } = setUp()
    api.createRecording.mockImplementation(async () => {
      // The second run starts while the first one's creation is still open. It has to wait for
      // that to settle and then find the new recording in the note; otherwise it would create one
      // too, and `s:1` would be listed twice.
      uploader.pause('s')
      uploader.start(recording)
      // Time for a run that did not wait to get here too.
      await new Promise((resolve) => setTimeout(resolve, 50))
      return upload.remote()
    })
    expect([await upload.upload(), upload.clientIds()]).toEqual([UPLOADED, ['s:1']])
  })
})

it('uploads nothing without the account that began it', async () => {
  const { uploader, recording, api, getSession, ...upload } = setUp()
  getSession.mockReturnValueOnce(undefined)
  // Without a session no run comes into being, so nothing is emitted either.
  expect([uploader.start(recording), upload.states]).toEqual([PAUSED, []])
  // Another account signs in while the recording is being created. The run belongs to `ann` and
  // must stop before it asks for a part's address.
  api.createRecording.mockImplementation(
    async () => (getSession.mockReturnValue({ token: 'u', userId: 'bob', orgId: 'acme' }), upload.remote())
  )
  expect(await upload.upload()).toEqual(PAUSED)
  expect(api.createPartUploadUrl).not.toHaveBeenCalled()
})

describe('the note of the upload', () => {
  /** Takes the place of the file's draft, so that no write gets through. */
  const block = ({ storedPath }: Setting) => mkdirSync(`${storedPath}.tmp`)

  it('fails no upload by being unwritable, and is never left half written', async () => {
    const upload = setUp()
    // The first note has been written by now, and the later ones fail. The old note must stay
    // readable as it was, without the recording id.
    upload.api.createRecording.mockImplementation(async () => (block(upload), upload.remote()))
    expect([await upload.upload(), upload.stored()]).toEqual([UPLOADED, '{"attempt":1}'])

    // Written straight to the final path, past the draft that is still blocked. `getState` then
    // cannot note the end of the upload, but must report it all the same.
    writeFileSync(upload.storedPath, '{"attempt":1,"recordingId":"r"}')
    upload.api.getRecording.mockResolvedValue(upload.remote({ status: 'READY' }))
    expect(await upload.uploader.getState(upload.recording)).toEqual(UPLOADED)
  })

  it('does not bring back the folder of a deleted recording', async () => {
    const { uploader, recording, api, remote } = setUp({ stored: { attempt: 1, recordingId: 'r' } })
    // The folder vanishes while the backend is being asked, so the attempt to note the upload as
    // done comes too late and must not create it again.
    api.getRecording.mockImplementation(async () => (rmSync(recording.root, { recursive: true }), remote({ status: 'READY' })))
    await uploader.getState(recording)
    expect(existsSync(recording.root)).toBe(false)
  })
})
