/*
 * Checks that a TypeError alone does not count as a lost connection.
 */
import { expect, it } from 'vitest'
import { createDesktopFetch } from '#packages/openapi-client/index.ts'
import { answer, fakeDesktopBridge } from '../testing/fake-desktop-bridge.ts'
import { isNetworkError } from './is-network-error.ts'

it('knows a lost connection from an answer that cannot be read', async () => {
  const { apiFetch } = fakeDesktopBridge()
  const fetch = createDesktopFetch()
  apiFetch.mockResolvedValueOnce(answer(0, '{}', true))
  expect(isNetworkError(await fetch('/notes').catch((error: unknown) => error))).toBe(true)
  // text() uses up the body, so json() rejects with a TypeError as well, but its message is not
  // 'Failed to fetch'.
  const response = await fetch('/notes', { method: 'POST' })
  await response.text()
  expect(isNetworkError(await response.json().catch((error: unknown) => error))).toBe(false)
})
