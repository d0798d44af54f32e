/** How a shortcut with the platform's command key is written: "⌘K" or "Ctrl+K". */
export function modShortcutLabel(key: string, platform: string): string {
  return platform === 'darwin' ? `⌘${key}` : `Ctrl+${key}`
}
