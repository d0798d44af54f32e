import { create } from 'zustand'

/** Content signatures by item id. */
type Signatures = Readonly<Record<string, string>>

interface AgentItemSeenState {
  seen: Signatures
  markSeen(signatures: Signatures): void
  reset(): void
}

/** What the agents' items said when the user last saw them. */
export const useAgentItemSeenStore = create<AgentItemSeenState>((set, get) => ({
  seen: {},
  markSeen(signatures) {
    const { seen } = get()
    if (Object.entries(signatures).some(([itemId, signature]) => seen[itemId] !== signature)) set({ seen: { ...seen, ...signatures } })
  },
  reset: () => set({ seen: {} })
}))

/** An item that was never seen is new, not changed. */
export function isChangedSinceSeen({
  itemId,
  contentSignature,
  seen
}: {
  itemId: string
  contentSignature: string
  seen: Signatures
}): boolean {
  return seen[itemId] !== undefined && seen[itemId] !== contentSignature
}
