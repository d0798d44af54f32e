/*
 * Draws a selectable card as one real button, with a mark, a title and a note on its first line
 * and further content below. It keeps no state: the parent says whether it is selected and hears
 * of each click.
 */
import type { ReactNode } from 'react'
import { cn } from '#packages/ui/index.ts'
import { CARD } from './card-looks.ts'

interface CardButtonProps {
  isSelected: boolean
  onSelect(): void
  /** A background that draws the eye. */
  highlight: string | false
  mark: ReactNode
  title: string
  /** At the end of the first line. */
  note: ReactNode
  /**
   * Indented to line up with the title. When nothing is drawn here, the row is hidden and leaves
   * no gap.
   */
  children: ReactNode
}

/** A card of the checklist layout, which opens its detail. */
export function CardButton({ isSelected, onSelect, highlight, mark, title, note, children }: CardButtonProps) {
  return (
    <button
      type="button"
      aria-pressed={isSelected}
      onClick={onSelect}
      className={cn(
        CARD,
        'relative flex w-full flex-col gap-0.5 px-3 py-2 text-left text-sm outline-none focus-visible:inset-ring-2 focus-visible:inset-ring-(--border-focus)',
        isSelected
          ? 'border-(--text-placeholder) bg-toggle-selected duration-150'
          : ['bg-primary shadow-xs hover:bg-toggle-hover hover:duration-150', highlight]
      )}
    >
      <span className="flex w-full items-center gap-2">
        <span className="flex size-4 shrink-0">{mark}</span>
        <span className="min-w-0 flex-1 truncate font-medium">{title}</span>
        {note}
      </span>
      <span className="flex w-full flex-col gap-0.5 pl-6 empty:hidden">{children}</span>
    </button>
  )
}
