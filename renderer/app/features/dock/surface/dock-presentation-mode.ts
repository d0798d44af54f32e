import type { DockMode } from '../../dock-state/dock-store.ts'

/** What the dock shows: what is stored for the page, or on the chat's own page the chat over all of it. */
export type DockPresentationMode = DockMode | 'chat-full'

export function resolveDockPresentationMode(isFullPageRoute: boolean, storedMode: DockMode): DockPresentationMode {
  return isFullPageRoute ? 'chat-full' : storedMode
}

export function isDockChatExpanded(mode: DockPresentationMode): boolean {
  return mode === 'chat' || mode === 'chat-full'
}
