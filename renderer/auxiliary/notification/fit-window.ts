/** Asks for a window as high as the card with its margin. */
export function fitWindow(notificationId: string): void {
  const { height } = document.body.getBoundingClientRect()
  if (height > 0) window.notificationAPI?.requestResize(notificationId, Math.ceil(height))
}
