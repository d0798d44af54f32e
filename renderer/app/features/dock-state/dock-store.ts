import { create } from 'zustand'

/** What the dock belongs to: one meeting's page, or all other pages. */
export type DockScope = { kind: 'global' } | { kind: 'meeting'; meetingId: string }

/** What the dock has opened: nothing, the meeting's transcript, or the chat. */
export type DockMode = 'none' | 'recording' | 'chat'

export const GLOBAL_DOCK_SCOPE: DockScope = { kind: 'global' }

interface DockState {
  modeByScope: Readonly<Record<string, DockMode>>
  /** The route ids of the notes that have got their meeting, by its id. */
  noteIdByMeeting: Readonly<Record<string, string>>
  /** The scope of the page that is open. */
  activeScope: DockScope
  /** Somebody is about to write in the chat, and its composer still has to get the keyboard. */
  isComposerWanted: boolean
  setMode(scope: DockScope, mode: DockMode): void
  /** Opens or closes a meeting's recording widget. */
  setExpanded(meetingId: string, expanded: boolean): void
  setActiveScope(scope: DockScope): void
  /** A new note has got its meeting. The dock stays as it is. */
  meetingMade(noteId: string, meetingId: string): void
  /** Opens the chat to write in. */
  openChat(scope?: DockScope): void
  closeChat(): void
  maximizeChat(scope: DockScope): void
}

/** What the dock shows. Each page finds it as the user left it there. */
export const useDockStore = create<DockState>((set, get) => ({
  modeByScope: {},
  noteIdByMeeting: {},
  activeScope: GLOBAL_DOCK_SCOPE,
  isComposerWanted: false,
  setMode: (scope, mode) =>
    set((state) => {
      const key = dockScopeKey(state, scope)
      return state.modeByScope[key] === mode ? state : { modeByScope: { ...state.modeByScope, [key]: mode } }
    }),
  setExpanded: (meetingId, expanded) => get().setMode({ kind: 'meeting', meetingId }, expanded ? 'recording' : 'none'),
  setActiveScope: (scope) =>
    set((state) => (dockScopeKey(state, state.activeScope) === dockScopeKey(state, scope) ? state : { activeScope: scope })),
  meetingMade: (noteId, meetingId) => set(({ noteIdByMeeting }) => ({ noteIdByMeeting: { ...noteIdByMeeting, [meetingId]: noteId } })),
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

export function getDockMode(dock: DockState, scope: DockScope, fallback: DockMode = 'none'): DockMode {
  return dock.modeByScope[dockScopeKey(dock, scope)] ?? fallback
}

/** The same text for equal scopes, and for a meeting as for the note that it began as. */
function dockScopeKey({ noteIdByMeeting }: DockState, scope: DockScope): string {
  return scope.kind === 'global' ? 'global' : `meeting:${noteIdByMeeting[scope.meetingId] ?? scope.meetingId}`
}
