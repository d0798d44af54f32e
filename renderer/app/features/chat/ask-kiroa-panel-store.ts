/** @unbuilt Only holds the place of the assistant. */

import { create } from 'zustand'

interface AskKiroaPanelState {
  /** The path from which the chat was opened. */
  originPath: string | undefined
  open(options: { scope: { kind: 'global' }; originPath: string }): void
  close(): void
}

/** The panel in which the user talks to the assistant. */
export const useAskKiroaPanelStore = create<AskKiroaPanelState>((set) => ({
  originPath: undefined,
  open: ({ originPath }) => set({ originPath }),
  close: () => {}
}))
