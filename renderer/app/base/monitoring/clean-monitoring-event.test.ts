/*
 * Passes hand-made events through the cleaning and compares what is left of them. The cleaning
 * changes an event in place and returns only whether it may go, so the helper below joins both
 * results into one value.
 */
import type { RumEvent } from '@datadog/browser-rum-slim'
import { expect, it } from 'vitest'
import { cleanMonitoringEvent } from './clean-monitoring-event.ts'

/** What is sent of an event, or false when nothing is. */
function sent(event: object): unknown {
  return cleanMonitoringEvent(event as RumEvent) && event
}

it('sends neither the address of a record nor the key to a recording', () => {
  const view = { name: '/meetings/$meetingId', url: 'https://app.test/#/meetings/1', referrer: 'https://app.test/#/meetings/1' }
  // The route's name replaces the record's address, and the referrer loses all from the # on.
  const cleanView = { name: view.name, url: 'app://kiroa-desktop/meetings/$meetingId', referrer: 'https://app.test/' }
  expect(sent({ type: 'resource', view, resource: { url: 'https://files.test/call.mp4?signature=1' } })).toEqual({
    type: 'resource',
    view: cleanView,
    resource: { url: 'https://files.test' }
  })
  expect(sent({ type: 'resource', view, resource: { url: 'https://meeting-media.app.internal/token/playback.mp4' } })).toBe(false)
})

it('sends nothing that was written to the console', () => {
  // The empty view skips the steps for addresses.
  const error = (details: object) => ({ type: 'error', view: {}, error: { message: 'what was said', stack: 'what was said', ...details } })
  expect(sent(error({ source: 'source' }))).toEqual(error({ source: 'source' }))
  expect(sent(error({ source: 'console' }))).toEqual(error({ source: 'console', message: '', stack: '' }))
  // Causes can't be blanked, so their presence drops the whole event.
  expect(sent(error({ source: 'console', causes: [{ message: 'what was said' }] }))).toBe(false)
})
