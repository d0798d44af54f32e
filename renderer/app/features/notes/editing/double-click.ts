const DOUBLE_CLICK_MS = 500
const DOUBLE_CLICK_PX = 5

let lastPress: PointerEvent | undefined
let hasAsked = false
let isRest = false

/** The first press of a double-click has done it all. By the second, another page may stand there, and the new note has the keyboard. */
export function dropRestOfDoubleClick(): void {
  hasAsked = true
}

function notePress(event: PointerEvent): void {
  isRest = event.isTrusted && hasAsked && lastPress !== undefined && isSecondPress(lastPress, event)
  if (!isRest) [lastPress, hasAsked] = [event, false]
}

function drop(event: Event): void {
  if (!isRest) return
  event.preventDefault()
  event.stopImmediatePropagation()
}

function isSecondPress(first: PointerEvent, second: PointerEvent): boolean {
  const distance = Math.hypot(second.screenX - first.screenX, second.screenY - first.screenY)
  return second.timeStamp - first.timeStamp < DOUBLE_CLICK_MS && distance < DOUBLE_CLICK_PX
}

window.addEventListener('pointerdown', notePress, true)
for (const type of ['pointerdown', 'mousedown', 'pointerup', 'mouseup', 'click']) window.addEventListener(type, drop, true)
