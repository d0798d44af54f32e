import { create } from 'zustand'

/** What the dock belongs to: one meeting's page, or all other pages. */
export type DockScope = { kind: 'global' } | { kind: 'meeting'; meetingId: string }

/** What the dock has opened: nothing, the meeting's transcript, or the chat. */
export type DockMode = 'none' | 'recording' | 'chat'

export const GLOBAL_DOCK_SCOPE: DockScope = { kind: 'global' }

interface DockState {
  modeByScope: Readonly<Record<string, DockMode>>
  /** That of the page that is open. */
  activeScope: DockScope
  /** Somebody is about to write in the chat, and its composer still has to get the keyboard. */
  isComposerWanted: boolean
  setMode(scope: DockScope, mode: DockMode): void
  /** Opens or closes a meeting's recording widget. */
  setExpanded(meetingId: string, expanded: boolean): void
  setActiveScope(scope: DockScope): void
  /** Opens the chat to write in. */
  openChat(scope?: DockScope): void
  closeChat(): void
  maximizeChat(scope: DockScope): void
}

/** What the dock shows. Each page finds it as the user left it there. */
export const useDockStore = create<DockState>((set, get) => ({
  modeByScope: {},
  activeScope: GLOBAL_DOCK_SCOPE,
  isComposerWanted: false,
  setMode: (scope, mode) =>
    set((state) =>
      state.modeByScope[dockScopeKey(scope)] === mode ? state : { modeByScope: { ...state.modeByScope, [dockScopeKey(scope)]: mode } }
    ),
  setExpanded: (meetingId, expanded) => get().setMode({ kind: 'meeting', meetingId }, expanded ? 'recording' : 'none'),
  setActiveScope: (scope) => set((state) => (dockScopeKey(state.activeScope) === dockScopeKey(scope) ? state : { activeScope: scope })),
  openChat(scope = get().activeScope) {
    get().setMode(scope, 'chat')
    set({ isComposerWanted: true })
  },
  closeChat: () => get().setMode(get().activeScope, 'none'),
  maximizeChat(scope) {
    get().setActiveScope(scope)
    get().openChat(scope)
  }
}))

export function getDockMode({ modeByScope }: Pick<DockState, 'modeByScope'>, scope: DockScope, fallback: DockMode = 'none'): DockMode {
  return modeByScope[dockScopeKey(scope)] ?? fallback
}

/** The same text for equal scopes. */
export function dockScopeKey(scope: DockScope): string {
  return scope.kind === 'global' ? 'global' : `meeting:${scope.meetingId}`
}
