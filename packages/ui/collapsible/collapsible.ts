import { Collapsible as CollapsiblePrimitive } from 'radix-ui'

/** A section that its trigger folds away. */
export const Collapsible = CollapsiblePrimitive.Root
export const CollapsibleTrigger = CollapsiblePrimitive.Trigger
export const CollapsibleContent = CollapsiblePrimitive.Content
