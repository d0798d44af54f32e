/*
 * Gathers the context of a chat from one path: the meeting id is read from it, the meeting is
 * looked up, and both go through the page helpers. The caller gets the meeting to show and a
 * function that returns the payload.
 */
import { useLocation } from '@tanstack/react-router'
import { useMemo } from 'react'
import { parseMeetingIdFromPathname } from '../../meeting-records/meeting-route-id.ts'
import { useMeeting } from '../../meeting-records/use-meeting.ts'
import { getPageContextForTransport, resolveDesktopPageContext, resolveMeetingChatContext } from './page-context.ts'

/** What goes with every question of a chat: its own meeting, else the page that is open. */
export function useAppContext(chat: { meetingId: string | null | undefined; detachedMeetingId: string | null }) {
  const { detachedMeetingId } = chat
  // A chat's own meeting is written as a path, so both cases are resolved alike, and moving to
  // another page changes nothing for such a chat.
  const path = useLocation({ select: ({ pathname }) => (chat.meetingId ? `/meetings/${chat.meetingId}` : pathname) })
  const meetingId = parseMeetingIdFromPathname(path)
  const { meeting, isLoading } = useMeeting(meetingId)
  // A blank title becomes null, which later gives the fallback title.
  const meetingTitle = meeting?.title?.trim() || null

  // Depends on the single values and not on `chat`, which may be a new object at each render.
  return useMemo(() => {
    const meetingContext = resolveMeetingChatContext({ meetingId, meetingTitle, isLoading, detachedMeetingId })
    const page = getPageContextForTransport(resolveDesktopPageContext(path, meetingTitle), meetingContext?.isAttached ?? false)
    return { meetingContext, getContext: () => ({ context: { page, components: {}, client_type: 'desktop' as const }, bindings: {} }) }
  }, [path, meetingId, meetingTitle, isLoading, detachedMeetingId])
}
