import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'
import { Button, type ButtonProps } from './button.tsx'

/** A main action joined to a button for its alternatives. */
export function SplitButton({ className, ...props }: ComponentProps<'div'>) {
  return <div className={cn('inline-flex items-stretch overflow-hidden rounded-control', className)} {...props} />
}

export function SplitButtonPrimary({ className, ...props }: ButtonProps) {
  return <Button className={cn('rounded-r-none border-r-0', className)} {...props} />
}

/** As a rule the trigger of a dropdown menu. */
export function SplitButtonChevron({ className, ...props }: ButtonProps) {
  return <Button className={cn('rounded-l-none border-l border-l-default', className)} {...props} />
}

SplitButtonPrimary.displayName = 'SplitButton.Primary'
SplitButtonChevron.displayName = 'SplitButton.Chevron'
SplitButton.Primary = SplitButtonPrimary
SplitButton.Chevron = SplitButtonChevron
