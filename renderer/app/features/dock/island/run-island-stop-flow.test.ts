/*
 * Checks a failing stop: the dismissing flag is already raised when the stop begins, the error
 * reaches the caller, and the flag is lowered last.
 */
import { expect, it, vi } from 'vitest'
import { runIslandStopFlow } from './run-island-stop-flow.ts'

it('gives the island back to the user when the stop fails', async () => {
  const setDismissing = vi.fn()
  const stopRecording = vi.fn(async () => {
    expect(setDismissing.mock.calls).toEqual([[true]])
    throw new Error('still recording')
  })
  await expect(runIslandStopFlow({ stopRecording, setDismissing })).rejects.toThrow('still recording')
  expect(setDismissing).toHaveBeenLastCalledWith(false)
})
