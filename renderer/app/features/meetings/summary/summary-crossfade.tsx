import type { ComponentProps } from 'react'
import { cn } from '#packages/ui/index.ts'
import './summary-crossfade.css'

/** Fades its content in as it takes the place of what stood there before. */
export function SummaryCrossfade({ animate = true, className, ...props }: ComponentProps<'div'> & { animate?: boolean }) {
  return <div className={cn(animate && 'summary-content-crossfade', className)} {...props} />
}
