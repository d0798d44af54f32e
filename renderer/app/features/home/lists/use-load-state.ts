import { useState } from 'react'

interface LoadState {
  /** The first load is running. */
  isLoading: boolean
  error: Error | null
}

/** A query without an answer forgets its failure while it tries again. This keeps it, so that no placeholder flashes up each time. */
export function useLoadState({ isLoading, error }: LoadState): LoadState {
  const [lastError, setLastError] = useState(error)
  if (!isLoading && error !== lastError) setLastError(error)
  return isLoading && lastError ? { isLoading: false, error: lastError } : { isLoading, error }
}
