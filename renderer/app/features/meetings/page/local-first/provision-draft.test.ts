/*
 * Runs provisionDraft and makeMeetingOf against a faked desktop bridge. Backend answers sit in a
 * table that a test can change midway, and `requests` logs the calls in order; the native recorder
 * and the draft storage are mocks. Most expectations compare that log, since the point is which
 * requests are made, in what order and how often. Drafts, stores and the query cache outlive a
 * test, so they are emptied after each one.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { START_WITHDRAWN_MESSAGE } from '#shared/recording/recording-state.ts'
import type { ApiFetchRequest, ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import { answer } from '../../../../base/testing/fake-desktop-bridge.ts'
import { evictAllLocalNoteDrafts } from '../../../notes/drafts/draft-registry.ts'
import type { LocalNoteDraft } from '../../../notes/drafts/local-note-draft.ts'
import { createLocalNoteDraft, getOrRestoreLocalNoteDraft } from '../../../notes/drafts/open-draft.ts'
import { stopNativeRecording } from '../../../recording/native-recording.ts'
import { resumeByItself } from '../../../recording/starting/resume-by-itself.ts'
import { useRecordingStore } from '../../../recording/state/recording-store.ts'
import { useActiveRecordingStore } from '../../../recording/state/active-recording-store.ts'
import { makeMeetingOf, pressForDraft, provisionDraft } from './provision-draft.ts'

/**
 * Leaves open whether the request reached the backend. With isUnsent added, as one test does, it
 * is certain that it did not.
 */
const NO_ANSWER = answer(0, {}, true)
const EMPTY = { title: 'Untitled meeting', createdAt: 1, yjsStateBase64: '' }
const UNCONFIRMED = 'Kiroa could not confirm whether this note already created a meeting.'

let answers: Record<string, () => ApiFetchResponse | Promise<ApiFetchResponse>>
let requests: string[]
const recording = {
  startRecording: vi.fn(),
  startLater: vi.fn(),
  stopRecording: vi.fn(),
  hearAhead: vi.fn(),
  meetingMade: vi.fn(),
  discard: vi.fn()
}
const noteDraft = { load: vi.fn(), save: vi.fn() }

beforeEach(() => {
  requests = []
  answers = {
    _create_adhoc: () => answer(200, { meeting_id: 'm' }),
    m: () => answer(200, { id: 'm' }),
    meetings: () => answer(200, { list_data: [] }),
    // Each start gets a new id, so that a second session can be told from the first.
    start: () => answer(200, { session_id: crypto.randomUUID(), status: 'RECORDING' }),
    end: () => answer(200, { session_status: 'COMPLETED' }),
    active_local_session: () => answer(200, null)
  }
  // These defaults are set anew before each test because resetAllMocks takes them away afterwards.
  // Loading a draft has none: tests that restore one supply it.
  for (const call of [...Object.values(recording), noteDraft.save]) call.mockResolvedValue({ success: true })
  recording.startLater.mockResolvedValue({ success: true, isWaiting: false })
  const apiFetch = async ({ url }: ApiFetchRequest) => {
    // The last part of the address is the key, so a request for the meeting itself is logged as
    // 'm'. The list of meetings gets a name of its own, as '_list' would not say what is listed.
    const name = url.endsWith('/meetings/_list') ? 'meetings' : url.split('/').at(-1)!
    // Calls that are not in the table get a 404 and stay out of the log, so they cannot upset the
    // expected order.
    if (answers[name]) requests.push(name)
    return answers[name]?.() ?? answer(404, {})
  }
  vi.stubGlobal('desktopBridge', { apiFetch, recording, noteDraft })
})
afterEach(() => {
  evictAllLocalNoteDrafts()
  useActiveRecordingStore.getState().reset()
  queryClient.clear()
  vi.resetAllMocks()
  vi.unstubAllGlobals()
})

/** A note whose button was pressed. */
function newDraft(): LocalNoteDraft {
  // The press is what asks for a recording; a draft that is merely restored, as in later tests,
  // records nothing.
  const draft = createLocalNoteDraft('acme', 'ann')
  pressForDraft(draft)
  return draft
}
const status = () => useActiveRecordingStore.getState().status

it('makes the meeting, and records under the title typed meanwhile', async () => {
  const draft = newDraft()
  // The title changes while the request for the meeting is still open, so the recorder has to be
  // given the title as it is afterwards.
  answers._create_adhoc = () => {
    draft.title.set('Demo')
    return answer(200, { meeting_id: 'm' })
  }
  // Two calls at once must share one run, or the log would show two meetings.
  await Promise.all([provisionDraft(draft), provisionDraft(draft)])
  // Sorted, because the order of the request to the meeting and the start of the session is not
  // part of what is tested.
  expect(requests.toSorted()).toEqual(['_create_adhoc', 'm', 'start'])
  expect(recording.startRecording).toHaveBeenCalledExactlyOnceWith('m', 'adhoc', expect.any(Array), 'Demo', draft.getSnapshot().sessionId)
  expect(status()).toBe('recording')
})

it.each([
  ['refused', answer(422, { detail: 'No' })],
  ['failed', answer(500, {})],
  ['never answered', NO_ANSWER]
])('asks again for a meeting when the backend %s', async (_, failure) => {
  const draft = newDraft()
  const { _create_adhoc: create } = answers
  answers._create_adhoc = () => failure
  await expect(provisionDraft(draft)).rejects.toBeDefined()
  answers._create_adhoc = create!
  await provisionDraft(draft)
  // There is no 'start' in the log: a repeated attempt by itself makes the meeting but does not
  // open a session.
  expect([requests, draft.getSnapshot().meetingId]).toEqual([['_create_adhoc', '_create_adhoc'], 'm'])
})

it('takes no meeting, and records nothing, in the name of the next user', async () => {
  const draft = newDraft()
  const { _create_adhoc: create } = answers
  // The drafts are evicted while the request is under way, and its answer still names a meeting.
  // That answer has to be dropped.
  answers._create_adhoc = () => {
    evictAllLocalNoteDrafts()
    return create!()
  }
  await expect(provisionDraft(draft)).rejects.toThrow('signed out')
  await expect(provisionDraft(draft)).rejects.toThrow('signed out')
  // The second attempt is turned down before it sends anything, so only one request is logged.
  expect([requests, recording.meetingMade.mock.calls]).toEqual([['_create_adhoc'], []])
})

it('waits for no answer through a network that was left', async () => {
  vi.useFakeTimers()
  const draft = newDraft()
  const { _create_adhoc: create } = answers
  answers._create_adhoc = () => new Promise(() => {})
  // The rejection is caught right away, as it happens while the clock is being advanced and would
  // otherwise count as unhandled.
  const outcome = provisionDraft(draft).catch(String)
  await vi.advanceTimersByTimeAsync(60_000)
  // The network comes back after a minute of silence. Six seconds later the request that will
  // never be answered must have been given up, so that the note can ask again.
  dispatchEvent(new Event('online'))
  await vi.advanceTimersByTimeAsync(6000)
  vi.useRealTimers()
  expect(await outcome).toContain('did not answer')
  answers._create_adhoc = create!
  await provisionDraft(draft)
  expect(requests).toEqual(['_create_adhoc', '_create_adhoc'])
})

it('gives a note whose request was not answered no meeting of another note', async () => {
  // This meeting looks like the one that might have been made: same user, same platform, same
  // title. The note must still not adopt it.
  const others = { id: 'other', origin_platform: 'DESKTOP', organizer_user_id: 'ann', title: EMPTY.title }
  answers.meetings = () => answer(200, { list_data: [{ data: others }] })
  const { _create_adhoc: create } = answers
  answers._create_adhoc = () => NO_ANSWER
  const draft = newDraft()
  await expect(provisionDraft(draft)).rejects.toBeDefined()
  answers._create_adhoc = create!
  await provisionDraft(draft)
  expect(draft.getSnapshot().meetingId).toBe('m')
})

it('makes the meeting and records when the backend can be reached at last, though the note is no longer on the screen', async () => {
  const draft = newDraft()
  // Since nothing was sent, no meeting can have come of it. Provisioning therefore resolves, where
  // an unanswered request makes it reject, and the recording is left to startLater.
  answers._create_adhoc = () => ({ ...NO_ANSWER, isUnsent: true })
  recording.startLater.mockResolvedValue({ success: true, isWaiting: true })
  await provisionDraft(draft)
  // As long as there is no meeting, the recording goes by 'new-note-' and the draft's id.
  const later = { meetingId: `new-note-${draft.draftId}`, meetingTitle: 'Untitled meeting', mode: 'adhoc' as const }
  expect(recording.startLater).toHaveBeenLastCalledWith(expect.objectContaining({ meetingId: later.meetingId, lacked: 'connection' }))

  const tryAgain = () =>
    resumeByItself({
      ...later,
      userId: 'ann',
      resolveKeyterms: vi.fn(),
      makeMeetingOf: (noteId) => makeMeetingOf('acme', 'ann', noteId),
      onResumed: vi.fn()
    })
  // The backend is still out of reach for this attempt, so it ends in a second startLater. Only
  // the next one finds it and starts the recording, once.
  tryAgain()
  await vi.waitFor(() => expect(recording.startLater).toHaveBeenCalledTimes(2))
  answers._create_adhoc = () => answer(200, { meeting_id: 'm' })
  tryAgain()
  await vi.waitFor(() => expect(status()).toBe('recording'))
  expect(recording.startRecording).toHaveBeenCalledTimes(1)
})

it('makes the meeting that an earlier page has begun, for a note whose words are kept', async () => {
  noteDraft.load.mockResolvedValue(EMPTY)
  // Its page may be open, and runs first.
  await expect(provisionDraft(getOrRestoreLocalNoteDraft('acme', 'ann', 'old'))).rejects.toThrow(UNCONFIRMED)
  // The id ties the interruption to the draft 'old', for which provisioning was refused just
  // above. With it in the store, makeMeetingOf does make the meeting.
  const interruption = { meetingId: 'new-note-old', waitsFor: 'connection' as const, recorded: 'nothing' as const, isOver: true }
  useRecordingStore.getState().setInterruptions([interruption])
  const knowing: string[] = []
  // The save is slow on purpose: if the recorder were told without waiting for it, 'what was said'
  // would come first in the list.
  noteDraft.save.mockImplementation(async ({ meetingId }: { meetingId?: string }) => {
    await new Promise((resolve) => setTimeout(resolve, 10))
    if (meetingId) knowing.push('the note')
    return { success: true }
  })
  recording.meetingMade.mockImplementation(async () => knowing.push('what was said'))
  await makeMeetingOf('acme', 'ann', 'new-note-old')
  expect(recording.meetingMade.mock.calls).toEqual([[{ noteId: 'new-note-old', meetingId: 'm' }]])
  // After a crash between the two, the note would make another meeting.
  expect(knowing[0]).toBe('the note')
  // The shared cleanup resets only the store of the active recording, so this one is reset here.
  useRecordingStore.getState().reset()
})

it('makes a meeting for a restored draft only if something was written in it, and records for none', async () => {
  const named = { ...EMPTY, title: 'Renamed', syncedTitle: 'Old' }
  // Handed out in the order in which the drafts are opened below: one untouched, one renamed that
  // has a meeting, and one renamed without a meeting.
  noteDraft.load
    .mockResolvedValueOnce(EMPTY)
    .mockResolvedValueOnce({ ...named, meetingId: 'm' })
    .mockResolvedValueOnce(named)
  await expect(provisionDraft(getOrRestoreLocalNoteDraft('acme', 'ann', 'one'))).rejects.toThrow(UNCONFIRMED)
  await provisionDraft(getOrRestoreLocalNoteDraft('acme', 'ann', 'other'))
  // The title differs from the one last synced, which calls for a request to the existing meeting.
  // It may still be under way when provisioning returns, hence the wait.
  await vi.waitFor(() => expect(requests).toEqual(['m']))
  await provisionDraft(getOrRestoreLocalNoteDraft('acme', 'ann', 'third'))
  // A changed title is enough to count as something written, so the third draft gets a meeting
  // while the first was refused one.
  expect(requests).toEqual(['m', '_create_adhoc'])
  expect(recording.startRecording).not.toHaveBeenCalled()
})

it('gives way to a recording that began while its session was opened, and starts over with a new session', async () => {
  const draft = newDraft()
  // Fails once only; the second start falls back to the default success.
  recording.startRecording.mockResolvedValueOnce({ success: false, error: 'Another recording is already active' })
  await expect(provisionDraft(draft)).rejects.toThrow('Another recording is already active')
  // The failed start has to clear the session id as well, or the next press would record into a
  // session that has been ended.
  expect([status(), draft.getSnapshot().sessionId]).toEqual(['none', null])
  pressForDraft(draft)
  await provisionDraft(draft)
  // The meeting is kept and not made again; only the session is ended and replaced.
  expect(requests).toEqual(['_create_adhoc', 'start', 'end', 'start'])
})

it('ends the session of a start that failed as soon as the backend can be reached again', async () => {
  vi.useFakeTimers()
  const draft = newDraft()
  const { end } = answers
  // This is how the session is found again after the attempt to end it went unanswered.
  answers.active_local_session = () => answer(200, { session_id: 'left', user_id: 'ann' })
  answers.end = () => NO_ANSWER
  recording.startRecording.mockResolvedValueOnce({ success: false, error: 'No microphone' })
  await expect(provisionDraft(draft)).rejects.toThrow('No microphone')
  answers.end = end!
  // No one calls anything here: as time passes, the active session is looked up and ended by
  // itself.
  await vi.advanceTimersByTimeAsync(2000)
  vi.useRealTimers()
  expect(requests).toEqual(['_create_adhoc', 'start', 'end', 'active_local_session', 'end'])
})

it('records in the session whose answer was lost, once the user asks for it', async () => {
  const draft = newDraft()
  // The session may exist although its answer never came, so starting another blindly could leave
  // two.
  answers.start = () => NO_ANSWER
  await expect(provisionDraft(draft)).rejects.toThrow('Failed to fetch')
  // The second attempt fails in the same way without sending anything, as the log at the end has
  // just one 'start'.
  await expect(provisionDraft(draft)).rejects.toThrow('Failed to fetch')

  answers.active_local_session = () => answer(200, { session_id: 'lost', user_id: 'ann' })
  draft.provisioning.markRetryable()
  // Only after this new press is the active session looked up and taken over, in place of a second
  // 'start'.
  pressForDraft(draft)
  await provisionDraft(draft)
  expect(requests).toEqual(['_create_adhoc', 'start', 'active_local_session'])
  // The fifth argument is the session id, here the one that was found and not a new one.
  expect(recording.startRecording.mock.lastCall?.[4]).toBe('lost')
})

it('ends the session of a recording that was stopped while it was starting', async () => {
  recording.startRecording.mockResolvedValueOnce({ success: false, error: START_WITHDRAWN_MESSAGE })
  const draft = newDraft()
  const { start } = answers
  // The stop arrives while the session is still being opened, before the recorder has been
  // started.
  answers.start = () => stopNativeRecording().then(start)
  // A start that was withdrawn is no failure, so this resolves. The second call must not start the
  // recording again either.
  await provisionDraft(draft)
  await provisionDraft(draft)
  expect(requests).toEqual(['_create_adhoc', 'start', 'end'])
  expect([status(), recording.startRecording.mock.calls.length]).toEqual(['none', 1])
})
