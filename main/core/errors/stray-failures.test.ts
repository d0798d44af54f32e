/*
 * Checks that an uncaught exception and an unhandled rejection both reach error reporting. The spy
 * on process.on keeps the handlers off the test process and records them, so the test can call
 * them by hand.
 */
import { expect, it, vi } from 'vitest'
import * as reporting from './error-reporting.ts'
import { outliveStrayFailures } from './stray-failures.ts'

vi.mock('./error-reporting.ts')

it('reports what nobody handled, and leaves the process running', () => {
  const on = vi.spyOn(process, 'on').mockReturnThis()
  outliveStrayFailures()
  const handlers = new Map(on.mock.calls as [string, (error: unknown) => void][])
  on.mockRestore()
  const [thrown, rejected] = [new Error('thrown'), new Error('rejected')]
  handlers.get('uncaughtException')?.(thrown)
  handlers.get('unhandledRejection')?.(rejected)
  expect(vi.mocked(reporting.captureException).mock.calls).toEqual([[thrown], [rejected]])
})
