/*
 * Works out when a tooltip is open and where it stands, with Floating UI. The open state goes into
 * `useFloating`, whose context feeds the interaction hooks; their prop getters are returned
 * together with the references and styles for the parts to use.
 */
import {
  autoUpdate,
  flip,
  offset,
  shift,
  useDelayGroup,
  useDismiss,
  useFloating,
  useFocus,
  useHover,
  useInteractions,
  useRole,
  type Placement
} from '@floating-ui/react'
import { useState } from 'react'

export interface TooltipOptions {
  initialOpen?: boolean
  placement?: Placement
  /** When given, it alone decides: hover and focus do nothing. */
  open?: boolean
  onOpenChange?: (open: boolean) => void
  delay?: number
  closeDelay?: number
  useDelayGroup?: boolean
  /** How long a delay group stays warm. */
  timeout?: number
}

const GAP = 4

/** When a tooltip shows and where. */
export function useTooltipState({ initialOpen = false, placement = 'top', delay = 600, closeDelay = 0, ...options }: TooltipOptions = {}) {
  const [ownOpen, setOwnOpen] = useState(initialOpen)
  // Only undefined leaves the state to this hook. An `open` of false counts as given, so hover and
  // focus stay off, and a dismissal merely reports through `onOpenChange`.
  const isOwn = options.open === undefined
  const open = options.open ?? ownOpen
  const setOpen = isOwn ? setOwnOpen : options.onOpenChange

  const floating = useFloating({
    placement,
    open,
    onOpenChange: (next) => setOpen?.(next),
    whileElementsMounted: autoUpdate,
    middleware: [
      offset(GAP),
      flip({ crossAxis: placement.includes('-'), fallbackAxisSideDirection: 'start', padding: GAP }),
      shift({ padding: GAP })
    ]
  })
  const { context } = floating
  useDelayGroup(context, { enabled: options.useDelayGroup === true })

  // The opening delay is given as a rest time: with 600, the mouse must lie still on the trigger
  // for 600 ms.
  const interactions = useInteractions([
    useHover(context, { enabled: isOwn, mouseOnly: true, move: false, restMs: delay, delay: { close: closeDelay } }),
    useFocus(context, { enabled: isOwn }),
    useDismiss(context),
    useRole(context, { role: 'tooltip' })
  ])

  return { open, setOpen, ...interactions, ...floating }
}
