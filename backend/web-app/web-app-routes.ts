/*
 * Answers the addresses that open in the browser with simple HTML pages. A request is resolved to
 * its record, checked where access is limited, and handed to the page functions; whatever cannot
 * be found or opened ends in the same 404 page. Private meetings ask who is reading through the
 * 'as' parameter, while shared ones depend only on the share's own limits.
 */
import { Hono, type Context } from 'hono'
import { html } from 'hono/html'
import type { BackendParts } from '../backend-parts.ts'
import { webPage, type Html } from '../http/web-page.ts'
import { findObject } from '../lists/list-objects.ts'
import type { MeetingShareRecord, ObjectName, ObjectRecords } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { accountPage, contactPage, opportunityPage } from './crm-pages.ts'
import { meetingPage, sharedMeetingPage } from './meeting-pages.ts'
import { link, section } from './page-parts.ts'

/**
 * Plain pages in place of the web app's, for what the desktop app opens in the browser. Whoever sits at this machine belongs to the
 * team, and says who they are where that matters, as on the sign-in page.
 */
export function webAppRoutes(parts: BackendParts): Hono {
  const { records } = parts
  // Makes a handler for one kind of record. The type parameter ties the name to the drawing
  // function, so a contact's page cannot be given an account.
  const recordPage =
    <Name extends ObjectName>(name: Name, draw: (records: Records, record: ObjectRecords[Name]) => Html) =>
    (context: Context) => {
      const record = records.of(name).get(context.req.param('id') ?? '')
      return record ? context.html(draw(records, record)) : gone(context, 'This record does not exist, or has been deleted.')
    }

  return new Hono()
    .get('/contacts/:id', recordPage('contact', contactPage))
    .get('/accounts/:id', recordPage('account', accountPage))
    .get('/opportunities/:id', recordPage('pipeline', opportunityPage))
    .get('/meetings/:id', (context) => {
      const meeting = records.of('meeting').get(context.req.param('id'))
      if (!meeting) return gone(context, 'This meeting does not exist, or has been deleted.')
      // An unknown or absent 'as' leaves reader undefined. A private meeting then leads to the
      // question who is reading, and any other meeting opens regardless.
      const reader = records.of('user').get(context.req.query('as') ?? '')
      const mayRead = !meeting.is_private || (reader && findObject(parts, reader, 'meeting', meeting.id))
      if (mayRead) return context.html(meetingPage(records, meeting, parts.recordings.videoAddress(meeting.id)))

      // The links hold only a query, so the browser stays on this meeting's path and asks again
      // with the chosen person.
      const people = records
        .of('user')
        .all()
        .map(({ id, display_name }) => link(`?as=${id}`, display_name))
      const content = html`<p>Only its participants can open it${reader && `, and ${reader.display_name} is not one of them`}.</p>
        ${section('Who are you?', people)}`
      // 403 only once a person has been named and turned down; the mere question is an ordinary
      // page with 200.
      return context.html(webPage('This meeting is private', content, { isRecord: true }), reader ? 403 : 200)
    })
    .get('/public/meeting/shares/:id', (context) => {
      const share = records.of('meeting_share').get(context.req.param('id'))
      // A missing share, a closed one and a deleted meeting all end in the same answer, which does
      // not tell them apart.
      const meeting = share && isOpenToAnybody(share) && records.of('meeting').get(share.meeting_id)
      if (!meeting) return gone(context, 'This link has expired, is meant for somebody else, or its meeting has been deleted.')
      return context.html(sharedMeetingPage(records, meeting, { withSummary: share.include_ai_content }))
    })
    .get('/settings/billing', (context) => {
      const content = html`<p>The plan of ${parts.signIns.organization.display_name} allows everything, and costs nothing.</p>`
      return context.html(webPage('Billing', content))
    })
}

function isOpenToAnybody({ authorized_emails, expires_at }: MeetingShareRecord): boolean {
  // Any list of addresses closes the share, even an empty one, because this page does not know who
  // is reading. An end that cannot be parsed gives NaN, and as no comparison with NaN is true, the
  // share counts as expired.
  return authorized_emails === null && (expires_at === null || Date.parse(expires_at) > Date.now())
}

function gone(context: Context, explanation: string): Response | Promise<Response> {
  return context.html(webPage('Nothing here', html`<p>${explanation}</p>`), 404)
}
