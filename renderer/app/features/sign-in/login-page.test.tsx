/*
 * Runs the login page against a fake desktop bridge and checks what the user is told at each turn.
 * The page is rendered afresh before each test, and its messages are read by role: status for
 * progress, alert for trouble.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { showSignInNotice } from '../../base/session/sign-in-notice.ts'
import { fakeDesktopBridge } from '../../base/testing/fake-desktop-bridge.ts'
import { LoginPage } from './login-page.tsx'

let main: ReturnType<typeof fakeDesktopBridge>
beforeEach(() => {
  main = fakeDesktopBridge()
  render(<LoginPage />)
})
afterEach(cleanup)

const button = () => screen.getByRole('button', { name: /Sign in via browser/ })
/**
 * The async act also lets the promises behind a click settle before the test goes on.
 */
const press = (element: HTMLElement) => act(async () => element.click())

it('opens the browser once, however often it is asked, and says when that fails', async () => {
  let refuse = (_error: Error) => {}
  main.auth.login.mockReturnValue(new Promise((_, reject) => (refuse = reject)))
  // Both clicks fall into one act, before the button is drawn as disabled, so it is the page's own
  // guard that must stop the second.
  act(() => {
    button().click()
    button().click()
  })
  expect(main.auth.login).toHaveBeenCalledOnce()
  expect(screen.getByRole('status').textContent).toBe('OPENING YOUR BROWSER…')
  expect(button()).toHaveProperty('disabled', true)
  await act(async () => refuse(new Error('no browser')))
  expect(screen.getByRole('alert').textContent).toBe('We could not open sign in. Please try again.')
  expect(button()).toHaveProperty('disabled', false)

  main.auth.login.mockResolvedValue()
  await press(button())
  expect(screen.queryByRole('alert')).toBeNull()
})

// The three cases are the ways the check after ten seconds can end: it speaks, it stays silent
// because the window has lost the keyboard, or it leaves an earlier failure in place.
it.each([
  ['its window has kept the keyboard', true, undefined, /^Look for your browser/],
  ['a browser has it', false, undefined, /^$/],
  ['the sign-in has failed meanwhile', true, 'We could not sign you in.', /^We could not/]
])('asks about the browser if nothing else is known: %s', async (_, hasKeyboard, failure, told) => {
  vi.useFakeTimers()
  // Registered at once, so real timers return even when an expectation below fails.
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(document, 'hasFocus').mockReturnValue(hasKeyboard)
  await press(button())
  expect(screen.queryByRole('alert')).toBeNull()
  act(() => showSignInNotice(failure))
  await act(() => vi.advanceTimersByTimeAsync(10_000))
  expect(screen.queryByRole('alert')?.textContent ?? '').toMatch(told)
})

it('opens its links, or says that it could not', async () => {
  await press(screen.getByText('Book a demo'))
  const { origin, pathname, searchParams } = new URL((main.openExternal.mock.lastCall as unknown as [string])[0])
  expect([origin, pathname, Object.fromEntries(searchParams)]).toEqual([
    'https://www.kiroa.com',
    '/get-started',
    { utm_source: 'desktop_app', utm_medium: 'login_screen', utm_campaign: 'get_kiroa' }
  ])
  // The bridge reports this failure by its answer, not by a rejection, and the page must read it.
  main.openExternal.mockResolvedValue({ success: false })
  await press(screen.getByText('Terms'))
  expect(screen.getByRole('alert').textContent).toBe('We could not open that link. Please try again.')
})

it('is dark while it shows, and only then', () => {
  expect(document.documentElement.className).toBe('dark')
  // Unmounting must take the dark class off the document again.
  cleanup()
  expect(document.documentElement.className).toBe('')
})
