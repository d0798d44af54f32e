/** Marks the floating card that is expanded over the page. What opens inside it must be drawn inside it, or it would lie beneath. */
const FLOATING_CARD = '[data-floating-card-portal-container="true"]'
const OPEN_DIALOG = ':is([role="dialog"], [role="alertdialog"])[data-state="open"]'

/** The element that a menu, popover, select or tooltip is drawn into, asked for each time one renders. */
export function getOverlayPortalContainer(): HTMLElement | undefined {
  if (typeof document === 'undefined') return undefined
  const page = document.fullscreenElement instanceof HTMLElement ? document.fullscreenElement : document.body
  const card = document.querySelector<HTMLElement>(FLOATING_CARD)
  if (!card) return page

  const cardLevel = getHighestZIndex(card)
  const isBelowDialog = [...document.querySelectorAll<HTMLElement>(OPEN_DIALOG)].some(
    (dialog) => !card.contains(dialog) && getHighestZIndex(dialog) > cardLevel
  )
  return isBelowDialog ? page : card
}

/** The highest stacking level among an element and those around it. */
function getHighestZIndex(element: HTMLElement): number {
  let highest = 0
  for (let current: HTMLElement | null = element; current; current = current.parentElement) {
    const level = Number.parseInt(getComputedStyle(current).zIndex, 10)
    if (level > highest) highest = level
  }
  return highest
}
