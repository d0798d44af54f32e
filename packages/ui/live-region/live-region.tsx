import { useEffect } from 'react'

/** By then a screen reader has taken a line. Later its user would only come across it. */
const TAKEN_BY_MS = 5000
/** What goes again at once is nothing to tell, as while a list is being drawn. */
const SETTLED_MS = 200

let region: HTMLElement | null = null
const hold = (element: HTMLElement | null) => void (region = element)

/** Where `announce` speaks from. It stands in the window once, before there is anything to say: a new one would not be listened to. */
export function LiveRegion() {
  return <div ref={hold} aria-live="polite" className="sr-only" />
}

/** Tells whoever can't see it what has changed away from their keyboard, as soon as their screen reader is free. */
export function announce(text: string): void {
  const line = document.createElement('p')
  line.textContent = text
  region?.append(line)
  setTimeout(() => line.remove(), TAKEN_BY_MS)
}

/** Announces a text when it comes up, and when it changes. */
export function useAnnouncement(text: string | undefined): void {
  useEffect(() => {
    if (!text) return undefined
    const timer = setTimeout(() => announce(text), SETTLED_MS)
    return () => clearTimeout(timer)
  }, [text])
}

/** A text that is also announced, such as that a search has found nothing: its user is still in the field. */
export function AnnouncedText({ children }: { children: string }) {
  useAnnouncement(children)
  return children
}
