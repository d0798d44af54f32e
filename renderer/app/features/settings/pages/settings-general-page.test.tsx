/*
 * Drives the general settings page with mouse and keyboard against a stubbed desktopBridge. The
 * fake bridge reads and writes two module variables, so what a test saves is what a later read
 * gives back. A test opens the page for one platform, acts on it and reads the screen, while the
 * hooks around it renew the data and drop the stub.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { TooltipProvider } from '#packages/ui/index.ts'
import type { AppearancePreferences } from '#shared/preferences/appearance-preferences.ts'
import type { LaunchAtLoginState } from '#shared/preferences/launch-at-login.ts'
import { SettingsGeneralPage } from './settings-general-page.tsx'

let appearance: AppearancePreferences
let login: LaunchAtLoginState
/**
 * Merges the change into the record and answers with the whole of it: { appIcon: 'evergreen' }
 * leaves theme at 'system'.
 */
const setAppearancePreferences = vi.fn(async (change: Partial<AppearancePreferences>) => (appearance = { ...appearance, ...change }))
const openExternal = vi.fn(async () => ({ success: true }))

beforeEach(() => {
  appearance = { theme: 'system', appIcon: 'midnight' }
  login = { supported: true, enabled: false, requiresApproval: false }
})
afterEach(() => {
  cleanup()
  // Forgets the recorded calls but keeps the implementations given to vi.fn above, which the next
  // test needs.
  vi.clearAllMocks()
  vi.unstubAllGlobals()
})

async function open(platform: 'darwin' | 'win32') {
  vi.stubGlobal('desktopBridge', {
    platform,
    openExternal,
    preferences: {
      getNotificationPreferences: async () => ({ floatingWidgetVisible: true }),
      getAppearancePreferences: async () => appearance,
      setAppearancePreferences
    },
    settings: {
      getLaunchAtLogin: async () => login,
      // Plays a system that holds the login item back: whatever was asked, the app stays off and
      // needs approval.
      setLaunchAtLogin: async () => (login = { supported: true, enabled: false, requiresApproval: true })
    }
  })
  render(
    <QueryClientProvider client={new QueryClient()}>
      <TooltipProvider>
        <SettingsGeneralPage />
      </TooltipProvider>
    </QueryClientProvider>
  )
  await screen.findByRole('heading', { name: 'General' })
}
/**
 * getByRole throws unless exactly one radio is checked, so this also proves that the choice is
 * single.
 */
const chosenIcon = () => screen.getByRole('radio', { checked: true }).getAttribute('aria-label')

it('offers on Windows only what there is', async () => {
  await open('win32')
  expect(screen.getAllByRole('switch').map((control) => control.getAttribute('aria-label'))).toEqual(['Always show floating widget'])
  expect(screen.getByRole('combobox', { name: 'Theme' })).toBeDefined()
  expect(screen.queryByRole('radiogroup')).toBeNull()
})

it('chooses an icon with the arrow keys, all the way round', async () => {
  await open('darwin')
  screen.getByRole('radio', { name: 'Midnight' }).focus()
  await userEvent.keyboard('{ArrowLeft}')
  await waitFor(() => expect(chosenIcon()).toBe('Evergreen'))
  expect(document.activeElement?.getAttribute('aria-label')).toBe('Evergreen')
  expect(setAppearancePreferences.mock.calls).toEqual([[{ appIcon: 'evergreen' }]])
})

it('takes back a refused icon without undoing the theme that was accepted meanwhile', async () => {
  await open('darwin')
  let refuse = () => {}
  // Holds the icon's save open until refuse is called. It applies to one call, so the theme's save
  // after it gets the usual, accepting answer.
  setAppearancePreferences.mockImplementationOnce(() => new Promise((_, reject) => (refuse = () => reject(new Error('disk full')))))
  await userEvent.click(screen.getByRole('radio', { name: 'Violet' }))
  await waitFor(() => expect(chosenIcon()).toBe('Violet'))

  screen.getByRole('combobox', { name: 'Theme' }).focus()
  // The list opens at System; two steps down pass Light and reach Dark, which the second Enter
  // picks.
  await userEvent.keyboard('{Enter}{ArrowDown}{ArrowDown}{Enter}')
  await waitFor(() => expect(document.documentElement.classList.contains('dark')).toBe(true))
  refuse()
  // The rollback may touch the icon alone. Putting back a whole copy from before the click would
  // also return the theme to 'system' and drop the dark class.
  await waitFor(() => expect(chosenIcon()).toBe('Midnight'))
  expect(document.documentElement.classList.contains('dark')).toBe(true)
})

it('sends the user to the system where only the system can open the app at login', async () => {
  await open('darwin')
  // The switch is disabled until the login state has loaded, and a click before that would do
  // nothing.
  await waitFor(() => expect(screen.getByRole<HTMLButtonElement>('switch', { name: 'Open Kiroa at login' }).disabled).toBe(false))
  await userEvent.click(screen.getByRole('switch', { name: 'Open Kiroa at login' }))
  await userEvent.click(await screen.findByRole('button', { name: 'Open settings' }))
  expect(openExternal).toHaveBeenCalledWith('x-apple.systempreferences:com.apple.LoginItems-Settings.extension')

  // Plays the approval given in the system's settings. The fake sends no event of its own, so the
  // window's focus has to make the page read the state again.
  login = { supported: true, enabled: true, requiresApproval: false }
  window.dispatchEvent(new Event('focus'))
  expect((await screen.findByRole('switch', { name: 'Open Kiroa at login' })).getAttribute('aria-checked')).toBe('true')
})
