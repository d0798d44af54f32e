/** Room at the top left for the window's own buttons, which lie over the page on macOS. */
const TRAFFIC_LIGHT_RESERVE = 84
const FRAMED_WINDOW_LEFT_INSET = 12

/** Where whatever lies at the window's top edge may begin, in pixels. */
export function windowButtonsReserve(): number {
  return window.desktopBridge.platform === 'win32' ? FRAMED_WINDOW_LEFT_INSET : TRAFFIC_LIGHT_RESERVE
}
