import { settings } from '../core/storage.ts'

const KEY = 'recording.datedUntil'

/**
 * Where a meeting's next sentence has to stand, in milliseconds since the epoch. What was said before there was a session is dated from the
 * opening of that, so that it can end later than now. Everything else ends when it was said, and needs no remembering.
 */
export function datedUntil(meetingId: string | null): number {
  return (meetingId !== null && remembered()[meetingId]) || 0
}

export function noteDated(meetingId: string | null, until: number): void {
  if (meetingId === null || until <= Date.now()) return
  const others = Object.entries(remembered()).filter(([, other]) => other > Date.now())
  settings().set(KEY, { ...Object.fromEntries(others), [meetingId]: until })
}

function remembered(): Record<string, number> {
  return (settings().get(KEY) ?? {}) as Record<string, number>
}
