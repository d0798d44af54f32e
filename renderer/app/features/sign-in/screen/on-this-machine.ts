/** The texts speak of a Mac, which only some have. */
export function onThisMachine(text: string): string {
  return window.desktopBridge.platform === 'darwin' ? text : text.replace('your Mac', 'your computer')
}
