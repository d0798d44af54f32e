import { create } from 'zustand'

/** Revisions by insight id. */
type Revisions = Readonly<Record<string, number>>

interface InsightSeenState {
  seenRevision: Revisions
  markSeen(revisions: Revisions): void
  reset(): void
}

/** The highest revision of each insight that the user has seen. */
export const useInsightSeenStore = create<InsightSeenState>((set, get) => ({
  seenRevision: {},
  markSeen(revisions) {
    const { seenRevision } = get()
    const risen = Object.entries(revisions).filter(([insightId, revision]) => revision > (seenRevision[insightId] ?? 0))
    if (risen.length > 0) set({ seenRevision: { ...seenRevision, ...Object.fromEntries(risen) } })
  },
  reset: () => set({ seenRevision: {} })
}))
