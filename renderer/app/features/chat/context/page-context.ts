/*
 * Works out what the assistant is told about the open page and its meeting. One function names the
 * page from its path, one says whether the meeting is attached, and the last uses that answer to
 * hold the page back.
 */
import type { PageContext } from '#packages/chat-core/model/index.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { isUuid } from '../is-uuid.ts'

/** The meeting that a chat is about. */
export interface MeetingChatContext {
  id: string
  /** Null while it loads. */
  title: string | null
  isLoading: boolean
  isAttached: boolean
}

export function resolveDesktopPageContext(path: string, meetingTitle: string | null): PageContext | null {
  if (!path) return null
  // Empty parts are dropped, so '/' has no section and counts as home. Parts after the second are
  // ignored.
  const [section, id] = path.split('/').filter(Boolean)
  // Without a UUID the entity is null, though the type of the page is still told.
  const entity = (display_name: string) => (isUuid(id) ? { id, display_name } : null)
  if (!section) return { type: 'home', entity: null }
  if (section === 'meetings') return { type: 'meeting', entity: entity(titleOrFallback(meetingTitle)) }
  if (section === 'notes') return { type: 'note', entity: entity('') }
  return { type: section === 'conversations' ? 'meeting' : 'unknown', entity: null }
}

export function resolveMeetingChatContext(meeting: {
  meetingId: string | null
  meetingTitle: string | null
  isLoading: boolean
  detachedMeetingId: string | null
}): MeetingChatContext | null {
  const { meetingId: id, meetingTitle, isLoading, detachedMeetingId } = meeting
  if (!id) return null
  // The comparison is by id, so detaching one meeting leaves any other attached.
  return { id, title: isLoading ? null : titleOrFallback(meetingTitle), isLoading, isAttached: id !== detachedMeetingId }
}

/** A meeting that the user has detached is not named at all. */
export function getPageContextForTransport(page: PageContext | null, isMeetingContextAttached: boolean): PageContext | null {
  return page?.type === 'meeting' && page.entity && !isMeetingContextAttached ? null : page
}
