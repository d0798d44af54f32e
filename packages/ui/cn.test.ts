/*
 * Checks that `cn` drops a class of its first argument only where the second sets the same
 * property, the project's own size and corner names included, and that a `hover:` class outlives a
 * plain one.
 */
import { describe, expect, it } from 'vitest'
import { cn } from './cn.ts'

describe('joined class names', () => {
  it.each([
    ['text-small text-secondary', 'text-error', 'text-small text-error'],
    ['text-small text-secondary', 'text-table-cell', 'text-secondary text-table-cell'],
    ['rounded-control border border-default', 'rounded-full', 'border border-default rounded-full'],
    ['border border-input-border-default', 'border-(--text-success)', 'border border-(--text-success)'],
    ['bg-button-default-default hover:bg-button-default-hover', 'bg-primary', 'hover:bg-button-default-hover bg-primary'],
    ['h-8 shadow-xs', 'h-6 shadow-none', 'h-6 shadow-none']
  ])('keeps of "%s" what "%s" does not replace', (own, callers, joined) => {
    expect(cn(own, callers)).toBe(joined)
  })
})
