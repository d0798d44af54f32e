/*
 * Answers the requests for notes and for the citations of a note's view. What a request returns
 * comes from the shared records, and a view or its citations are given out only once findObject
 * has found their note for the user. Text typed into an open document reaches the records with a
 * delay, so a listing that includes content renders the documents first.
 */
import * as z from 'zod'
import type { BackendParts } from '../backend-parts.ts'
import { notFound } from '../http/problem.ts'
import { findObject, listObjects } from '../lists/list-objects.ts'
import { ListRequestSchema } from '../lists/list-request-schema.ts'
import { findMeeting } from '../meetings/find-meeting.ts'
import { addNote } from '../meetings/new-meeting.ts'
import type { ServiceHandlers } from '../operations/handlers.ts'
import { renderAllViews } from './view-content.ts'

const Ids = z.array(z.string()).optional()

export function noteService(parts: BackendParts): ServiceHandlers<'NoteService'> {
  const { records } = parts
  return {
    listNoteViews: {
      body: z.strictObject({ render_content: z.boolean() }),
      answer: ({ user, path: { note_id }, body }) => {
        if (!findObject(parts, user, 'note', note_id)) throw notFound('No note found')
        // Has to come before the views are read: typing is otherwise rendered up to 300 ms later,
        // and the answer would lack the last words.
        if (body.render_content) renderAllViews(records)
        const views = records.of('note_view').all()
        return views.filter((view) => view.note_id === note_id).map((view) => (body.render_content ? view : { ...view, content: null }))
      }
    },

    listNotes: {
      body: ListRequestSchema,
      answer: ({ user, body }) => listObjects(parts, user, 'note', body)
    },

    createNote: {
      body: z.strictObject({
        title: z.string(),
        note_html: z.string(),
        meeting_ids: z.array(z.string()),
        contact_ids: Ids,
        account_ids: Ids,
        pipeline_ids: Ids
      }),
      answer: ({ user, body: { note_html, ...fields } }) => {
        // Runs before addNote, so that an exception here leaves no note behind.
        for (const id of fields.meeting_ids) findMeeting(parts, user, id)
        const note = addNote(records, fields)
        // Drops the tags and keeps the words between them: '<p>Hi <b>all</b></p>' becomes 'Hi
        // all'.
        const content = note_html.replaceAll(/<[^>]*>/g, '').trim()
        const view = records.of('note_view').find(({ note_id }) => note_id === note.id)
        // The first opening of the view builds its document from this content.
        if (view && content) records.of('note_view').change(view.id, { content })
        return { id: note.id }
      }
    }
  }
}

export function citationService(parts: BackendParts): ServiceHandlers<'CitationService'> {
  const { records } = parts
  return {
    listCitationsByForObject: {
      body: z.strictObject({ for_object_id: z.string(), for_object_type: z.enum(['PRE_MEETING_PREP', 'MEETING_SUMMARY']) }),
      answer: ({ user, body }) => {
        const view = records.of('note_view').get(body.for_object_id)
        // Citations quote what was said, so they are hidden along with the note.
        if (!view || !findObject(parts, user, 'note', view.note_id)) throw notFound('No document found')
        // Citations point to the view, not to its note.
        const citations = records.of('citation').all()
        return { list_data: citations.filter(({ for_object_id }) => for_object_id === view.id) }
      }
    }
  }
}
