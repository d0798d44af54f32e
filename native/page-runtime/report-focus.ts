const FRAME_LOOK_MS = 250

/** Tells whenever the window gets or loses the keyboard. It still has it when a frame inside the page takes it. */
export function reportFocus(report: (isFocused: boolean) => void): void {
  let reported = false
  let frame: Element | undefined
  let timer: number | undefined

  const look = (): void => {
    // A frame that is taken away does not give the keyboard back.
    if (reported && frame?.isConnected === false) {
      frame = undefined
      window.focus()
    }
    if (document.hasFocus() !== reported) report((reported = !reported))
    clearTimeout(timer)
    // From then on, only the frame hears of the keyboard's coming and going.
    frame = document.activeElement instanceof HTMLIFrameElement ? document.activeElement : undefined
    if (frame) timer = window.setTimeout(look, FRAME_LOOK_MS)
  }

  addEventListener('focus', look)
  // Where the keyboard has gone is known a moment later.
  addEventListener('blur', () => setTimeout(look))
  look()
}
