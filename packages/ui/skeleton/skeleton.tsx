import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'

/** A pulsing block in place of what still loads. The caller gives it its size. */
export function Skeleton({ className, ...props }: ComponentProps<'div'>) {
  // In the light scheme half of the colour could not be told from the page.
  return <div className={cn('animate-pulse rounded-md bg-tertiary dark:bg-tertiary/50', className)} {...props} />
}
