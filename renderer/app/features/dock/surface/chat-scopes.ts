import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import type { DockScope } from '../../dock-state/dock-store.ts'

interface ChatPlace {
  isFullPageRoute: boolean
  routeScope: DockScope
  /** The scope from which the full-page chat was opened. */
  storedScope: DockScope
}

/** Whose chat belongs on this page. The full-page chat keeps the one that is open. */
export function resolveAskKiroaActivationScope(place: ChatPlace & { hasActiveInstance: boolean }): DockScope | null {
  if (!place.isFullPageRoute) return place.routeScope
  return place.hasActiveInstance ? null : place.storedScope
}

/** Whose chats the header offers. */
export function resolveAskKiroaVisibleScope(place: ChatPlace & { activeMeetingId: string | null | undefined }): DockScope {
  if (place.isFullPageRoute) return place.storedScope
  return place.activeMeetingId ? { kind: 'meeting', meetingId: place.activeMeetingId } : place.routeScope
}

export function activateChatOf(scope: DockScope): void {
  const chats = useChatInstanceStore.getState()
  if (scope.kind === 'meeting') chats.openMeetingChat(scope.meetingId)
  else chats.openGlobalChat()
}
