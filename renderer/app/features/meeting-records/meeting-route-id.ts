import { useLocation } from '@tanstack/react-router'

/** A note that has no meeting yet stands at the address of a meeting with this before its draft's id. */
export const LOCAL_NOTE_DRAFT_PREFIX = 'new-note-'

/** Whether the backend can know the id. */
export function isLookupableMeetingId(meetingId: string | null | undefined): meetingId is string {
  return !!meetingId && !meetingId.startsWith(LOCAL_NOTE_DRAFT_PREFIX)
}

/** The meeting whose page or preparation the path leads to. */
export function parseMeetingIdFromPathname(pathname: string): string | null {
  return /^\/meetings\/([^/]+)(?:\/prep)?\/?$/.exec(pathname)?.[1] ?? null
}

/** The meeting whose page is open. */
export function useCurrentRouteMeetingId(): string | null {
  return useLocation({ select: ({ pathname }) => parseMeetingIdFromPathname(pathname) })
}
