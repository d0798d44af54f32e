import { useEffect, useRef, type ReactNode } from 'react'
import { Button } from '../../ui/primitives/button.tsx'
import { Card, CardBody } from '../../ui/primitives/card.tsx'

/** The card of a suggestion menu, as tall as the popup has room for. */
export function SuggestionCard({ className, children }: { className: string; children: ReactNode }) {
  return (
    <Card className={className} style={{ maxHeight: 'var(--suggestion-menu-max-height)' }}>
      <CardBody className={`${className}-body`}>{children}</CardBody>
    </Card>
  )
}

/** How far an entry reaches out of its list at each end. */
function getClippedEdges(entry: Element, list: Element): { above: number; below: number } {
  const inset = Number.parseFloat(getComputedStyle(list).paddingTop) || 0
  const [inner, outer] = [entry.getBoundingClientRect(), list.getBoundingClientRect()]
  return { above: outer.top + inset - inner.top, below: inner.bottom + inset - outer.bottom }
}

/** Scrolls the list alone: a scroll of the page would end the suggestion. */
function reveal(entry: HTMLElement): void {
  const list = entry.closest('.editor-card-body')
  if (!list) return
  const { above, below } = getClippedEdges(entry, list)
  if (above > 0 && below <= 0) list.scrollTop -= above
  else if (below > 0 && above <= 0) list.scrollTop += below
}

export interface SuggestionEntryProps {
  isSelected: boolean
  onSelect: () => void
}

/** An entry of the list, which scrolls into view when the keys reach it. */
export function SuggestionEntry({ isSelected, onSelect, children }: SuggestionEntryProps & { children: ReactNode }) {
  const button = useRef<HTMLButtonElement>(null)
  useEffect(() => {
    if (isSelected && button.current) reveal(button.current)
  }, [isSelected])

  return (
    <Button
      ref={button}
      role="option"
      aria-selected={isSelected}
      tabIndex={-1}
      data-style="ghost"
      data-active-state={isSelected ? 'on' : 'off'}
      onClick={onSelect}
    >
      {children}
    </Button>
  )
}
