/*
 * Checks that an error thrown inside an open popover stays there: the trigger remains, the panel
 * shows a short message, and the error is reported once with the name of the part that failed.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ErrorReportingContext, type ErrorReporter } from '../error-boundary/error-reporting.ts'
import { Popover, PopoverContent, PopoverTrigger } from './popover.tsx'

// React logs errors that a boundary catches, which would clutter the test output.
beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))
afterEach(() => {
  cleanup()
  vi.restoreAllMocks()
})

/**
 * The return type `never` lets TypeScript accept a component that only throws.
 */
function Broken(): never {
  throw new Error('No data')
}

it('contains a failure of its content and reports it', () => {
  const reportError = vi.fn<ErrorReporter['reportError']>()
  render(
    <ErrorReportingContext value={{ reportError }}>
      <Popover open>
        <PopoverTrigger>Share</PopoverTrigger>
        <PopoverContent>
          <Broken />
        </PopoverContent>
      </Popover>
    </ErrorReportingContext>
  )
  expect(screen.getByText('Share')).toBeTruthy()
  expect(screen.getByRole('dialog').textContent).toBe('This part could not be shown.')
  expect(reportError.mock.calls).toMatchObject([
    [{ message: 'No data' }, { componentStack: expect.any(String) }, { component: 'PopoverContent' }]
  ])
})
