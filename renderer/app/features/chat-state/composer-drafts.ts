import { create } from 'zustand'

/** What is typed and not yet sent, by chat instance. The composer comes and goes with the dock; the text must not. */
export const useComposerDrafts = create<Record<string, string>>(() => ({}))
