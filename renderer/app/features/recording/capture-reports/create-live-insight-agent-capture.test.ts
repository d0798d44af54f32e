/*
 * Drives the reporter through its public methods with fake timers and a mocked sender, and judges
 * it by the requests that reach the sender. A fresh reporter gets that sender before each test and
 * is cleared after it, so no session, timer or pending call passes from one test to the next.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { CaptureResult } from '#packages/live-insights/index.ts'
import { createLiveInsightAgentCapture, type CaptureSender } from './create-live-insight-agent-capture.ts'

const session = { meetingId: 'm1', sessionId: 's1' }
const send = vi.fn<CaptureSender>()
const sent = () => send.mock.calls.map(([, { action }]) => action)
/**
 * Makes a sender that answers only after this delay, so that a test can act while a call is under
 * way.
 */
const after = (ms: number, result: CaptureResult) => () => new Promise<CaptureResult>((resolve) => setTimeout(resolve, ms, result))

let reporter: ReturnType<typeof createLiveInsightAgentCapture>

beforeEach(() => {
  vi.useFakeTimers()
  send.mockReset().mockResolvedValue({ kind: 'accepted' })
  reporter = createLiveInsightAgentCapture({ lastSeq: () => 7 })
  reporter.configure(send)
})
afterEach(() => {
  // Cleared while the fake clock is still installed, since the heartbeat timer was set on it.
  reporter.clear()
  vi.useRealTimers()
})

it('beats every 30 seconds, and no faster for a session that the backend calls ended', async () => {
  // Asks for the same session again as soon as it is refused, like a recording that runs on.
  const ended = vi.fn(() => reporter.setCapturing(session))
  reporter.onSessionEnded(ended)
  reporter.setCapturing(session)
  // An equal copy is no change, so no second heartbeat goes out.
  reporter.setCapturing({ ...session })
  expect(send.mock.calls).toEqual([['m1', { recording_session_id: 's1', action: 'heartbeat', last_seq: 7 }]])
  send.mockResolvedValue({ kind: 'refused', status: 409 })
  await vi.advanceTimersByTimeAsync(89_000)
  // Heartbeats go out at 0, 30 and 60 seconds. The last two are refused, and the next is due at
  // 90, just after the 89 that pass.
  expect([sent().length, ended.mock.calls.length]).toEqual([3, 2])
})

it('tries a pause eight times, with no heartbeat in between', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The first call would be accepted after 36 seconds, which is too late to count: all eight
  // attempts are reported as failed.
  send.mockImplementationOnce(after(36_000, { kind: 'accepted' })).mockRejectedValue(new Error('Offline'))
  reporter.pause(session)
  reporter.setCapturing(session)
  await vi.advanceTimersByTimeAsync(130_000)
  expect(sent().slice(0, 8)).toEqual(Array(8).fill('pause'))
  expect(warn).toHaveBeenCalledExactlyOnceWith(
    expect.any(String),
    expect.objectContaining({ action: 'pause', attempts: 8, outcome: 'failed' })
  )
})

it('sends a finish right after the pause that is under way, and forgets both for another sender', async () => {
  send.mockImplementation(after(100, { kind: 'failed', reason: 'Offline' }))
  const finished = vi.fn()
  reporter.onFinish(finished)
  reporter.finish(session)
  // No session of the meeting is known yet, so the first finish does nothing and tells no
  // listener.
  expect(reporter.hasFinished('m1')).toBe(false)
  reporter.pause(session)
  reporter.finish(session)
  expect([sent(), reporter.hasFinished('m1'), finished.mock.calls]).toEqual([['pause'], true, [['m1']]])
  await vi.advanceTimersByTimeAsync(150)
  // The finish went out at 100 ms and is unanswered at 150. Dropping it here means that its
  // failure brings no retry in the next minute.
  reporter.configure(send)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(sent()).toEqual(['pause', 'finish'])
})
