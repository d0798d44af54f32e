import { useLayoutEffect, useRef, type ReactNode } from 'react'
import { offerPlace } from './type-ahead.ts'

/** Shows the words for a note that is still on its way, below whatever stands in its place meanwhile. They replace its grey bars. */
export function NoteAhead({ noteOf, children }: { noteOf: string; children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => offerPlace(noteOf, place.current!), [noteOf])
  return (
    <div className="has-[[data-note-ahead]_textarea:not(:placeholder-shown)]:**:aria-busy:hidden">
      {children}
      <div ref={place} data-note-ahead />
    </div>
  )
}
