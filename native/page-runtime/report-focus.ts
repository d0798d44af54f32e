const FRAME_LOOK_MS = 250

/** Tells whenever the window gets or loses the keyboard. It still has it when a frame inside the page takes it. */
export function reportFocus(report: (isFocused: boolean) => void): void {
  let reported = false
  let frame: Element | undefined
  let timer: number | undefined

  const look = (): void => {
    if (frame?.isConnected === false) {
      frame = undefined
      // A frame that is taken away does not give the keyboard back.
      if (reported) window.focus()
    }
    const { activeElement } = document
    const hasFocus = document.hasFocus()
    // Once a frame has had the keyboard, only the frame hears of its coming and going, until the page itself has it again.
    if (activeElement instanceof HTMLIFrameElement) frame = activeElement
    else if (hasFocus) frame = undefined
    if (hasFocus !== reported) report((reported = hasFocus))
    clearTimeout(timer)
    if (frame) timer = window.setTimeout(look, FRAME_LOOK_MS)
  }

  addEventListener('focus', look)
  // At once: a moment later, the frame that has taken the keyboard may be gone.
  addEventListener('blur', look)
  look()
}
