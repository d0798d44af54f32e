import { createContext, useContext } from 'react'
import type { DeferredToolState } from './deferred-tool-state.ts'

const DeferredToolsContext = createContext<DeferredToolState | null>(null)

export const DeferredToolsProvider = DeferredToolsContext.Provider

/** Null among the quick questions, where no tool waits for the user. */
export function useDeferredToolsContext(): DeferredToolState | null {
  return useContext(DeferredToolsContext)
}
