import type { ComponentProps } from 'react'
import { cn } from '#packages/ui/index.ts'
import './shiny-text.css'

interface ShinyTextProps extends ComponentProps<'span'> {
  text: string
  /** The text stands still. */
  disabled?: boolean
  /** Seconds for one sweep. */
  speed?: number
}

/** A text over which a light keeps passing. */
export function ShinyText({ text, disabled = false, speed = 1, className, style, ...props }: ShinyTextProps) {
  return (
    <span className={cn('shiny-text', className)} style={{ animationDuration: `${disabled ? 0 : speed}s`, ...style }} {...props}>
      {text}
    </span>
  )
}
