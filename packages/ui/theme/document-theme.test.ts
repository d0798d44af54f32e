/*
 * Takes one page through a system change, a dark lock and explicit choices, reading each result
 * from the `dark` class.
 */
import { expect, it, vi } from 'vitest'

it('follows the system until the user or a page decides otherwise', async () => {
  const system = Object.assign(new EventTarget(), { matches: true })
  vi.stubGlobal('matchMedia', () => system)
  // The module calls `matchMedia` once, while it loads, so the stub must be in place before this
  // import.
  const { applyThemePreference, initializeDocumentTheme, lockDarkTheme } = await import('./document-theme.ts')
  const isDark = () => document.documentElement.classList.contains('dark')

  initializeDocumentTheme()
  expect(isDark()).toBe(true)
  system.matches = false
  system.dispatchEvent(new Event('change'))
  expect(isDark()).toBe(false)

  const unlock = lockDarkTheme()
  applyThemePreference('light')
  expect(isDark()).toBe(true)
  unlock()
  expect(isDark()).toBe(false)
  applyThemePreference('dark')
  expect(isDark()).toBe(true)
})
