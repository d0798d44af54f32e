import * as z from 'zod'
import type { MenuBarCalendarEvent, MenuBarSnapshot } from '#shared/windows/menu-bar-snapshot.ts'
import { eventTimestamp } from './event-times.ts'

const MAX_SNAPSHOT_EVENTS = 20
const MAX_TEXT_LENGTH = 200

const time = z.string().refine((text) => eventTimestamp(text) !== undefined)
const shortText = z.string().transform((text) => text.slice(0, MAX_TEXT_LENGTH))

const eventSchema = z.object({
  id: z.string(),
  title: shortText,
  startsAt: time,
  endsAt: time.nullable(),
  isAllDay: z.boolean(),
  meetingId: z.string().nullable(),
  location: shortText.nullable(),
  hasVideoLink: z.boolean()
})

const snapshotSchema = z.object({ events: z.array(z.unknown()), canStartTranscription: z.boolean() })

export function parseCalendarEvent(value: unknown): MenuBarCalendarEvent | null {
  return eventSchema.safeParse(value).data ?? null
}

/** One bad event among those that are read spoils the whole. */
export function parseMenuBarSnapshot(value: unknown): MenuBarSnapshot | null {
  const { data } = snapshotSchema.safeParse(value)
  if (!data) return null
  const events = data.events.slice(0, MAX_SNAPSHOT_EVENTS).map(parseCalendarEvent)
  return events.every((event) => event !== null) ? { ...data, events } : null
}
