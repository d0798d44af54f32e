import { expect, it, onTestFinished, vi } from 'vitest'
import { mainLogFile } from '../log/main-log.ts'
import { markStartup } from './startup-timing.ts'

it('reports a start once, after a minute even when the page never gets ready', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const write = vi.fn<(line: string) => void>()
  mainLogFile.attach({ write, close() {} })
  markStartup('main_loaded', 99.6)
  markStartup('app_ready', 120)
  markStartup('app_ready', 500)
  vi.advanceTimersByTime(59_999)
  expect(write).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(write.mock.lastCall?.[0]).toContain('Startup timing {"startup":{"main_loaded_ms":100,"app_ready_ms":120,"complete":false}}')

  markStartup('first_window_shown', 70_000)
  markStartup('renderer_app_ready', 70_001)
  expect(write).toHaveBeenCalledOnce()
})
