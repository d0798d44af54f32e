import { clsx, type ClassValue } from 'clsx'
import { extendTailwindMerge } from 'tailwind-merge'

// The merge has to know our own names of sizes and corners: it would take `text-small` for a colour.
const mergeClasses = extendTailwindMerge({
  extend: {
    theme: {
      text: ['x-small', 'caption', 'chip', 'control', 'table-cell', 'button', 'small', 'large', 'x-large'],
      radius: ['container', 'card', 'control', 'chip']
    }
  }
})

/** Joins class names, conditional ones too. Where two set the same property the later one wins, so a caller's classes go last. */
export function cn(...classes: ClassValue[]): string {
  return mergeClasses(clsx(classes))
}
