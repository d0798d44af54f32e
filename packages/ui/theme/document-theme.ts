type ThemePreference = 'system' | 'light' | 'dark'

const system = globalThis.matchMedia?.('(prefers-color-scheme: dark)')

/** What was chosen last. The browser answers for "system", and for everything that was chosen before the page was loaded. */
let preference: ThemePreference = 'system'
let darkLocks = 0

/** Puts the page in its light or dark theme, and keeps it there. Every page calls it once, before it draws anything. */
export function initializeDocumentTheme(): void {
  system?.addEventListener('change', updateDocument)
  updateDocument()
}

export function applyThemePreference(next: ThemePreference): void {
  preference = next
  updateDocument()
}

/** Keeps the page dark until the function it returns is called. */
export function lockDarkTheme(): () => void {
  darkLocks++
  updateDocument()
  return () => {
    darkLocks--
    updateDocument()
  }
}

function updateDocument(): void {
  const isDark = darkLocks > 0 || preference === 'dark' || (preference === 'system' && system?.matches === true)
  document.documentElement.classList.toggle('dark', isDark)
}
