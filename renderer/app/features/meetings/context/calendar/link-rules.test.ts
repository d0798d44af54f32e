/*
 * Checks the calendar rules as plain functions, with nothing rendered and no server. The cases
 * cover the title that a meeting takes, the events that can't be taken, and the provider behind a
 * link.
 */
import { expect, it } from 'vitest'
import { detectCalendarProvider } from './calendar-provider.ts'
import { getCalendarEventAssociationDisabledReason, getCalendarEventTitleUpdate } from './link-rules.ts'

// The padded second title counts as none, because it is trimmed before it is compared with the
// default title.
it.each([
  [null, ' Demo ', 'Demo'],
  [' Untitled meeting ', 'Demo', 'Demo'],
  ['Mine', 'Demo', undefined],
  ['', ' ', undefined]
])('gives the meeting %j the title of the event %j only while it has none', (current, ofEvent, title) => {
  expect(getCalendarEventTitleUpdate(current, ofEvent)).toBe(title)
})

it('keeps an event whose meeting is being analysed from being taken', () => {
  expect(getCalendarEventAssociationDisabledReason({ id: 'a', meeting_status: 'analyzing' })).toBe('Already captured')
  expect(getCalendarEventAssociationDisabledReason({ id: 'a', meeting_status: 'active' })).toBeUndefined()
})

// Only the host decides, in any letter case: backoffice.com merely ends like a known name, and the
// last row has no scheme.
it.each([
  ['https://www.google.com/calendar/event', 'google'],
  ['https://OUTLOOK.live.com/owa', 'outlook'],
  ['https://eu.office365.com/', 'outlook'],
  ['https://backoffice.com/outlook.', 'generic'],
  ['calendar.google.com', 'generic']
])('knows the calendar behind %s', (link, provider) => {
  expect(detectCalendarProvider(link)).toBe(provider)
})
