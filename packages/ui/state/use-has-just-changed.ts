import { useEffect, useState } from 'react'

/** So long after a change somebody may still press for what stood there before. */
const LATE_PRESS_MS = 700

/** What stands in each place, and has stood there for long enough to be meant. */
const known = new Map<string, string>()

/**
 * Whether a press in this place would be meant for what stood there a moment before: a recording that ends by itself puts "Resume"
 * where "Stop" was. The components that take turns in a place share its name.
 */
export function useHasJustChanged(place: string, offer: string): boolean {
  const [meant, setMeant] = useState(() => known.get(place) ?? offer)
  useEffect(() => {
    known.set(place, meant)
    return () => void known.delete(place)
  }, [place, meant])
  useEffect(() => {
    if (meant === offer) return undefined
    let timer: ReturnType<typeof setTimeout>
    const wait = () => {
      clearTimeout(timer)
      timer = setTimeout(() => setMeant(offer), LATE_PRESS_MS)
    }
    wait()
    // A user who keeps pressing has not seen the change yet.
    addEventListener('pointerdown', wait, true)
    return () => {
      clearTimeout(timer)
      removeEventListener('pointerdown', wait, true)
    }
  }, [meant, offer])
  return meant !== offer
}
