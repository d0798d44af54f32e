const POPOVER_WIDTH_PX = 384
const POPOVER_MAX_HEIGHT_PX = 384
const VIEWPORT_PADDING_PX = 12

type Placement = 'above' | 'below'

export interface PlacementRule {
  /** Counts against the room on either side. */
  gap: number
  /** The side where both have the same room. */
  onTie: Placement
}

export interface PopoverPosition {
  /** Where the popover touches its trigger. */
  top: number
  /** The popover's middle. */
  left: number
  width: number
  maxHeight: number
  placement: Placement
}

/** Puts a popover on the roomier side of its trigger, and keeps it inside the window. */
export function getPopoverPosition(
  trigger: Pick<DOMRect, 'top' | 'bottom' | 'left' | 'width'>,
  { innerWidth, innerHeight }: Pick<Window, 'innerWidth' | 'innerHeight'>,
  { gap, onTie }: PlacementRule
): PopoverPosition {
  const room = { above: trigger.top - VIEWPORT_PADDING_PX - gap, below: innerHeight - trigger.bottom - VIEWPORT_PADDING_PX - gap }
  const placement = room.above === room.below ? onTie : room.above > room.below ? 'above' : 'below'
  const width = Math.min(POPOVER_WIDTH_PX, innerWidth - 2 * VIEWPORT_PADDING_PX)
  const margin = VIEWPORT_PADDING_PX + width / 2
  return {
    top: placement === 'above' ? trigger.top : trigger.bottom,
    left: Math.max(margin, Math.min(trigger.left + trigger.width / 2, innerWidth - margin)),
    width,
    maxHeight: Math.max(0, Math.min(POPOVER_MAX_HEIGHT_PX, room[placement])),
    placement
  }
}
