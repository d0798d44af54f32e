/*
 * Lays out one titled block of the meeting details, with an optional status beside its heading,
 * and supplies a matching text button with a plus sign.
 */
import { Plus } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button, type ButtonProps } from '#packages/ui/index.ts'

/** One subject of the meeting's details, under its heading. */
export function ContextSection({ heading, status, children }: { heading: string; status?: ReactNode; children: ReactNode }) {
  return (
    <section aria-label={heading} className="p-2">
      <div className="flex h-6 items-center justify-between px-2 text-caption text-secondary">
        <h3 className="font-medium">{heading}</h3>
        {status}
      </div>
      {children}
    </section>
  )
}

/**
 * The props are spread last, so a className from the caller replaces the default classes instead
 * of adding to them.
 */
export function AddButton({ children, ...props }: ButtonProps) {
  return (
    <Button variant="text" size="sm" className="mx-2 [&_svg]:size-3.5" {...props}>
      <Plus aria-hidden />
      {children}
    </Button>
  )
}
