/*
 * Lays out a card as a frame with optional header, title, description, content and footer, each a
 * plain element that takes further classes and props. The parts share no state and rely only on
 * their order for the spacing.
 */
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'

export interface CardProps extends ComponentProps<'div'> {
  /**
   * Any value but `container`, a missing one too, gives the card's usual corners.
   */
  radius?: 'default' | 'container'
}

/** A framed block of content. */
export function Card({ radius = 'default', className, ...props }: CardProps) {
  return (
    <div
      className={cn('border bg-primary text-primary shadow-xs', radius === 'container' ? 'rounded-container' : 'rounded-card', className)}
      {...props}
    />
  )
}

export function CardHeader({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex flex-col gap-1.5 p-6', className)} {...props} />
}

export function CardTitle({ className, ...props }: ComponentProps<'h3'>) {
  return <h3 className={cn('leading-none font-medium tracking-tight', className)} {...props} />
}

export function CardDescription({ className, ...props }: ComponentProps<'p'>) {
  return <p className={cn('text-table-cell font-normal text-secondary', className)} {...props} />
}

export function CardContent({ className, ...props }: ComponentProps<'div'>) {
  // No padding at the top, because the header above already ends with its own; without a header
  // the content starts right at the frame.
  return <div className={cn('p-6 pt-0', className)} {...props} />
}

export function CardFooter({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('flex items-center p-6 pt-0', className)} {...props} />
}
