import { isMeetingSource, type MeetingSource } from '../meeting-source.ts'
import { readStoredText, storeText } from '../../../base/storage/page-storage.ts'

/** A meeting that the user has looked at, as the sidebar lists it. */
export interface RecentlyViewedMeeting {
  id: string
  title: string
  source?: MeetingSource
  /** When it came into the list, in milliseconds. */
  viewedAt: number
}

export type ViewedMeeting = Omit<RecentlyViewedMeeting, 'viewedAt'>

const MAX_RECENT_MEETINGS = 20
const STORAGE_KEY = 'kiroa-desktop.recently-viewed-meetings'

/** Puts a meeting first. One that is listed already stays where it is and only takes its new title and source. */
export function addMeetingToRecentlyViewed(
  meetings: readonly RecentlyViewedMeeting[],
  meeting: ViewedMeeting,
  viewedAt = Date.now()
): RecentlyViewedMeeting[] {
  if (!meetings.some(({ id }) => id === meeting.id)) return [{ ...meeting, viewedAt }, ...meetings].slice(0, MAX_RECENT_MEETINGS)
  return meetings.map((listed) => (listed.id === meeting.id ? { ...listed, ...withoutMissingSource(meeting) } : listed))
}

function withoutMissingSource({ source, ...meeting }: ViewedMeeting): ViewedMeeting {
  return source ? { ...meeting, source } : meeting
}

/** Makes a proper list of whatever was stored: each meeting once, the latest first. */
export function sanitizeRecentlyViewedMeetings(stored: unknown): RecentlyViewedMeeting[] {
  if (!Array.isArray(stored)) return []
  const latest = new Map<string, RecentlyViewedMeeting>()
  for (const meeting of stored.filter(isRecentlyViewedMeeting)) {
    const known = latest.get(meeting.id)
    if (!known || meeting.viewedAt > known.viewedAt) latest.set(meeting.id, meeting)
  }
  return [...latest.values()].sort((one, other) => other.viewedAt - one.viewedAt).slice(0, MAX_RECENT_MEETINGS)
}

function isRecentlyViewedMeeting(item: unknown): item is RecentlyViewedMeeting {
  if (typeof item !== 'object' || item === null) return false
  const { id, title, source, viewedAt } = item as Record<string, unknown>
  return (
    typeof id === 'string' && typeof title === 'string' && (source === undefined || isMeetingSource(source)) && Number.isFinite(viewedAt)
  )
}

/** The stored list of a signed-in identity. */
export function readMeetings(identity?: string | null): RecentlyViewedMeeting[] {
  try {
    return sanitizeRecentlyViewedMeetings(JSON.parse(readStoredText(localStorage, storageKeyForIdentity(identity)) || '[]'))
  } catch {
    return []
  }
}

export function writeMeetings(identity: string | null | undefined, meetings: readonly RecentlyViewedMeeting[]): void {
  storeText(localStorage, storageKeyForIdentity(identity), JSON.stringify(meetings))
}

/** Earlier versions kept one list for everybody. It goes to the first identity that has none of its own. */
export function migrateLegacyRecentlyViewedMeetings(identity: string): void {
  try {
    const legacy = localStorage.getItem(STORAGE_KEY)
    const key = storageKeyForIdentity(identity)
    if (!legacy || localStorage.getItem(key) !== null) return
    localStorage.setItem(key, legacy)
    localStorage.removeItem(STORAGE_KEY)
  } catch {
    // The list stays where it is, for another time.
  }
}

function storageKeyForIdentity(identity: string | null | undefined): string {
  return identity ? `${STORAGE_KEY}:${identity}` : STORAGE_KEY
}
