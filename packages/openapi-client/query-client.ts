import { focusManager, QueryClient } from '@tanstack/react-query'

/** The page's one cache of what it has read. */
export const queryClient = new QueryClient({
  defaultOptions: {
    // Whether the backend can be reached shows when a request is made; none waits for the browser's opinion of the network.
    queries: { retry: false, staleTime: 3 * 60 * 1000, refetchOnWindowFocus: true, refetchOnMount: 'always', networkMode: 'always' },
    mutations: { retry: false, networkMode: 'always' }
  }
})

// A window behind others still counts as visible, so only its focus tells that the user has come back to it.
focusManager.setEventListener((cameBack) => {
  const ending = new AbortController()
  for (const event of ['focus', 'visibilitychange']) globalThis.window?.addEventListener(event, () => cameBack(), { signal: ending.signal })
  return () => ending.abort()
})
