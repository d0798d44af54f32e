/*
 * Keeps one immutable map from a note and view to the room provider. A change puts a new map in
 * place of the old, so subscribers that compare by reference notice it. The store only refers to
 * providers: replacing, removing or clearing them neither disconnects nor destroys them.
 */
import { create } from 'zustand'
import type { NotesRoomProvider } from './notes-room-provider.ts'

interface NoteProvidersStore {
  providers: ReadonlyMap<string, NotesRoomProvider>
  registerProvider: (noteId: string, viewId: string, provider: NotesRoomProvider) => void
  unregisterProvider: (noteId: string, viewId: string) => void
  getProvider: (noteId: string, viewId: string) => NotesRoomProvider | undefined
  clear: () => void
}

const getProviderKey = (noteId: string, viewId: string) => `${noteId}-${viewId}`

/** The room providers of the note editors that are mounted. */
export const useNoteProvidersStore = create<NoteProvidersStore>((set, get) => ({
  providers: new Map(),
  registerProvider: (noteId, viewId, provider) =>
    set({ providers: new Map(get().providers).set(getProviderKey(noteId, viewId), provider) }),
  unregisterProvider(noteId, viewId) {
    const providers = new Map(get().providers)
    // For an unknown pair the copy is dropped, so no subscriber is woken for nothing.
    if (providers.delete(getProviderKey(noteId, viewId))) set({ providers })
  },
  getProvider: (noteId, viewId) => get().providers.get(getProviderKey(noteId, viewId)),
  clear: () => set({ providers: new Map() })
}))
