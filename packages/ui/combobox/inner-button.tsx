import type { ComponentProps } from 'react'
import { buttonRole } from '../button/button-role.ts'
import { cn } from '../cn.ts'

/** A button inside the trigger, which is a button itself. Its presses do not reach the trigger. */
export function InnerButton({ onPress, className, ...props }: ComponentProps<'span'> & { onPress: () => void }) {
  return (
    <span
      className={cn('shrink-0 rounded-full outline-none focus-visible:ring-2 focus-visible:ring-(--border-focus)', className)}
      onPointerDown={(event) => event.stopPropagation()}
      {...buttonRole<HTMLSpanElement>({
        onClick: (event) => {
          event.preventDefault()
          event.stopPropagation()
          // The press may take this button away, and the focus with it.
          event.currentTarget.closest('button')?.focus()
          onPress()
        }
      })}
      {...props}
    />
  )
}
