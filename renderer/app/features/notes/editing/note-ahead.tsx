import { useLayoutEffect, useRef, type ReactNode } from 'react'
import { cn } from '#packages/ui/index.ts'
import { offerPlace } from './type-ahead.ts'

/**
 * Shows the words for a note that is still on its way, or lets itself only be read, right below whatever stands in its place meanwhile. They
 * replace its grey bars.
 */
export function NoteAhead({ noteOf, children }: { noteOf: string | null; children: ReactNode }) {
  const place = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => (noteOf === null ? undefined : offerPlace(noteOf, place.current!)), [noteOf])
  return (
    <div
      className={cn(
        'has-[[data-note-ahead]_textarea:not(:placeholder-shown)]:**:aria-busy:hidden',
        'has-[[data-note-ahead]_textarea:not(:placeholder-shown)]:**:[&.note-canvas-editor-wrapper]:min-h-0'
      )}
    >
      {children}
      <div ref={place} data-note-ahead />
    </div>
  )
}
