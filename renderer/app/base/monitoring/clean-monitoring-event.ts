import type { RumEvent } from '@datadog/browser-rum-slim'
import { safeUrlOrigin } from '../analytics/sanitize-capture.ts'

const RECORD_ID = /[\da-f]{8}(-[\da-f]{4}){3}-/

/**
 * Takes out of an event, before it leaves the page, what somebody works on: views go by their route, requests by their origin.
 * False when nothing of it may be sent.
 */
export function cleanMonitoringEvent(event: RumEvent): boolean {
  const { view } = event
  if (view.name) view.url = `app://kiroa-desktop${view.name}`
  if (view.referrer) view.referrer = view.referrer.replace(/#.*/s, '')

  if (event.type === 'resource') {
    // A recording's address is the key to it.
    if (/^(https:\/\/)?meeting-media[:.]/.test(event.resource.url)) return false
    event.resource.url = safeUrlOrigin(event.resource.url)
  }
  const largestPicture = event.type === 'view' && event.view.performance?.lcp
  if (largestPicture && largestPicture.resource_url) largestPicture.resource_url = safeUrlOrigin(largestPicture.resource_url)
  // Names the picture whose loading ran the script, with its address.
  if (event.type === 'long_task') for (const script of event.long_task.scripts ?? []) script.invoker = ''

  // The client lets nobody change the path to what was pressed, which has the test ids on the way.
  if (event.type === 'action' && RECORD_ID.test(event._dd.action?.target?.composed_path_selector ?? '')) return false

  if (event.type === 'error' && event.error.source === 'console') {
    // The console tells what was said in meetings. The client lets nobody change what an error names as its causes.
    if (event.error.causes) return false
    event.error.message = ''
    event.error.stack = ''
  }
  return true
}
