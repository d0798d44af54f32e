/*
 * Gives the native text area a common look with four variants. It keeps no state: value, events
 * and the other attributes go straight to the element.
 */
import { cva, type VariantProps } from 'class-variance-authority'
import type { ComponentProps } from 'react'
import { cn } from '../cn.ts'

/**
 * The minimum height is shared by the variants, and `autoHeight` relies on it: its height follows
 * the content, so an empty field would otherwise shrink. `display` can be resized only while it
 * has the focus.
 */
const textareaVariants = cva(
  [
    'block min-h-15 w-full rounded-control bg-transparent px-0.5 text-table-cell font-normal outline-none transition-colors',
    'placeholder:text-secondary focus:border-focus disabled:cursor-not-allowed disabled:opacity-50'
  ],
  {
    variants: {
      variant: {
        default: 'border border-input-border-default px-4 py-2 shadow-xs',
        /** Reads as plain text until it is worked on. */
        display: 'resize-none p-1 hover:bg-toggle-hover focus:resize-y focus:shadow-xs',
        /** As high as its text. */
        autoHeight: 'field-sizing-content resize-none overflow-hidden border border-input-border-default px-3 py-2 shadow-xs',
        ghost: 'border-none'
      }
    },
    defaultVariants: { variant: 'default' }
  }
)

export interface TextareaProps extends ComponentProps<'textarea'>, VariantProps<typeof textareaVariants> {}

/** A field of several lines. */
export function Textarea({ variant, className, ...props }: TextareaProps) {
  return <textarea className={cn(textareaVariants({ variant }), className)} {...props} />
}
