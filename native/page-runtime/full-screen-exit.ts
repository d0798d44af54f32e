/**
 * As an app's engine the browser lets an element into the full screen and never out again, so the shell has to take the window back.
 * That is asked for on `exitFullscreen`, on Escape, and when the element or its page goes. A video's own button is beyond our reach.
 */
export function provideFullScreenExit(restoreWindow: () => void): void {
  const { requestFullscreen } = Element.prototype
  const { exitFullscreen } = Document.prototype
  /** A window that filled the screen before the element did stays so, and then the browser does let the element out. */
  let hasTakenWindow = false
  const removals = new MutationObserver(() => document.fullscreenElement ?? giveWindowBack())

  function giveWindowBack(): void {
    removals.disconnect()
    if (hasTakenWindow) restoreWindow()
    hasTakenWindow = false
  }

  Element.prototype.requestFullscreen = async function (options) {
    const takesWindow = !matchMedia('(display-mode: fullscreen)').matches
    await requestFullscreen.call(this, options)
    hasTakenWindow ||= takesWindow
    removals.observe(document, { childList: true, subtree: true })
    // Otherwise the browser keeps the key to itself, and does nothing with it.
    await (navigator as Navigator & { keyboard: { lock(keys: string[]): Promise<void> } }).keyboard.lock(['Escape'])
  }

  Document.prototype.exitFullscreen = function () {
    giveWindowBack()
    return exitFullscreen.call(this)
  }

  addEventListener('fullscreenchange', () => document.fullscreenElement ?? giveWindowBack())
  addEventListener('pagehide', giveWindowBack)

  // The page hears nothing of that key, however long it is held: it would close something else as well.
  let isLeaving = false
  const leaveByEscape = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape') return
    if (!event.repeat) isLeaving = document.fullscreenElement !== null
    if (!isLeaving) return
    event.preventDefault()
    event.stopImmediatePropagation()
    if (!event.repeat) document.exitFullscreen().catch(reportError)
  }
  addEventListener('keydown', leaveByEscape, { capture: true })
}
