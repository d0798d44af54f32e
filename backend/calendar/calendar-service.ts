/*
 * Answers the requests about a user's calendar events: listing them, making a meeting from one,
 * deleting one, and adding a contact to a meeting. Handlers that take an event id go through
 * findEvent first, so they act only on the user's own copy. The contact handler instead starts
 * from a meeting that the user may edit, and writes to both contacts and meetings.
 */
import * as z from 'zod'
import type { BackendParts } from '../backend-parts.ts'
import { notFound } from '../http/problem.ts'
import { listObjects } from '../lists/list-objects.ts'
import { ListRequestSchema } from '../lists/list-request-schema.ts'
import { findEditableMeeting } from '../meetings/find-meeting.ts'
import type { ServiceHandlers } from '../operations/handlers.ts'
import type { CalendarEventRecord, UserRecord } from '../storage/object-records.ts'
import { meetingOfEvent } from './meeting-of-event.ts'

export function calendarService(parts: BackendParts): ServiceHandlers<'CalendarService'> {
  const { records } = parts
  const events = records.of('user_calendar_event')
  const findEvent = (user: UserRecord, id: string): CalendarEventRecord => {
    const event = events.get(id)
    // A missing event and one of another user get the same answer, so the reply does not reveal
    // that the id exists.
    if (event?.user_id !== user.id) throw notFound('No calendar event found')
    return event
  }

  return {
    listCalendarEventsV2: {
      body: ListRequestSchema,
      answer: ({ user, body }) => listObjects(parts, user, 'user_calendar_event', body)
    },

    createMeetingFromCalendarEvent: {
      // Asking again returns the same meeting, as long as the event still points to one that
      // exists.
      answer: ({ user, path }) => ({ meeting_id: meetingOfEvent(records, findEvent(user, path.calendar_event_id)).id })
    },

    deleteCalendarEvent: {
      answer: ({ user, path }) => events.delete(findEvent(user, path.calendar_event_id).id)
    },

    createAndAssociateContactToMeeting: {
      body: z.strictObject({ email: z.email() }),
      answer: ({ user, path: { meeting_id }, body: { email } }) => {
        const meeting = findEditableMeeting(parts, user, meeting_id)
        const contacts = records.of('contact')
        const known = contacts.find(({ primary_email }) => primary_email.toLowerCase() === email.toLowerCase())
        const name = meeting.meeting_participants.find((one) => one.email?.toLowerCase() === email.toLowerCase())?.name || email
        // "Ana Maria Lopez" becomes "Ana" and "Maria Lopez". Where the address stands in for the
        // name, all of it becomes the first name.
        const [first_name = '', ...rest] = name.split(' ')
        const contact =
          known ??
          contacts.put({
            id: crypto.randomUUID(),
            display_name: name,
            first_name,
            last_name: rest.join(' '),
            primary_email: email,
            job_title: null,
            account_id: null
          })
        // The set keeps a contact who was already invited from being listed twice. Participants
        // with this address are linked to the contact; none is added.
        records.of('meeting').change(meeting_id, {
          invitee_contact_id_list: [...new Set([...meeting.invitee_contact_id_list, contact.id])],
          meeting_participants: meeting.meeting_participants.map((one) =>
            one.email?.toLowerCase() === email.toLowerCase() ? { ...one, contact_id: contact.id } : one
          ),
          updated_at: new Date().toISOString()
        })
        return { contact_was_created: !known }
      }
    }
  }
}
