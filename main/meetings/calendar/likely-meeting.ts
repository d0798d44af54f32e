import { normalizeCalendarProvider } from './calendar-provider.ts'

const LIKELY_MEETING_JOIN_EARLY_MS = 5 * 60_000
const LIKELY_MEETING_FALLBACK_DURATION_MS = 60 * 60_000

/** A calendar event of which the user may be reminded, with times in milliseconds since the epoch. */
export interface EligibleEventSnapshot {
  eventId: string
  meetingId: string
  startsAtMs: number
  endsAtMs?: number
  title: string
  conferencingProvider?: string
  meetingUrl?: string
}

/** What the app that holds a call says about the calendar event behind it. Ad-hoc apps have none. */
export type DetectedMeetingApp =
  { kind: 'ad_hoc' } | { kind: 'provider'; provider: 'zoom' | 'teams' | 'webex' } | { kind: 'browser' } | { kind: 'unknown' }

/**
 * The event to which a call most likely belongs. One on the very service of the call comes before any other; among equals,
 * the one that begins nearest to the given time.
 */
export function selectLikelyMeeting(
  events: readonly EligibleEventSnapshot[],
  atMs: number,
  app: DetectedMeetingApp
): EligibleEventSnapshot | undefined {
  if (app.kind === 'ad_hoc') return undefined
  const service = serviceOf(app)
  let best: { event: EligibleEventSnapshot; isExact: boolean; distance: number } | undefined
  for (const event of events) {
    if (!isJoinable(event, atMs)) continue
    const provider = normalizeCalendarProvider(event.conferencingProvider, event.meetingUrl)
    const isExact = service !== undefined && provider === service
    // A meeting app holds only its own calls, while a browser can hold anybody's.
    if (app.kind === 'provider' && provider && !isExact) continue
    const distance = Math.abs(atMs - event.startsAtMs)
    if (!best || (isExact === best.isExact ? distance < best.distance : isExact)) best = { event, isExact, distance }
  }
  return best?.event
}

function serviceOf(app: DetectedMeetingApp): string | undefined {
  if (app.kind === 'provider') return app.provider
  return app.kind === 'browser' ? 'gmeet' : undefined
}

function isJoinable({ startsAtMs, endsAtMs, conferencingProvider, meetingUrl }: EligibleEventSnapshot, atMs: number): boolean {
  const isOnNow = atMs >= startsAtMs - LIKELY_MEETING_JOIN_EARLY_MS && atMs < (endsAtMs ?? startsAtMs + LIKELY_MEETING_FALLBACK_DURATION_MS)
  return isOnNow && Boolean(conferencingProvider || meetingUrl)
}
