const DOCK_KEEP_OPEN_ATTRIBUTE = 'data-dock-keep-open'
const PORTALLED_OVERLAY_SELECTOR =
  '[data-radix-popper-content-wrapper], [role="dialog"], [role="menu"], [role="tooltip"], [data-sonner-toast]'

/** For an element outside the dock on which a click must not close it. */
export const DOCK_KEEP_OPEN_PROPS = { [DOCK_KEEP_OPEN_ATTRIBUTE]: 'true' }

/** Whether a press outside the dock is on something that belongs with it. */
export function shouldKeepDockOpen(target: Element): boolean {
  return target.closest(`[${DOCK_KEEP_OPEN_ATTRIBUTE}], ${PORTALLED_OVERLAY_SELECTOR}`) !== null
}
