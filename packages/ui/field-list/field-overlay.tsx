import { createContext, type ReactNode } from 'react'
import { cn } from '../cn.ts'

/** The actions of the field row around, for an editor inside its value. */
export const FieldOverlayContext = createContext<ReactNode>(null)

/** The strip before the content blends it into the end of the value. */
const LAYER = cn(
  'absolute top-0 right-0 flex h-full items-start bg-inherit transition-opacity',
  'before:absolute before:inset-y-0 before:right-full before:w-6 before:bg-inherit before:mask-l-from-0%'
)

/** What lies over the right end of a field's value: something quiet, and on hover the actions. */
export function FieldOverlayCollapsed({
  actions,
  idleContent,
  disabled = false
}: {
  actions?: ReactNode
  idleContent?: ReactNode
  disabled?: boolean
}) {
  return (
    <div
      className={cn(
        'pointer-events-none absolute inset-x-0 top-0 h-12 mask-b-from-75%',
        'group-has-[[data-field-expanded],[data-field-editing],[data-suggestion-editing]]/value:hidden'
      )}
    >
      {idleContent && (
        <div className={cn(LAYER, 'bg-primary group-hover/value:opacity-0')}>
          <div className="flex h-(--field-height) w-6 items-center justify-center">{idleContent}</div>
        </div>
      )}
      {actions && (
        <div
          className={cn(
            LAYER,
            'bg-toggle-hover opacity-0 group-hover/value:pointer-events-auto group-hover/value:opacity-100 focus-within:opacity-100',
            'has-data-dropdown-open:pointer-events-auto has-data-dropdown-open:opacity-100',
            disabled && 'group-hover/row:pointer-events-auto'
          )}
        >
          <div className="flex h-(--field-height) items-center gap-1 pr-1">{actions}</div>
        </div>
      )}
    </div>
  )
}
