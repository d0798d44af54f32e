import { useRouterState } from '@tanstack/react-router'
import { useEffect, useRef } from 'react'
import { parseMeetingIdFromPathname } from '../../features/meeting-records/meeting-route-id.ts'
import { draftIdOfRoute } from '../../features/notes/drafts/draft-route.ts'

const LOOK_EVERY_MS = 50
/** By then a page shows its name. */
const OPENING_MS = 5000

/**
 * The focus goes with the page that had it. Whoever changes the page gets it back at the new one's heading, which tells its name, and who
 * comes back from a meeting by keyboard on the row that leads there. Nobody else's is taken: the new page may be one to write in.
 */
export function usePageFocus(): void {
  // The location changes before the page does.
  const path = useRouterState({ select: ({ resolvedLocation }) => resolvedLocation?.pathname })
  const shownPath = useRef(path)
  useEffect(() => {
    const cameFrom = shownPath.current
    shownPath.current = path
    if (!cameFrom || cameFrom === path) return
    const meetingId = parseMeetingIdFromPathname(cameFrom)
    const row = meetingId && `main [data-opens="${CSS.escape(draftIdOfRoute(meetingId) ?? meetingId)}"]`

    const look = () => {
      const heading = document.querySelector<HTMLElement>('main :is(h1, h2)')
      const origin = row && heading?.matches(':focus-visible') && document.querySelector<HTMLElement>(row)
      if (origin) origin.focus({ preventScroll: true })
      else if (heading && document.activeElement === document.body) focusHeading(heading)
      else return
      if (origin || !row) stop()
    }
    const looking = setInterval(look, LOOK_EVERY_MS)
    const end = setTimeout(() => stop(), OPENING_MS)
    const stop = () => {
      removeEventListener('pointerdown', stop, true)
      clearInterval(looking)
      clearTimeout(end)
    }
    // Whoever presses something has found their way, and what that opens may close when the focus goes elsewhere.
    addEventListener('pointerdown', stop, true)
    return stop
  }, [path])
}

/** Only until the next press: one on a heading is no reason to leave a text. */
function focusHeading(heading: HTMLElement): void {
  heading.tabIndex = -1
  heading.focus({ preventScroll: true })
  addEventListener('pointerdown', () => heading.removeAttribute('tabindex'), { capture: true, once: true })
}
