/*
 * Draws an icon in a bordered square above its label. The icon comes as a component and is renamed
 * with a capital, as JSX takes lower-case tags for HTML elements.
 */
import type { LucideIcon } from 'lucide-react'

/** A picture of something that can be recorded. */
export function CaptureSourceTile({ icon: Icon, label }: { icon: LucideIcon; label: string }) {
  return (
    <div className="flex flex-col items-center gap-2">
      <div className="flex size-16 items-center justify-center rounded-container border bg-primary shadow-xs">
        <Icon strokeWidth={1.25} className="size-8 text-secondary" />
      </div>
      <span className="text-x-small text-secondary">{label}</span>
    </div>
  )
}
