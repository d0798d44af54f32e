import { useRouter } from '@tanstack/react-router'
import { useEffect } from 'react'
import { detach } from '../../base/error-reporting/detach.ts'

/** The first page comes first. */
const HEAD_START_MS = 500

/** Loads the meeting page with its editor before it is asked for: whoever presses "New note" types at once. */
export function useMeetingPageAhead(isSignedIn: boolean): void {
  const router = useRouter()
  useEffect(() => {
    if (!isSignedIn) return
    const load = () =>
      Promise.all([
        router.loadRouteChunk(router.routesById['/_authenticated/meetings/$meetingId']),
        import('../../features/notes/drafts/open-draft.ts')
      ])
    const timer = setTimeout(() => detach(load(), 'load the meeting page ahead'), HEAD_START_MS)
    return () => clearTimeout(timer)
  }, [router, isSignedIn])
}
