import { useSyncExternalStore } from 'react'
import { useShallow } from 'zustand/shallow'
import type { LocalNoteDraftSnapshot } from './draft-snapshot.ts'
import type { LocalNoteDraft } from './local-note-draft.ts'

export type DraftFacts = Omit<LocalNoteDraftSnapshot, 'status' | 'isAcknowledged'>

/** A draft's snapshot without what changes with every key, so that typing does not render the whole page. */
export function useDraftFacts(draft: LocalNoteDraft): DraftFacts {
  const factsOf = useShallow(({ status: _status, isAcknowledged: _isAcknowledged, ...facts }: LocalNoteDraftSnapshot) => facts)
  return useSyncExternalStore(draft.subscribe, () => factsOf(draft.getSnapshot()))
}
