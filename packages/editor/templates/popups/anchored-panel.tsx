import { autoUpdate, flip, offset, shift, size, useFloating, type UseFloatingOptions } from '@floating-ui/react'
import { useLayoutEffect, type ComponentProps, type ReactNode } from 'react'

const EDGE_GAP = 8

const BELOW = { placement: 'bottom-start', middleware: [offset(4), flip(), shift({ padding: EDGE_GAP })] } satisfies UseFloatingOptions

interface AnchoredPanelProps extends ComponentProps<'div'> {
  getReferenceRect: () => DOMRect
  position?: Pick<UseFloatingOptions, 'placement' | 'middleware'>
}

/** A panel below a rectangle of the window, or above it where there is no room. */
export function AnchoredPanel({ getReferenceRect, position = BELOW, style, ...props }: AnchoredPanelProps) {
  const { refs, floatingStyles, isPositioned } = useFloating({ strategy: 'fixed', whileElementsMounted: followEveryFrame, ...position })
  useLayoutEffect(() => refs.setPositionReference({ getBoundingClientRect: getReferenceRect }), [refs, getReferenceRect])

  // Transparent rather than hidden, so that a field in it can take the focus at once.
  return <div ref={refs.setFloating} style={{ ...floatingStyles, zIndex: 50, opacity: isPositioned ? 1 : 0, ...style }} {...props} />
}

/** A bare rectangle does not tell what scrolls it. */
const followEveryFrame: UseFloatingOptions['whileElementsMounted'] = (reference, floating, update) =>
  autoUpdate(reference, floating, update, { animationFrame: true })

const FRAME_RULES = [
  offset(8),
  shift({ padding: EDGE_GAP }),
  size({ padding: EDGE_GAP, apply: ({ availableHeight, elements }) => void (elements.floating.style.maxHeight = `${availableHeight}px`) })
]

/** Holds a host's own menu, on the side that has more room. */
export function SuggestionContentFrame({ getReferenceRect, children }: { getReferenceRect: () => DOMRect; children: ReactNode }) {
  const placement = getReferenceRect().top > innerHeight / 2 ? 'top-start' : 'bottom-start'
  return (
    <AnchoredPanel getReferenceRect={getReferenceRect} position={{ placement, middleware: FRAME_RULES }} style={{ overflowY: 'auto' }}>
      {children}
    </AnchoredPanel>
  )
}
