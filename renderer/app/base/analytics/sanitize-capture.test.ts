/*
 * Feeds one capture with many kinds of keys and values through the sanitizer and compares the
 * whole result, so a field that is dropped or wrongly changed fails too.
 */
import type { CaptureResult } from 'posthog-js'
import { expect, it } from 'vitest'
import { sanitizeSdkCapture } from './sanitize-capture.ts'

it('lets neither addresses nor titles out', () => {
  const capture = {
    uuid: '1',
    event: 'click',
    properties: {
      $current_url: 'https://app.test:1/page#/meetings/1',
      $pathname: '/events',
      $referring_domain: 'app.test',
      $session_entry_initial_referrer: 'app://kiroa/secret',
      $session_entry_url: 'https://app.test:1/page#/meetings/1',
      $external_click_url: 'https://call.test/1?password=2',
      meeting_title: 'Renewal',
      Title: 'Renewal',
      title_length: 7,
      attendees: [{ title: 'CFO', id: 1 }],
      nothing: null,
      url: 'kept'
    },
    $set: { $current_url: 'https://app.test/secret' }
  } satisfies CaptureResult
  // A bare path is no address and becomes empty, while app: has the opaque origin "null", so
  // protocol and host are joined instead. Only strings are redacted, so the title_length of 7
  // stays, and url stays because it is not among the listed address keys.
  expect(sanitizeSdkCapture(capture)).toEqual({
    uuid: '1',
    event: 'click',
    properties: {
      $current_url: 'https://app.test:1',
      $pathname: '',
      $referring_domain: '',
      $session_entry_initial_referrer: 'app://kiroa',
      $session_entry_url: 'https://app.test:1',
      $external_click_url: 'https://call.test',
      meeting_title: '[redacted]',
      Title: '[redacted]',
      title_length: 7,
      attendees: [{ title: '[redacted]', id: 1 }],
      nothing: null,
      url: 'kept'
    },
    $set: { $current_url: 'https://app.test' }
  })
  expect(sanitizeSdkCapture(null)).toBeNull()
})
