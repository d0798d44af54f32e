/*
 * Checks that a relaunch falls due within its 15 minutes, is spent by the first question and can
 * be called off, with later moments passed in as `now`.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { armPrivacyPaneRelaunch, consumePrivacyPaneRelaunch, disarmPrivacyPaneRelaunch } from './privacy-pane-relaunch.ts'

const MINUTE_MS = 60_000

// Only Date is faked, so the clock stands still between arming and asking.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'] }))
afterEach(() => void vi.useRealTimers())

it('starts the app again after a quit within 15 minutes of the settings, once', () => {
  armPrivacyPaneRelaunch(true)
  expect(consumePrivacyPaneRelaunch(Date.now() + 14 * MINUTE_MS)).toBe(true)
  expect(consumePrivacyPaneRelaunch()).toBe(false)
  // The first question cleared the mark, so it is armed anew.
  armPrivacyPaneRelaunch(true)
  expect(consumePrivacyPaneRelaunch(Date.now() + 16 * MINUTE_MS)).toBe(false)
})

it('lets the app end when the user came back to it first, or when it runs from its sources', () => {
  armPrivacyPaneRelaunch(true)
  disarmPrivacyPaneRelaunch()
  expect(consumePrivacyPaneRelaunch()).toBe(false)
  armPrivacyPaneRelaunch()
  expect(consumePrivacyPaneRelaunch()).toBe(false)
})
