/** @unbuilt Only holds the place of the home page. */

/** Keeps the tray menu up to date and does what is chosen there. */
export function MenuBarSync() {
  return null
}
