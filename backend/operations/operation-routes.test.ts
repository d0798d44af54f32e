/*
 * Sends requests over two signed-in test clients to one running backend and checks the status and
 * body of what comes back. Where an answer can't show enough, the tests read or add records in the
 * backend's own store, as with calendar events. All of them share that store, and what one test
 * adds stays there for the next. So the exact counts in the list tests hold just as long as
 * nothing before them leaves records that match the same filters.
 */
import { afterAll, describe, expect, it } from 'vitest'
import { allOf, anyOf, fieldFilter, standardObject, type ListFilter, type ListRequest } from '#packages/list-filter/index.ts'
import { operations, type Operation } from '#packages/openapi-client/operations/index.ts'
import { meetingOfEvent } from '../calendar/meeting-of-event.ts'
import { spokenIn } from '../meetings/transcript.ts'
import { startBackend } from '../start-backend.ts'
import { addEvent } from '../team/calendar-events.ts'
import { stableId } from '../team/stable-id.ts'
import { TestClient } from '../test-client.ts'

/**
 * The await at the top level holds back the rest of the module, so no test is registered before
 * the backend has started.
 */
const backend = await startBackend({ analysisStageMs: 0 })
afterAll(() => backend.close())
const mara = new TestClient(backend)
const tomas = new TestClient(backend, 'tomas')

/**
 * Without a filter the key `filter_spec` is left out altogether, as spreading undefined adds
 * nothing. `more` is spread last, so a `filter_spec` in it would replace the one built here.
 */
const listOf = (name: string, filter?: ListFilter, more: ListRequest = {}): ListRequest => ({
  ...(filter && { filter_spec: { primary_object_identifier: standardObject(name), filter } }),
  ...more
})

/**
 * The title is part of what other tests rely on: the renaming test gives the same words as the
 * title that it expects to find.
 */
async function createMeeting(client = mara): Promise<string> {
  const body = { title: 'Untitled meeting', origin_platform: 'DESKTOP' } as const
  return (await client.call('MeetingService', 'createAdhocMeeting', { body })).body.meeting_id
}

/**
 * Asks the list for one record by its id, together with the ids of the notes that belong to it.
 * Callers take the note's id from `related_records`, which is why the relationship has to be in
 * the request. An empty list gives undefined.
 */
async function readMeeting(id: string, client = mara) {
  const request = { record_id: id, ordered_object_fields: [{ relationship_id: 'dca__note__to__meeting', field: { path: ['id'] } }] }
  return (await client.call('MeetingService', 'listMeetingsV2', { body: request })).body.list_data[0]
}

// Any status below 500 counts as an answer, so a refusal such as 404 or 422 passes. Failures are
// gathered rather than asserted one by one, so that a single run names all the operations that
// broke.
it('has an answer to every operation of the table, also when it is asked nonsense', async () => {
  const unanswered: string[] = []
  for (const { verb, path, body } of Object.values(operations).flatMap((service) => Object.values<Operation>(service))) {
    // Each placeholder becomes the same word: `/a/{x}/b/{y}` is sent as `/a/unknown/b/unknown`. An
    // operation that describes a body gets an empty object, the others get none.
    const { status } = await mara.send(verb, path.replaceAll(/\{\w+\}/g, 'unknown'), body && {})
    if (status >= 500) unanswered.push(`${verb} ${path}: ${status}`)
  }
  expect(unanswered).toEqual([])
})

describe('lists', () => {
  it('gives the calendar of the one who asks, with the meetings of its events', async () => {
    // The filter below lets through what ends after now, so the event stands in the last minute of
    // the day to be found at nearly any hour the test runs.
    const added = addEvent(backend.records, new Date(), { title: 'Late call', time: '23:59', people: ['mara', 'tomas'] })
    const filter = allOf(fieldFilter('ends_at', 'GT', new Date().toISOString()), fieldFilter('user_id', 'EQ', mara.userId))
    const body = listOf('user_calendar_event', filter, {
      sorting_spec: {
        primary_object_identifier: standardObject('user_calendar_event'),
        ordered_sorters: [{ field: { path: ['starts_at'] }, order: 'asc' }]
      },
      ordered_object_fields: [{ relationship_id: 'user_calendar_event__to__meeting', field: { path: ['id'] } }],
      cursor: { page_index: 1, page_size: 100 }
    })
    // A function, because the same list is asked for again once the event has its meeting.
    const events = async () => (await mara.call('CalendarService', 'listCalendarEventsV2', { body })).body.list_data
    const all = await events()
    const starts = all.map(({ data }) => Date.parse(data.starts_at))
    // `toSorted` gives a copy. Sorting in place would compare the list with itself and pass in any
    // order.
    expect(starts).toEqual(starts.toSorted((one, other) => one - other))
    // Without a meeting the app would not remind of it.
    const withoutMeeting = all.filter(({ related_records }) => related_records?.user_calendar_event__to__meeting?.length === 0)
    // An event counts here when its list of meetings is there but empty; a missing list would not
    // match. All-day events are left out, so the new event has to be the one timed event that
    // still lacks a meeting. Another such event added earlier would break this.
    expect(withoutMeeting.filter(({ data }) => !data.is_all_day_event).map(({ data }) => data.id)).toEqual([added.id])

    const path = { calendar_event_id: added.id }
    const { meeting_id } = (await mara.call('CalendarService', 'createMeetingFromCalendarEvent', { path })).body
    // The meeting has to show up in both places, as the event's own `meeting_id` and as a related
    // record with the event's title.
    expect((await events()).find(({ data }) => data.id === added.id)).toMatchObject({
      data: { meeting_id },
      related_records: { user_calendar_event__to__meeting: [{ data: { id: meeting_id, title: 'Late call' } }] }
    })
    // It is one meeting for all who are invited.
    const other = backend.records
      .of('user_calendar_event')
      .find((event) => event.meeting_id === meeting_id && event.user_id !== mara.userId)
    // Each person has a copy of the event. The name to sign in with is the part before the @ in
    // the address of the participant whose `user_id` owns this copy.
    const theirs = new TestClient(backend, other?.participants.find(({ user_id }) => user_id === other.user_id)?.email?.split('@')[0])
    const again = await theirs.call('CalendarService', 'createMeetingFromCalendarEvent', { path: { calendar_event_id: other!.id } })
    expect(again.body.meeting_id).toBe(meeting_id)
    // `path` still holds the first person's copy. Sharing the meeting doesn't open that copy to a
    // colleague, who has to go by their own.
    expect((await theirs.call('CalendarService', 'createMeetingFromCalendarEvent', { path })).status).toBe(404)
  })

  it('pages past meetings and finds them by the records behind them', async () => {
    // A meeting is past when it has really ended, or when its planned end has gone by even though
    // nobody held it.
    const past = anyOf(fieldFilter('ended_at', 'NBLANK'), fieldFilter('ends_at', 'LT', new Date().toISOString()))
    const ask = async (filter: ListFilter, page_index: number, page_size: number) => {
      const body = listOf('meeting', allOf(past, filter), { cursor: { page_index, page_size } })
      const { list_data, cursor } = (await mara.call('ConversationService', 'listConversationsGrouped', { body })).body
      return { titles: list_data.map(({ primary_meeting }) => primary_meeting.data.title), cursor }
    }
    const recorded = fieldFilter('is_recorded', 'EQ', true)
    const pages = [await ask(recorded, 1, 4), await ask(recorded, 2, 4), await ask(recorded, 3, 4)]
    // Six recorded meetings in pages of four make 4 and 2, so there are two pages and the second
    // has nothing after it. A page beyond the end is an empty list, not an error. One more
    // recorded and past meeting from an earlier test would change these numbers.
    expect(pages.map(({ titles }) => titles.length)).toEqual([4, 2, 0])
    expect(pages.map(({ cursor }) => cursor?.has_more)).toEqual([true, false, false])
    expect(pages[0]?.cursor?.total_page_number).toBe(2)

    // The field lies on the account, not on the meeting, so the filter names the relationship that
    // leads there. Together with the conditions in `ask`, a meeting must be past, recorded and
    // linked to such an account.
    const ofAccount: ListFilter = {
      filter_type: 'VALUE',
      field: { relationship_id: 'dca__meeting__to__account', field: { path: ['display_name'] } },
      operator: 'CONTAINS',
      value: 'tidewell'
    }
    expect((await ask(allOf(recorded, ofAccount), 1, 25)).titles).toEqual(['Tidewell Logistics: pilot check-in'])
  })

  // Each row is a title for the test and a body that has one thing wrong. The cast in the last row
  // is there because the type checker would reject the unknown key before the backend could.
  it.each([
    ['a field that the object lacks', listOf('meeting', fieldFilter('colour', 'EQ', 'red'))],
    ['another object', listOf('contact', fieldFilter('id', 'EQ', '1'))],
    ['an operator without its value', listOf('meeting', fieldFilter('title', 'IN', 'one text'))],
    ['an unknown relationship', { ordered_object_fields: [{ relationship_id: 'meeting__to__moon', field: { path: ['id'] } }] }],
    ['an unknown key', { page: 3 } as ListRequest]
  ])('refuses %s', async (_, body) => {
    // The wording of the refusal is left open: `detail` just has to be a text.
    expect(await mara.call('MeetingService', 'listMeetingsV2', { body })).toMatchObject({
      status: 422,
      body: { detail: expect.any(String) }
    })
  })

  it('answers the lists from which people pick records', async () => {
    const search = anyOf(fieldFilter('display_name', 'CONTAINS', 'helen'), fieldFilter('primary_email', 'CONTAINS', 'helen'))
    const contacts = await mara.call('ContactService', 'listContactsV2', { body: listOf('contact', search, { cursor: { page_size: 25 } }) })
    expect(contacts.body.list_data.map(({ data }) => data.display_name)).toEqual(['Helen Marsh'])
    const groups = await mara.call('PermissionService', 'listPermissionSetGroups')
    // This answer is a bare array, unlike the lists above, which come in `list_data` with a
    // cursor.
    expect(groups.body).toHaveLength(2)
  })
})

describe('a recorded meeting', () => {
  // Sends one sentence as the app does while it records. The `segment_id` tells sentences apart,
  // so the same id sent again means the same sentence. Each lasts 900 ms: a start at 4000 gives an
  // end at 4900. `isHost` sets both the speaker's label and the role, which must agree.
  const say = (session: string, segment_id: string, text: string, start_ms: number, isHost = true) =>
    mara.call('TranscriptService', 'attachTextToTranscript', {
      body: {
        reference_id: session,
        reference_id_type: 'local',
        text,
        speaker: isHost ? 'Speaker 1' : 'Speaker 2',
        language: 'en',
        live_metadata: { segment_id, speaker_role: isHost ? 'seller' : 'customer', start_ms, end_ms: start_ms + 900, seq: 1 }
      }
    })

  it('keeps every sentence once and ends with a title and a summary made of them', async () => {
    const meeting_id = await createMeeting()
    // The note is there from the meeting's creation on, so its id can be taken before anything is
    // recorded.
    const note = (await readMeeting(meeting_id))?.related_records?.dca__note__to__meeting?.[0]?.data.id
    const start = () => mara.call('LocalMeetingSessionService', 'startLocalMeetingSession', { body: { meeting_id } })
    const { session_id, status } = (await start()).body
    expect(status).toBe('RECORDING')
    // A meeting that is being recorded can't be started a second time. The conflict leaves the
    // first session running, as the next answer shows.
    expect(await start()).toMatchObject({ status: 409, body: { body: { error_response_type: 'CONFLICT' } } })
    expect((await mara.call('MeetingService', 'getActiveMeetingsFromLocalSessions')).body.list_data).toMatchObject([
      { data: { id: meeting_id } }
    ])

    // The sentence from 4000 ms is sent before the one from 0 ms, so that the order of arrival
    // differs from the order of speaking.
    await say(session_id, 'late', 'The price list changes in March, so the price list needs a new cover.', 4000)
    await say(session_id, 'early', 'We have to talk about the price list.', 0)
    // The answer got lost, so it comes again.
    await say(session_id, 'early', 'We have to talk about the price list.', 0)
    const end = () => mara.call('LocalMeetingSessionService', 'endLocalMeetingSession', { body: { session_id } })
    expect((await end()).body).toMatchObject({ session_status: 'COMPLETED' })
    // The session is gone once it has ended, so ending it again finds nothing. A sentence that
    // comes in after that is still kept, as the transcript shows.
    expect(await end()).toMatchObject({ status: 404, body: { body: { error_response_type: 'NOT_FOUND' } } })
    await say(session_id, 'after', "I'll send you the new price list tomorrow.", 9000)

    const transcript = (await mara.call('MeetingService', 'getTranscripts', { path: { meeting_id } })).body.transcript_sentences
    // Four requests make three sentences, as the repeated segment counts once. They stand by their
    // start, 0, 4000 and 9000, whatever order they came in.
    expect(transcript?.map(({ text }) => text.split(' ')[0])).toEqual(['We', 'The', "I'll"])

    expect((await mara.call('MeetingService', 'processMeetingCompletion', { body: { meeting_id } })).body).toEqual({ success: true })
    // The answer before this can come while the work is still going on, so the status is read
    // again and again until it is `completed` or the time for polling runs out.
    await expect.poll(async () => (await readMeeting(meeting_id))?.data.meeting_status).toBe('completed')
    expect((await readMeeting(meeting_id))?.data.title).toMatch(/^Call on /)
    const views = await mara.call('NoteService', 'listNoteViews', { path: { note_id: note }, body: { render_content: true } })
    expect(views.body).toHaveLength(2)
    const summary = views.body.find(({ template_id }) => template_id === 'aaaaaaaa-aaaa-aaaa-aaaa-aaaaaaaaaaaa')
    // The label `Speaker 1` has given way to the name of the person who recorded. The number in
    // brackets points to the third sentence of the transcript.
    expect(summary?.content).toContain("**Mara Lindqvist:** I'll send you the new price list tomorrow. [3]")
    const for_object_type = 'MEETING_SUMMARY'
    const citations = await mara.call('CitationService', 'listCitationsByForObject', {
      body: { for_object_id: summary!.id, for_object_type }
    })
    // Index 2 is the third citation. Its number matches the [3] in the summary, and its timestamp
    // is the `start_ms` of the sentence quoted there.
    expect(citations.body.list_data[2]?.metadata).toMatchObject({ citation_number: 3, source_text: [{ start_timestamp: 9000 }] })
  })

  it('learns from the calendar who was there', async () => {
    const adhoc_meeting_id = await createMeeting()
    const start = await mara.call('LocalMeetingSessionService', 'startLocalMeetingSession', { body: { meeting_id: adhoc_meeting_id } })
    // Sent as the other side, so the sentence carries no more than the label `Speaker 2` until the
    // event tells who was invited.
    await say(start.body.session_id, '1', 'The purchase order is with our procurement.', 0, false)

    const event = addEvent(backend.records, new Date(), { title: 'Purchase order', time: '12:00', people: ['mara', 'viktor'] })
    // Kept from before the link, because the event has to return to this meeting when the link is
    // removed at the end.
    const planned = meetingOfEvent(backend.records, event).id
    const user_calendar_event_id = event.id
    const link = { adhoc_meeting_id, user_calendar_event_id }
    await mara.call('MeetingService', 'associateAdhocMeetingWithCalendarEvent', { body: link })
    const meeting = backend.records.of('meeting').get(adhoc_meeting_id)!
    // The meeting takes on the event's group key, and its invitees are the others, without the
    // person who recorded. With one other person invited, the other side's sentence gets that
    // person's name.
    expect(meeting).toMatchObject({ reference_id: event.group_key, invitee_contact_id_list: [stableId('viktor')] })
    expect(spokenIn(backend.records, meeting)[0]?.speaker).toBe('Viktor Nyberg')

    const linked = () => backend.records.of('user_calendar_event').get(event.id)?.meeting_id
    expect(linked()).toBe(adhoc_meeting_id)
    const unlink = { meeting_id: adhoc_meeting_id, user_calendar_event_id }
    await mara.call('MeetingService', 'removeCalendarEventAssociation', { body: unlink })
    expect(linked()).toBe(planned)
  })

  it('leaves a scheduled meeting unrecorded after a session in which nothing was said', async () => {
    const event = addEvent(backend.records, new Date(), { title: 'Failed start', time: '23:58', people: ['mara'] })
    const path = { calendar_event_id: event.id }
    const { meeting_id } = (await mara.call('CalendarService', 'createMeetingFromCalendarEvent', { path })).body
    const { session_id } = (await mara.call('LocalMeetingSessionService', 'startLocalMeetingSession', { body: { meeting_id } })).body
    await mara.call('LocalMeetingSessionService', 'endLocalMeetingSession', { body: { session_id } })
    // The session was started and ended without a sentence between, and even the start time is
    // empty again.
    expect((await readMeeting(meeting_id))?.data).toMatchObject({ is_recorded: false, started_at: null, ended_at: null })
  })

  it('gives a quick title and summary of what was said', async () => {
    const meetingId = await createMeeting()
    const { session_id } = (await mara.call('LocalMeetingSessionService', 'startLocalMeetingSession', { body: { meeting_id: meetingId } }))
      .body
    await say(session_id, 'hello', 'Hello Ruth, what can you spend?', 0)
    await say(session_id, 'limit', 'Our limit is nine thousand euros.', 2000, false)
    await say(session_id, 'promise', "I'll send you an offer today.", 4000)
    // The transcript sent along is cut short and names no speaker. The answer below has the full
    // sentences and the right sides, so it is made from what the backend stored under `meetingId`.
    const { body } = await mara.send<object>('POST', '/meeting-quick-intel', { transcript: 'Unknown: Our limit', meetingId })
    // The greeting gives the title its name but isn't quoted in the summary. A sentence sent with
    // `isHost` false is put down to the other side.
    const summary = "The other side: “Our limit is nine thousand euros.” Mara Lindqvist: “I'll send you an offer today.”"
    expect(body).toEqual({ title: 'Call with Ruth', summary })
  })
})

describe('changes', () => {
  it('names a meeting only while nobody else has named it', async () => {
    const path = { meeting_id: await createMeeting() }
    const rename = async (body: object) => (await mara.call('MeetingService', 'patchMeeting', { path, body })).body.title
    // `expected_current_title` is a condition: the new title is taken if the meeting still has the
    // expected one. The second call expects a title that is gone by then and gets back the one
    // that stands, `First`. Without the condition the title is replaced at once.
    expect(await rename({ title: 'First', expected_current_title: 'Untitled meeting' })).toBe('First')
    expect(await rename({ title: 'Second', expected_current_title: 'Untitled meeting' })).toBe('First')
    expect(await rename({ title: 'Third' })).toBe('Third')
  })

  it('hides a private meeting with its notes from the others', async () => {
    const meeting_id = await createMeeting()
    const note_id = (await readMeeting(meeting_id))!.related_records!.dca__note__to__meeting![0]!.data.id
    // Before the meeting is private, a colleague can read it but not edit it, hence the 403 below.
    // Afterwards the answer is 404, as if there were no such meeting.
    expect((await readMeeting(meeting_id, tomas))?.is_editable).toBe(false)
    expect((await tomas.call('MeetingService', 'patchMeeting', { path: { meeting_id }, body: { is_private: true } })).status).toBe(403)
    await mara.call('MeetingService', 'patchMeeting', { path: { meeting_id }, body: { is_private: true } })
    expect((await tomas.call('MeetingService', 'getTranscripts', { path: { meeting_id } })).status).toBe(404)
    expect((await tomas.call('NoteService', 'listNoteViews', { path: { note_id }, body: { render_content: true } })).status).toBe(404)
    // The same request from the owner succeeds, which shows that the 404 above comes from the
    // privacy and not from a missing transcript.
    expect((await mara.call('MeetingService', 'getTranscripts', { path: { meeting_id } })).status).toBe(200)
  })

  it('links records to a meeting, prepares it from them, and deletes it with all that belongs to it', async () => {
    const meeting_id = await createMeeting()
    const path = { meeting_id }
    const getPrep = () => mara.call('MeetingService', 'getPreMeetingPrep', { path })
    expect((await getPrep()).body.detail).toContain('Pre-meeting preparation not found')

    // The kind of record and the relationship are passed separately, so that a test can also pair
    // two that don't belong together, as `wrongKind` does.
    const link = (type: string, id: string, rel_type: string) => ({
      path: { from_object_type: 'meeting', from_object_id: meeting_id, to_object_type: type, to_object_id: stableId(id), rel_type },
      body: { attribution_state: 'PROCESSED_SELECTED', attribution_source: 'USER_SELECTION' } as const
    })
    const toAccount = link('account', 'tidewell', 'dca__meeting__to__account')
    expect((await mara.call('DomainCrmAssociationsService', 'createDomainCrmAssociation', toAccount)).status).toBe(200)
    const wrongKind = link('contact', 'dana', 'dca__meeting__to__account')
    expect((await mara.call('DomainCrmAssociationsService', 'createDomainCrmAssociation', wrongKind)).status).toBe(422)
    // The address belongs to a contact that is already known, so that one is linked and no second
    // one is created.
    const email = { path, body: { email: 'dana.whitlock@tidewell.example' } }
    expect((await mara.call('CalendarService', 'createAndAssociateContactToMeeting', email)).body.contact_was_created).toBe(false)

    // The links have to be made first, because the preparation draws on them: the contact, the
    // account and the last meeting with that account. It is complete by the next request, so
    // nothing is polled here.
    await mara.call('MeetingService', 'generatePreMeetingPrep', { path })
    const prep = (await getPrep()).body
    expect(prep.status).toBe('COMPLETED')
    for (const text of ['Dana Whitlock', 'Tidewell: two warehouses', 'Last time: Tidewell Logistics: pilot check-in'])
      expect(prep.content).toContain(text)

    // The path alone identifies a link. Removing it twice gives 404 the second time.
    const remove = { path: toAccount.path }
    expect((await mara.call('DomainCrmAssociationsService', 'deleteDomainCrmAssociation', remove)).status).toBe(200)
    expect((await mara.call('DomainCrmAssociationsService', 'deleteDomainCrmAssociation', remove)).status).toBe(404)

    expect((await mara.call('MeetingService', 'deleteMeeting', { path })).body).toEqual({ success: true })
    expect((await mara.call('MeetingService', 'listMeetingsV2', { body: { record_id: meeting_id } })).status).toBe(404)
    // Looked up in the store itself, so that a note which is merely hidden from the answers would
    // still be found.
    expect(backend.records.of('note').find(({ meeting_ids }) => meeting_ids.includes(meeting_id))).toBeUndefined()
  })

  it('replaces the organization’s own words as a whole', async () => {
    const organization_id = backend.signIns.organization.id
    const custom_words = [{ word: 'Nebula', description: null, created_user_id: mara.userId }]
    const changed = await mara.call('OrganizationService', 'patchOrganization', { path: { organization_id }, body: { custom_words } })
    // The answer must hold exactly the list that was sent, so a word left over from before would
    // fail this. The later refusal matters as much: an empty list from a member would otherwise
    // wipe the words of all.
    expect(changed.body.organization_profile?.custom_words).toEqual(custom_words)
    const byMember = await tomas.call('OrganizationService', 'patchOrganization', { path: { organization_id }, body: { custom_words: [] } })
    expect(byMember.status).toBe(403)
    // A change that names just the words leaves the organization's other fields as they were.
    expect((await mara.call('OrganizationService', 'getOrganization', { path: { organization_id } })).body.display_name).toBe('Fernhollow')
  })
})
