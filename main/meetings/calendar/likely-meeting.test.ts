/*
 * Checks the two steps that tie a call to a calendar event: telling the service from a platform
 * name or link, and choosing among events by service and time. The selection calls the same
 * normaliser, so a break in the first table can show in the second too. Times are minutes around
 * one fixed instant, and no clock is read.
 */
import { describe, expect, it } from 'vitest'
import { normalizeCalendarProvider } from './calendar-provider.ts'
import { selectLikelyMeeting, type DetectedMeetingApp, type EligibleEventSnapshot } from './likely-meeting.ts'

// The name outranks the link: 'Zoom or Microsoft' gives zoom despite a Google Meet address. A link
// decides when the name is empty, missing or unknown, like 'phone'.
it.each([
  ['gmeet', 'Google Meet', null],
  ['gmeet', ' MEET ', null],
  [undefined, 'Meeting room', null],
  ['zoom', 'Zoom or Microsoft', 'https://meet.google.com/a'],
  ['teams', 'Microsoft Teams', null],
  ['webex', 'webex', null],
  ['zoom', '', 'https://ACME.zoom.us/j/1'],
  ['teams', 'phone', 'https://teams.live.com/meet/1'],
  ['webex', undefined, 'https://acme.webex.com/meet/ann'],
  [undefined, undefined, 'https://notzoom.us/j/1'],
  [undefined, undefined, 'zoom.us/j/1']
])('recognises %s by %j and %j', (provider, platform, url) => {
  expect(normalizeCalendarProvider(platform, url)).toBe(provider)
})

describe('the meeting of a call', () => {
  const TEN = Date.parse('2026-03-02T10:00:00Z')
  const at = (minutes: number) => TEN + minutes * 60_000
  // No link is set, so an event without a provider can't be joined. A missing end stays undefined,
  // which brings in the one-hour fallback.
  const event = (id: string, start: number, end: number | undefined, conferencingProvider?: string): EligibleEventSnapshot => ({
    eventId: id,
    meetingId: id,
    title: id,
    startsAtMs: at(start),
    endsAtMs: end && at(end),
    conferencingProvider
  })
  const zoom: DetectedMeetingApp = { kind: 'provider', provider: 'zoom' }
  const browser: DetectedMeetingApp = { kind: 'browser' }

  // At minute 20 'meet' is 20 minutes from its start and 'now' is 0, yet 'meet' wins, because a
  // browser counts as gmeet. Equal distances keep the earlier entry.
  it.each<[what: string, expected: string | undefined, app: DetectedMeetingApp, minutes: number, events: EligibleEventSnapshot[]]>([
    ['one of another service', undefined, zoom, 3, [event('teams', 0, 30, 'Teams'), event('later', 30, 60, 'Zoom')]],
    ['one of an unknown service', 'other', zoom, 3, [event('other', 0, 30, 'Jitsi')]],
    ['the exact service before a nearer start', 'meet', browser, 20, [event('meet', 0, 30, 'Google Meet'), event('now', 20, 50, 'Jitsi')]],
    ['the nearer start of two alike', 'near', browser, 10, [event('far', -20, 30, 'Zoom'), event('near', 5, 30, 'Teams')]],
    ['the first of two equals', 'first', zoom, 0, [event('first', 0, 30, 'Zoom'), event('second', 0, 60, 'Zoom')]],
    ['five minutes before the start', 'early', zoom, -5, [event('early', 0, 30, 'Zoom')]],
    ['not at its end', undefined, zoom, 30, [event('over', 0, 30, 'Zoom')]],
    ['an hour where no end is known', 'open', zoom, 59, [event('open', 0, undefined, 'Zoom')]],
    ['not after that', undefined, zoom, 60, [event('open', 0, undefined, 'Zoom')]],
    ['none without a link or a service', undefined, browser, 0, [event('lunch', 0, 30)]],
    ['none for an ad-hoc app', undefined, { kind: 'ad_hoc' }, 0, [event('zoom', 0, 30, 'Zoom')]]
  ])('is %s', (_what, expected, app, minutes, events) => {
    expect(selectLikelyMeeting(events, at(minutes), app)?.eventId).toBe(expected)
  })
})
