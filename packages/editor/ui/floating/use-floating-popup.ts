import {
  useDismiss,
  useFloating,
  useInteractions,
  useTransitionStyles,
  type UseDismissProps,
  type UseFloatingOptions
} from '@floating-ui/react'
import { useLayoutEffect } from 'react'

export type FloatingPopupOptions = Partial<UseFloatingOptions> & { dismissOptions?: UseDismissProps }

/** Places a popup beside a rectangle of the viewport, such as that of the caret. Without one it stays where it was. */
export function useFloatingPopup(
  open: boolean,
  rect: DOMRect | null,
  zIndex: number,
  { dismissOptions, ...options }: FloatingPopupOptions = {}
) {
  const { refs, update, context, floatingStyles } = useFloating({ open, ...options })
  const { isMounted, styles: transitionStyles } = useTransitionStyles(context, { duration: 100 })
  const { getReferenceProps, getFloatingProps } = useInteractions([useDismiss(context, dismissOptions)])

  useLayoutEffect(() => {
    if (rect) refs.setPositionReference({ getBoundingClientRect: () => rect })
  }, [refs, rect])

  const style = { ...transitionStyles, ...floatingStyles, zIndex }
  return { isMounted, ref: refs.setFloating, style, update, getFloatingProps, getReferenceProps }
}
