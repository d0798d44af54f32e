/*
 * Holds the shared layout of the step lines: a row with an optional icon, a label for work in
 * progress, and a line that opens. The other step components put these together, so a change of
 * spacing or colour here reaches them all.
 */
import { ChevronRight, type LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { cn, Collapsible, CollapsibleContent, CollapsibleTrigger } from '#packages/ui/index.ts'

/** One of the small lines that tell what the assistant did. */
export function StepRow({ icon: Icon, className, children }: { icon?: LucideIcon; className?: string; children: ReactNode }) {
  return (
    <div className={cn('flex gap-2 text-table-cell text-secondary', className)}>
      {Icon && <Icon aria-hidden className="mt-0.5 size-3.5 shrink-0" />}
      <div className="min-w-0 flex-1 wrap-anywhere">{children}</div>
    </div>
  )
}

/**
 * Screen readers announce a changed label when they are idle, and read it whole instead of only
 * the changed part.
 */
export function RunningLabel({ children }: { children: string }) {
  return (
    <span aria-live="polite" aria-atomic className="text-shimmer">
      {children}
    </span>
  )
}

interface StepDisclosureProps extends Pick<ComponentProps<typeof Collapsible>, 'onOpenChange' | 'aria-label' | 'children'> {
  label: string
  /** Beside an icon, the chevron follows the label. */
  chevronAt?: 'start' | 'end'
}

/** A line that opens to show more. It is closed at first. */
export function StepDisclosure({ label, chevronAt = 'start', onOpenChange, children, ...trigger }: StepDisclosureProps) {
  // The remaining props, such as aria-label, go to the trigger, which is the element that gets the
  // focus, while onOpenChange belongs to the root. For 'end' the row is reversed by CSS alone, so
  // the chevron stays first in the markup.
  return (
    <Collapsible onOpenChange={onOpenChange}>
      <CollapsibleTrigger
        {...trigger}
        className={cn(
          'group/step flex items-center text-table-cell text-secondary outline-none transition-colors hover:text-primary focus-visible:underline',
          chevronAt === 'start' ? 'gap-2' : 'flex-row-reverse gap-1'
        )}
      >
        <ChevronRight aria-hidden className="size-3.5 shrink-0 transition-transform group-data-[state=open]/step:rotate-90" />
        {label}
      </CollapsibleTrigger>
      <CollapsibleContent>{children}</CollapsibleContent>
    </Collapsible>
  )
}
