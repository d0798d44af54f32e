import { createContext, useContext } from 'react'
import type { DeferredToolState } from './deferred-tool-state.ts'

interface DeferredToolsView extends DeferredToolState {
  /** Brings back the form that the user has dismissed. */
  showForm: () => void
}

const DeferredToolsContext = createContext<DeferredToolsView | null>(null)

export const DeferredToolsProvider = DeferredToolsContext.Provider

/** Null among the quick questions, where no tool waits for the user. */
export function useDeferredToolsContext(): DeferredToolsView | null {
  return useContext(DeferredToolsContext)
}
