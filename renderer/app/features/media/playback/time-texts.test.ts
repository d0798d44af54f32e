/*
 * Checks that durations are rounded before they are split, so that 59.6 gives "1:00", and that an
 * unreadable date comes back unchanged.
 */
import { expect, it } from 'vitest'
import { formatDuration, formatRecordingTime } from './time-texts.ts'

it('writes a duration with hours only where it has some', () => {
  expect([59.6, 65, 3599, 3600, 3725].map(formatDuration)).toEqual(['1:00', '1:05', '59:59', '1:00:00', '1:02:05'])
})

it('shows a start that is no time as it is', () => {
  expect(formatRecordingTime('yesterday')).toBe('yesterday')
})
