import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'

/** A pulsing block in place of what still loads. The caller gives it its size. */
export function Skeleton({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('animate-pulse rounded-md bg-tertiary/50', className)} {...props} />
}
