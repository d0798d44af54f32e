/*
 * Drives the endless watch loop on fake time with a stubbed bridge that either refuses at once or
 * stays silent, and counts reports across two hangs.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { reportError } from './error-reporting.ts'
import { watchMainProcess } from './watch-main-process.ts'

vi.mock('./error-reporting.ts', () => ({ reportError: vi.fn() }))
afterEach(() => void vi.useRealTimers())

it('reports each hang of the main process once', async () => {
  vi.useFakeTimers()
  let wakeUp: (() => void) | undefined
  let isHanging = false
  // A refusal counts as an answer, so the first minute brings no report.
  const isAuthenticated = () => (isHanging ? new Promise<void>((resolve) => (wakeUp = resolve)) : Promise.reject(new Error('refused')))
  vi.stubGlobal('desktopBridge', { auth: { isAuthenticated } })
  void watchMainProcess()

  await vi.advanceTimersByTimeAsync(60_000)
  expect(reportError).not.toHaveBeenCalled()
  for (const hang of [1, 2]) {
    isHanging = true
    await vi.advanceTimersByTimeAsync(60_000)
    expect(reportError).toHaveBeenCalledTimes(hang)
    isHanging = false
    // The loop still awaits this answer; without it no second hang could be noticed.
    wakeUp!()
    await vi.advanceTimersByTimeAsync(60_000)
  }
  expect(reportError).toHaveBeenCalledTimes(2)
})
