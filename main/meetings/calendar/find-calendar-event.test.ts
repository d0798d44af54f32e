/*
 * Tests the search for a meeting's calendar event, and the scheduled end taken from it, against a
 * local HTTP server that stands in for the backend. A test sets the status and the reply, and the
 * server records each request so that its address, headers and body can be checked. Session,
 * status and records are reset before each test, but the reply stays as the last test left it.
 */
import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, it } from 'vitest'
import { app } from '#native/shell/app.ts'
import { buildSettings } from '../../core/build-settings.ts'
import { clearStoredSession, storeSession } from '../../core/session/stored-session.ts'
import { findCalendarEventForMeeting, resolveScheduledMeetingEnd } from './find-calendar-event.ts'

// A fresh temporary folder keeps what the tests store out of a real profile.
app.setPath('userData', mkdtempSync(join(tmpdir(), 'calendar-')))

const received: { url: string | undefined; headers: object; body: object }[] = []
let status: number
let reply: unknown
const server = createServer((request, response) => void answer(request, response))
async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const body = JSON.parse((await request.toArray()).join('')) as object
  // Recorded before the answer goes out, so the entry is there by the time the caller has its
  // reply.
  received.push({ url: request.url, headers: request.headers, body })
  response.writeHead(status).end(JSON.stringify(reply))
}
// Port 0 lets the system pick a free port, which can be read only once the server listens.
await once(server.listen(0, '127.0.0.1'), 'listening')
buildSettings.webappUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
afterAll(() => void server.close())

const event = (id: string, more: object = {}) => ({ data: { id, meeting_id: 'm1', ends_at: '2026-03-02T10:30:00Z', ...more } })
beforeEach(() => {
  storeSession({ token: 't1', userId: 'ann', orgId: 'acme', userEmail: '' })
  status = 200
  received.length = 0
})

it('finds the first event of a meeting that takes no whole day', async () => {
  const related_records = { user_calendar_event__to__meeting: [{ data: { meeting_url: 'https://zoom.us/j/1' } }] }
  const match = { ...event('e3'), related_records }
  // The event e1 belongs to another meeting and e2 takes the whole day, so e3 is the first that
  // fits; e4 would fit too, but comes later.
  reply = { list_data: [event('e1', { meeting_id: 'm2' }), event('e2', { is_all_day_event: true }), match, event('e4')] }
  expect(await findCalendarEventForMeeting('m1', { withMeetingUrl: true })).toEqual({
    event: match.data,
    meetingUrl: 'https://zoom.us/j/1'
  })
  expect(await resolveScheduledMeetingEnd('m1')).toBe(Date.parse('2026-03-02T10:30:00Z'))
  expect(await findCalendarEventForMeeting('m3')).toBeUndefined()

  // The first request is the one made with withMeetingUrl, hence the meeting_url field expected
  // among the ordered fields.
  const [request] = received
  expect(request).toMatchObject({
    url: '/api/desktop-bff/api/v1/activities/calendars/_list_events_v2',
    headers: { authorization: 'Bearer t1', 'x-client-type': 'desktop', 'x-kiroa-user-id': 'ann', 'x-kiroa-org-id': 'acme' },
    body: {
      use_corvath_db: true,
      filter_spec: {
        primary_object_identifier: { object_kind: 'STANDARD', object_name: 'user_calendar_event' },
        filter: { filter_type: 'COMPOSITE', all_of: [{ operator: 'GT' }, { operator: 'LTE' }, { operator: 'EQ', value: 'ann' }] }
      },
      ordered_object_fields: [{ relationship_id: 'user_calendar_event__to__meeting', field: { path: ['meeting_url'] } }],
      cursor: { page_index: 1, page_size: 50 }
    }
  })
})

it('knows no end where the calendar has none', async () => {
  // A null, an unreadable text and a missing field must all give undefined; a bare Date.parse
  // would turn "soon" into NaN.
  for (const ends_at of [null, 'soon', undefined]) {
    reply = { list_data: [event('e1', { ends_at })] }
    expect(await resolveScheduledMeetingEnd('m1')).toBeUndefined()
  }
  // A reply without list_data counts as an empty list, not as a failure.
  reply = {}
  expect(await resolveScheduledMeetingEnd('m1')).toBeUndefined()
})

it('fails with the status of a refusal, and asks nothing for nobody', async () => {
  status = 401
  const refusal = { name: 'CalendarEventsApiError', status: 401, message: 'Calendar events API request failed: 401' }
  await expect(findCalendarEventForMeeting('m1')).rejects.toMatchObject(refusal)
  clearStoredSession()
  expect(await findCalendarEventForMeeting('m1')).toBeUndefined()
  // The one request is the refused one: it was not repeated, and the search without a session sent
  // nothing.
  expect(received).toHaveLength(1)
})
