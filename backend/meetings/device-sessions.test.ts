/*
 * Checks how recordings end by themselves, go on again and date their meetings, with requests to a
 * started backend and a faked clock. Each test calls `start` first, which sets the shared
 * `backend` and `mara` that the helpers use. The helpers play the recording device, and `seen`
 * reads the result as another user. Time moves only when a test advances it, so dates can be
 * compared to the millisecond.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startBackend, type Backend } from '../start-backend.ts'
import { TestClient } from '../test-client.ts'

const MINUTE = 60_000
/**
 * Makes a new folder at each call. A test that restarts the backend has to keep the path and pass
 * it to `start` again.
 */
const dataFolder = () => mkdtempSync(join(tmpdir(), 'kiroa-backend-'))

let backend: Backend
let mara: TestClient

async function start(folder?: string): Promise<void> {
  backend = await startBackend(folder === undefined ? {} : { dataFolder: folder })
  mara = new TestClient(backend)
}

// Requests go over the real network meanwhile.
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] }))
afterEach(async () => {
  // The real clock comes back before the close is awaited, so that no timeout set while closing
  // waits for a clock that nobody advances.
  vi.useRealTimers()
  await backend.close()
})

/** A new note's recording, or that of a planned meeting. */
async function record(planned?: string): Promise<{ meeting_id: string; session_id: string }> {
  const body = { title: '', origin_platform: 'DESKTOP' } as const
  // With a planned meeting's id, no new meeting is created, and the session starts in the given
  // one.
  const meeting_id = planned ?? (await mara.call('MeetingService', 'createAdhocMeeting', { body })).body.meeting_id
  const session = await mara.call('LocalMeetingSessionService', 'startLocalMeetingSession', { body: { meeting_id } })
  return { meeting_id, session_id: session.body.session_id }
}

async function end(session_id: string): Promise<number> {
  return (await mara.call('LocalMeetingSessionService', 'endLocalMeetingSession', { body: { session_id } })).status
}

async function say(reference_id: string, text: string, start_ms = 0): Promise<number> {
  // The text doubles as the segment's id, so the same words said twice in one session count as a
  // repeated sending and are stored once. Every sentence lasts 2000 ms, which the expected end
  // times below count on.
  const live_metadata = { segment_id: text, speaker_role: 'seller', start_ms, end_ms: start_ms + 2000, seq: 1 } as const
  const body = { reference_id, reference_id_type: 'local', text, speaker: 'Speaker 1', language: 'en', live_metadata } as const
  return (await mara.call('TranscriptService', 'attachTextToTranscript', { body })).status
}

async function beat({ meeting_id, session_id: recording_session_id }: { meeting_id: string; session_id: string }): Promise<number> {
  const path = `/api/v1/live_insight_agents/meetings/${meeting_id}/capture`
  return (await mara.send('POST', path, { recording_session_id, action: 'heartbeat', last_seq: 0 })).status
}

/** What a colleague sees of a meeting. */
async function seen(meeting_id: string) {
  const { body } = await new TestClient(backend, 'tomas').call('MeetingService', 'listMeetingsV2', { body: { record_id: meeting_id } })
  return body.list_data[0]!.data
}

it('ends a recording from which nothing has come for minutes, also after a restart, and takes what comes late', async () => {
  const folder = dataFolder()
  await start(folder)
  const session = await record()
  const beganAt = Date.now()
  await say(session.session_id, 'Hello Laura, this is Mara.', MINUTE)
  // Each beat sets the five minutes of patience going anew. Ten silent minutes, twice the
  // patience, therefore don't end the recording.
  for (let minute = 0; minute < 10; minute++) {
    vi.advanceTimersByTime(MINUTE)
    expect(await beat(session)).toBe(204)
  }
  // The timers are lost with the old backend. The new one finds the open session in the folder and
  // gives it five full minutes from its own start: after four the meeting is still active, after
  // the fifth it has ended.
  await backend.close()
  await start(folder)
  vi.advanceTimersByTime(4 * MINUTE)
  expect(await seen(session.meeting_id)).toMatchObject({ title: 'Untitled meeting', meeting_status: 'active' })
  vi.advanceTimersByTime(MINUTE)
  // The end is that of the last sentence, 60 s + 2 s after the beginning, and not the moment at
  // which the patience ran out. The later beats don't count either.
  const ended = { meeting_status: 'ended', ended_at: new Date(beganAt + MINUTE + 2000).toISOString() }
  expect(await seen(session.meeting_id)).toMatchObject({ title: 'Call with Laura', active_local_meeting_session_id: null, ...ended })

  // The session was left and not completed by its user, so a late sentence opens it again and
  // starts its timer anew.
  expect(await say(session.session_id, 'Goodbye.', 9 * MINUTE)).toBe(200)
  const { body } = await mara.call('MeetingService', 'getTranscripts', { path: session })
  expect(body.transcript_sentences?.map(({ text }) => text)).toEqual(['Hello Laura, this is Mara.', 'Goodbye.'])
  // It goes on, and ends with that.
  expect(await seen(session.meeting_id)).toMatchObject({ meeting_status: 'active', ended_at: null })
  vi.advanceTimersByTime(5 * MINUTE)
  // Now the late sentence is the last: 9 minutes + 2 s after the beginning.
  const endedLater = { meeting_status: 'ended', ended_at: new Date(beganAt + 9 * MINUTE + 2000).toISOString() }
  expect(await seen(session.meeting_id)).toMatchObject(endedLater)
  // A second session in the same meeting is no conflict, since the first is no longer recording.
  // It makes the meeting active and clears its end.
  await record(session.meeting_id)
  expect(await seen(session.meeting_id)).toMatchObject({ meeting_status: 'active', ended_at: null })
})

it('goes on with a recording that has ended by itself when its device is heard of again, unless its user has ended it', async () => {
  await start()
  const session = await record()
  const { session_id } = session
  vi.advanceTimersByTime(6 * MINUTE)
  expect(await seen(session.meeting_id)).toMatchObject({ meeting_status: 'ended', active_local_meeting_session_id: null })
  // What was said until a Stop without a connection is dated by it.
  expect((await mara.call('MeetingService', 'getActiveLocalMeetingSession', { path: session })).body).toMatchObject({ session_id })
  expect(await beat(session)).toBe(204)
  const goesOn = { meeting_status: 'active', ended_at: null, active_local_meeting_session_id: session_id }
  expect(await seen(session.meeting_id)).toMatchObject(goesOn)

  // The first that is heard of it can also be the Stop.
  vi.advanceTimersByTime(6 * MINUTE)
  // The calls run in this order. The first Stop completes a session that was merely left, the
  // second finds it completed already, and a beat can't open it again.
  expect([await end(session_id), await end(session_id), await beat(session)]).toEqual([200, 404, 409])
  expect(await seen(session.meeting_id)).toMatchObject({ meeting_status: 'ended', active_local_meeting_session_id: null })
})

it('shows a planned meeting among the past ones when its first words come after the end of its recording', async () => {
  await start()
  const { id } = backend.records.of('meeting').find(({ origin_platform, is_recorded, invitee_user_id_list }) => {
    return origin_platform === null && !is_recorded && invitee_user_id_list.includes(mara.userId)
  })!
  const { session_id } = await record(id)
  // The clock stands still since `record`, so this is exactly the session's own start.
  const started_at = new Date().toISOString()
  await end(session_id)
  // A planned meeting that ends without a word is put back as if nobody had recorded it, so that
  // it is still to come.
  expect(await seen(id)).toMatchObject({ is_recorded: false, started_at: null, meeting_status: 'active' })
  await say(session_id, 'Hello.')
  // The late sentence leaves the session completed, but the meeting now has a transcript. It
  // therefore ends and gets the session's start back.
  expect(await seen(id)).toMatchObject({ is_recorded: true, started_at, meeting_status: 'ended' })
})
