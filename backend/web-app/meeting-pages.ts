/*
 * Draws a meeting in two ways: in full for the team, and reduced to what was said for somebody
 * with a share link. Both take their facts and transcript from the same helpers. The team's page
 * adds the stored summary and notes, the video and links to records, while the shared page builds
 * its summary from the transcript.
 */
import { html } from 'hono/html'
import { webPage, type Html } from '../http/web-page.ts'
import { dayTitleOf } from '../meetings/name-meeting.ts'
import { noteOfMeeting } from '../meetings/new-meeting.ts'
import { startOfMeeting } from '../meetings/start-of-meeting.ts'
import { spokenIn } from '../meetings/transcript.ts'
import { quotesFrom, SUMMARY_TEMPLATE_ID } from '../meetings/write-summary.ts'
import { readViewContent } from '../notes/view-content.ts'
import type { MeetingRecord, NoteViewRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'
import { documentSection, facts, link, section } from './page-parts.ts'

/** A meeting as the team sees it. */
export function meetingPage(records: Records, meeting: MeetingRecord, videoAddress: string | null): Html {
  // An id whose record is gone gives an empty list, which flatMap drops, so a deleted contact
  // leaves no broken link.
  const linksTo = (name: 'contact' | 'account' | 'pipeline', path: string, ids: string[]) =>
    ids.flatMap((id) => records.of(name).get(id) ?? []).map(({ id, display_name }) => link(`${path}/${id}`, display_name))
  return webPage(
    meeting.title,
    html`${factsOf(meeting)} ${videoAddress && html`<video controls src="${videoAddress}" style="width: 100%"></video>`}
    ${documentSection(
      'Summary',
      contentOf(records, meeting, ({ template_id }) => template_id === SUMMARY_TEMPLATE_ID)
    )}
    ${documentSection(
      'Notes',
      contentOf(records, meeting, ({ is_default }) => is_default === true)
    )}
    ${section('Contacts', linksTo('contact', '/contacts', meeting.invitee_contact_id_list))}
    ${section('Accounts', linksTo('account', '/accounts', meeting.account_id_list))}
    ${section('Opportunities', linksTo('pipeline', '/opportunities', meeting.pipeline_id_list))} ${transcriptSection(records, meeting)}`,
    { isRecord: true }
  )
}

/** A meeting as anybody with its link sees it: what was said, and nothing that the team has typed, the title included. */
export function sharedMeetingPage(records: Records, meeting: MeetingRecord, { withSummary }: { withSummary: boolean }): Html {
  // The stored summary is not used, because it can hold typed notes and can be edited. It is made
  // anew from the spoken lines, with an empty list as the second argument.
  const summary = withSummary ? documentSection('Summary', quotesFrom(spokenIn(records, meeting), []).markdown) : ''
  const content = html`${factsOf(meeting)} ${summary} ${transcriptSection(records, meeting)}`
  // The title may have been taken from the typed notes, so one made from the meeting's day stands
  // in its place.
  return webPage(dayTitleOf(meeting), content, { isRecord: true })
}

export function startText(meeting: MeetingRecord): string {
  // The format is fixed to en-US, but the time zone is that of the machine on which the backend
  // runs.
  return new Date(startOfMeeting(meeting)).toLocaleString('en-US', { dateStyle: 'medium', timeStyle: 'short' })
}

function factsOf(meeting: MeetingRecord): Html {
  // Participants without a name are skipped. If none has one, the joined text is empty and facts
  // drops it.
  return facts(startText(meeting), meeting.meeting_participants.flatMap(({ name }) => name ?? []).join(', '))
}

function contentOf(records: Records, meeting: MeetingRecord, isMeant: (view: NoteViewRecord) => boolean): string | undefined {
  const note = noteOfMeeting(records, meeting.id)
  // Takes the first view of the meeting's note that passes the test. The result is undefined when
  // there is none, and documentSection then draws nothing.
  const view = records.of('note_view').find((one) => one.note_id === note?.id && isMeant(one))
  return view && readViewContent(records, view.id)
}

function transcriptSection(records: Records, meeting: MeetingRecord): Html | string {
  const lines = spokenIn(records, meeting).map(({ speaker, text }) => (speaker ? html`<strong>${speaker}:</strong> ${text}` : text))
  return section('Transcript', lines)
}
