/*
 * Shares one tooltip state between a trigger or anchor and the content. `Tooltip` creates the
 * state and puts it in a context; the trigger or anchor registers its element as the reference,
 * and the content registers itself as the floating element that is placed against it.
 */
import { FloatingDelayGroup, FloatingPortal, useMergeRefs } from '@floating-ui/react'
import { Slot } from 'radix-ui'
import { createContext, use, useEffect, type ComponentProps, type ReactNode } from 'react'
import { useTooltipState, type TooltipOptions } from './use-tooltip-state.ts'

const TooltipContext = createContext<ReturnType<typeof useTooltipState> | null>(null)

function useTooltipContext() {
  const state = use(TooltipContext)
  // The state is null only when no `Tooltip` stands above, so a misplaced part fails here with a
  // clear message.
  if (!state) throw new Error('Tooltip components must be wrapped in <TooltipProvider />')
  return state
}

/** Holds a trigger or an anchor, and the content that shows beside it. */
export function Tooltip({ children, ...options }: TooltipOptions & { children: ReactNode }) {
  const tooltip = <TooltipContext value={useTooltipState(options)}>{children}</TooltipContext>
  if (!options.useDelayGroup) return tooltip
  return (
    <FloatingDelayGroup delay={{ open: options.delay ?? 0, close: options.closeDelay ?? 0 }} timeoutMs={options.timeout}>
      {tooltip}
    </FloatingDelayGroup>
  )
}

/**
 * With `asChild` the child itself becomes the trigger, without a `button` around it. The caller's
 * props go through `getReferenceProps`, which runs their handlers together with those of the
 * tooltip, so neither replaces the other.
 */
export function TooltipTrigger({ asChild = false, ref, ...props }: ComponentProps<'button'> & { asChild?: boolean }) {
  const { open, refs, getReferenceProps } = useTooltipContext()
  const Trigger = asChild ? Slot.Root : 'button'
  return (
    <Trigger ref={useMergeRefs([refs.setReference, ref])} data-tooltip-state={open ? 'open' : 'closed'} {...getReferenceProps(props)} />
  )
}

/** Points the tooltip at an element that is drawn outside the component tree. */
export function TooltipAnchor({ element }: { element: Element | null }) {
  const { refs } = useTooltipContext()
  // Setting the reference changes the state of the tooltip above, which must not happen during a
  // render, hence the effect.
  useEffect(() => refs.setReference(element), [refs, element])
  return null
}

type TooltipContentProps = ComponentProps<'div'> & { portal?: boolean; portalProps?: ComponentProps<typeof FloatingPortal> }

export function TooltipContent({ style, portal = true, portalProps, ref, ...props }: TooltipContentProps) {
  const { open, refs, floatingStyles, getFloatingProps } = useTooltipContext()
  // Stays above the early return, since hooks must run in the same order at every render.
  const mergedRef = useMergeRefs([refs.setFloating, ref])
  if (!open) return null

  const content = <div ref={mergedRef} style={{ ...floatingStyles, ...style }} {...getFloatingProps(props)} className="editor-tooltip" />
  return portal ? <FloatingPortal {...portalProps}>{content}</FloatingPortal> : content
}
