/*
 * Walks one meeting through the life of its suggestions against a running backend: none at first,
 * two accepted once it has a calendar event, one after an unlinking, and none for another user.
 * Each step builds on the state that the step before has left, so their order matters.
 */
import { afterAll, expect, it } from 'vitest'
import { startBackend } from '../start-backend.ts'
import { addEvent } from '../team/calendar-events.ts'
import { stableId } from '../team/stable-id.ts'
import { TestClient } from '../test-client.ts'

const backend = await startBackend()
afterAll(() => backend.close())
const mara = new TestClient(backend)

it('suggests the attendees and their firm once a meeting has its event, until somebody unlinks them', async () => {
  const body = { title: 'Call', origin_platform: 'DESKTOP' } as const
  const { meeting_id } = (await mara.call('MeetingService', 'createAdhocMeeting', { body })).body
  const accepted = async (client = mara) => {
    const filter = { record_ids_by_identifier: { meeting: [meeting_id] }, statuses: ['ACCEPTED'], operations: ['ASSOCIATE'] }
    const { records } = (await client.call('ObjectMetadataService', 'listAiRecsByRecords', { body: { filter } })).body
    return records.flatMap(({ recommendations }) => recommendations.map(({ target_record }) => target_record?.record_id))
  }
  expect(await accepted()).toEqual([])

  const event = addEvent(backend.records, new Date(), { title: 'Call', time: '12:00', people: ['mara', 'viktor'] })
  const link = { adhoc_meeting_id: meeting_id, user_calendar_event_id: event.id }
  await mara.call('MeetingService', 'associateAdhocMeetingWithCalendarEvent', { body: link })
  // The contact comes before its account, as suggestFromAttendees puts them in that order for each
  // attendee.
  expect(await accepted()).toEqual([stableId('viktor'), stableId('haldane')])

  const meetings = backend.records.of('meeting')
  // The contact now stands in both lists, so the unlinking has two to clear. The privacy matters
  // for the last check, where tomas asks for the same meeting.
  meetings.change(meeting_id, { attendee_contact_id_list: [stableId('viktor')], is_private: true })
  const ends = { from_object_type: 'meeting', from_object_id: meeting_id, to_object_type: 'contact', to_object_id: stableId('viktor') }
  await mara.call('DomainCrmAssociationsService', 'deleteDomainCrmAssociation', {
    path: { ...ends, rel_type: 'dca__meeting__to__invitee_contact' }
  })
  expect(meetings.get(meeting_id)).toMatchObject({ invitee_contact_id_list: [], attendee_contact_id_list: [] })
  // The turned down suggestion has become REJECTED, which the filter on ACCEPTED leaves out.
  expect(await accepted()).toEqual([stableId('haldane')])
  expect(await accepted(new TestClient(backend, 'tomas'))).toEqual([])
})
