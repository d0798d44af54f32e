/*
 * Drives uploads over HTTP against a real backend, started anew for each test on a temporary data
 * folder. The helpers follow the steps of an upload: create, presign, put; send does the last two
 * for several parts at once. The variables set in beforeEach are shared with the helpers, so a
 * test that restarts the backend must replace both backend and client.
 */
import { createHash, randomBytes } from 'node:crypto'
import { existsSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it } from 'vitest'
import type { MeetingRecording, PartUploadTarget } from '#packages/openapi-client/operations/index.ts'
import { addMeeting } from '../meetings/new-meeting.ts'
import { startBackend, type Backend } from '../start-backend.ts'
import { TestClient } from '../test-client.ts'

const PATH = '/api/v1/meeting_recordings'
/**
 * 20,008 bytes make three parts: two of 8192, the smallest part size, and a last one of 3624.
 */
const video = Buffer.concat([Buffer.from('\0\0\0\x08ftyp'), randomBytes(20_000)])
let dataFolder: string
let backend: Backend
let client: TestClient
let meetingId: string

beforeEach(async () => {
  dataFolder = mkdtempSync(join(tmpdir(), 'recordings-'))
  backend = await startBackend({ dataFolder })
  client = new TestClient(backend)
  meetingId = addMeeting(backend.records, client.userId, { title: 'Demo' }).id
})
// Reads the variable at the end, so it closes the backend that a test started last.
afterEach(() => backend.close())

const ask = (method: string, path: string, body?: object) =>
  client.send<{ recording: MeetingRecording; details?: object }>(method, PATH + path, body)
const create = (client_recording_id: string, fields?: object) =>
  ask('POST', '', {
    meeting_id: meetingId,
    client_recording_id,
    media_format: 'MP4',
    file_name: 'playback.mp4',
    bytes_total: video.length,
    recording_started_at: '2026-10-01T10:00:00.000Z',
    ...fields
  })
/**
 * Parts count from 1, and subarray stops at the end of the video: part 3 asks for 16,384 to 24,576
 * and gets 3624 bytes.
 */
const partOf = ({ part_size }: MeetingRecording, number: number) => video.subarray((number - 1) * part_size, number * part_size)
const presign = ({ id }: MeetingRecording, number: number, bytes: Buffer) =>
  client.send<PartUploadTarget>('POST', `${PATH}/${id}/parts/${number}/_presign`, {
    size_bytes: bytes.length,
    sha256_b64: createHash('sha256').update(bytes).digest('base64')
  })

async function put({ url, required_headers }: PartUploadTarget, body: Buffer, more?: Record<string, string>): Promise<number> {
  // The content-length is left to fetch, which takes it from the body; a shortened body therefore
  // no longer fits the signed length.
  const headers = { 'x-checksum-sha256': required_headers['x-checksum-sha256']!, ...more }
  return (await fetch(url, { method: 'PUT', headers, body: new Uint8Array(body) })).status
}

async function send(recording: MeetingRecording, ...numbers: number[]): Promise<number[]> {
  const parts = numbers.map((number) => [number, partOf(recording, number)] as const)
  // The parts travel at the same time, but Promise.all keeps the statuses in the order of the
  // numbers passed in.
  return await Promise.all(parts.map(async ([number, bytes]) => put((await presign(recording, number, bytes)).body, bytes)))
}

it('assembles parts sent before and after a restart, plays the video, and deletes it with its meeting', async () => {
  const { recording } = (await create('a:1')).body
  expect(recording).toMatchObject({ status: 'CREATED', part_count: 3, uploaded_parts: [] })
  // Sent out of order and with a gap, to show that the parts are listed by number and that part 2
  // can follow after the restart.
  await send(recording, 3, 1)
  await backend.close()
  backend = await startBackend({ dataFolder })
  client = new TestClient(backend)
  expect((await ask('GET', `/${recording.id}`)).body.recording).toMatchObject({
    status: 'UPLOADING',
    uploaded_parts: [1, 3].map((number) => ({ part_number: number, size_bytes: partOf(recording, number).length }))
  })
  // Two of three parts are not enough, and the refusal leaves the upload open for the missing one.
  expect((await ask('POST', `/${recording.id}/_complete`)).status).toBe(409)
  await send(recording, 2)
  // Polled because an assembly that takes longer than a second is first answered as COMPLETING.
  await expect.poll(async () => (await ask('POST', `/${recording.id}/_complete`)).body.recording.status).toBe('READY')

  const { body } = await client.call('MeetingService', 'listMeetingsV2', { body: { record_id: meetingId } })
  const address = body.list_data[0]!.data.pre_signed_media_url!
  expect(Buffer.from(await (await fetch(address)).arrayBuffer()).equals(video)).toBe(true)
  // Both ends of a range count, so this asks for the four bytes after the first four.
  expect(await (await fetch(address, { headers: { range: 'bytes=4-7' } })).text()).toBe('ftyp')
  // This puts a digit in front of the expiry, which moves it far ahead but no longer fits the
  // signature.
  expect((await fetch(address.replace('expires=', 'expires=1'))).status).toBe(403)
  expect(await (await fetch(`${backend.origin}/meetings/${meetingId}`)).text()).toContain('<video')
  expect(await create('a:2')).toMatchObject({ status: 409, body: { details: { error_code: 'MEETING_RECORDING_LIMIT_REACHED' } } })

  await client.call('MeetingService', 'deleteMeeting', { path: { meeting_id: meetingId } })
  // The answer is 404 and not 403: the address is still validly signed, but its recording is gone.
  expect([(await fetch(address)).status, existsSync(join(dataFolder, 'videos', meetingId))]).toEqual([404, false])
})

it('takes only the part that was declared, at the address that was signed for it', async () => {
  const { recording } = (await create('a:1')).body
  const [first, second] = [partOf(recording, 1), partOf(recording, 2)]
  // One byte short of the declared part size, then a part beyond the third and last.
  expect((await presign(recording, 1, first.subarray(1))).status).toBe(422)
  expect((await presign(recording, 4, first)).status).toBe(422)
  const target = (await presign(recording, 1, first)).body
  const other = (await presign(recording, 2, second)).body

  // Both parts have 8192 bytes, so the signature fits and only the checksum of the content gives
  // the swap away.
  expect(await put(target, second)).toBe(400)
  // Here the length differs, so the signature fails before the checksum is compared.
  expect(await put(target, first.subarray(1))).toBe(403)
  // The second part's own checksum is honest, but the first part's address was signed with
  // another.
  expect(await put({ ...other, url: target.url }, second)).toBe(403)
  expect(await put({ ...target, url: target.url.replace('/parts/1', '/parts/2') }, first)).toBe(403)
  expect(await put(target, first, { authorization: 'Bearer x' })).toBe(400)
  // None of the refused attempts stored anything or used up the address, which then takes the
  // right bytes.
  expect((await ask('GET', `/${recording.id}`)).body.recording.uploaded_parts).toEqual([])
  expect(await put(target, first)).toBe(200)
})

it('refuses a taken id, another person, a file that is no video, and an upload that was open too long', async () => {
  // The bytes are the same as in the other tests; only the declared format does not fit them,
  // which shows once they are assembled.
  const { recording } = (await create('a:1', { media_format: 'WEBM' })).body
  const taken = await create('a:1')
  // A taken client id carries no details, unlike the 409 for a meeting that has a video.
  expect([taken.status, taken.body.details]).toEqual([409, undefined])
  expect((await new TestClient(backend, 'tomas').send('GET', `${PATH}/${recording.id}`)).status).toBe(404)

  await send(recording, 1, 2, 3)
  await expect
    .poll(async () => (await ask('POST', `/${recording.id}/_complete`)).body.recording)
    .toMatchObject({ status: 'UPLOAD_FAILED', failure_code: 'MEETING_RECORDING_INVALID_MEDIA' })

  const { id } = (await create('a:2')).body.recording
  // Moves the start of the upload back beyond its lifetime of 24 hours, without waiting.
  backend.records.of('meeting_recording').change(id, { created_at: '2020-01-01T00:00:00.000Z' })
  expect((await ask('GET', `/${id}`)).status).toBe(410)
})

it('makes the trouble that it is asked for, each once', async () => {
  const { recording } = (await create('a:1')).body
  const misbehave = (body: object) =>
    fetch(`${backend.origin}/development/uploads`, {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(body)
    })
  await misbehave({
    next: [
      { kind: 'fail', at: 'part', part: 2, status: 500 },
      { kind: 'expire', at: 'presign', part: 3 }
    ]
  })
  // The faults are matched by part number, since the parts run side by side. Part 3 gets an
  // address that has already expired, hence 403; the second try succeeds because each fault
  // strikes once.
  expect(await send(recording, 1, 2, 3)).toEqual([200, 500, 403])
  expect(await send(recording, 2, 3)).toEqual([200, 200])
  await misbehave({ disabled: true })
  expect((await ask('GET', `/${recording.id}`)).status).toBe(403)
})
