import { useRouterState } from '@tanstack/react-router'
import { useEffect, useRef } from 'react'
import { announce, focusToRead } from '#packages/ui/index.ts'
import { parseMeetingIdFromPathname } from '../../features/meeting-records/meeting-route-id.ts'
import { draftIdOfRoute } from '../../features/notes/drafts/draft-route.ts'

const LOOK_EVERY_MS = 50
/** By then a page shows its name. */
const OPENING_MS = 5000
/** By then the row has the focus, if it is there. */
const ROW_MS = 500

/**
 * The focus goes with the page that had it. Whoever changes the page gets it back at the new one's heading, which tells its name, and who
 * has opened and left a meeting by keyboard on the row that leads there. Nobody else's is taken: the new page may be one to write in.
 */
export function usePageFocus(): void {
  // The location changes before the page does.
  const path = useRouterState({ select: ({ resolvedLocation }) => resolvedLocation?.pathname })
  const shown = useRef({ path, isByKeyboard: false })
  const lastPress = useLastPress()
  useEffect(() => {
    const { path: cameFrom, isByKeyboard: wasByKeyboard } = shown.current
    const isByKeyboard = lastPress.current === 'keydown'
    shown.current = { path, isByKeyboard }
    if (!cameFrom || cameFrom === path) return
    const meetingId = wasByKeyboard && isByKeyboard && parseMeetingIdFromPathname(cameFrom)
    const row = meetingId && `main [data-opens="${CSS.escape(draftIdOfRoute(meetingId) ?? meetingId)}"]`

    const look = () => {
      const heading = document.querySelector<HTMLElement>('main :is(h1, h2)')
      const origin = row && heading === document.activeElement && document.querySelector<HTMLElement>(row)
      if (origin) origin.focus({ preventScroll: true })
      else if (heading && document.activeElement === document.body) {
        focusToRead(heading)
        // A screen reader misses what comes together with a long note, so that only the row is waited for.
        setTimeout(() => document.activeElement === heading && announce(nameOf(heading)), row ? ROW_MS : 0)
        // A Space that scrolls on must not press a row that comes late.
        addEventListener('keydown', stop, true)
      } else return
      if (origin || !row) stop()
    }
    const looking = setInterval(look, LOOK_EVERY_MS)
    const end = setTimeout(() => stop(), OPENING_MS)
    const stop = () => {
      removeEventListener('pointerdown', stop, true)
      removeEventListener('keydown', stop, true)
      clearInterval(looking)
      clearTimeout(end)
    }
    // Whoever presses something has found their way, and what that opens may close when the focus goes elsewhere.
    addEventListener('pointerdown', stop, true)
    return stop
  }, [path, lastPress])
}

/** Tells keyboard from pointer: for whoever came by that, Space scrolls the page and presses no row. */
function useLastPress() {
  const lastPress = useRef<string>(undefined)
  useEffect(() => {
    const note = ({ type }: Event) => void (lastPress.current = type)
    addEventListener('keydown', note, true)
    addEventListener('pointerdown', note, true)
    return () => {
      removeEventListener('keydown', note, true)
      removeEventListener('pointerdown', note, true)
    }
  }, [])
  return lastPress
}

/** The title of one's own note stands in a field. */
function nameOf(heading: HTMLElement): string {
  return heading.querySelector('input')?.value ?? heading.innerText
}
