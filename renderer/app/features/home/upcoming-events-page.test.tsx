/*
 * Checks where the home page puts the text sync's questions in relation to the upcoming meetings.
 * The place is fixed at mount: below if it is not yet known whether they show, above if it is.
 */
import { act, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { queryClient } from '#packages/openapi-client/index.ts'
import { renderSignedIn } from '../../base/testing/signed-in-page.tsx'
import { fakeTextSync, setTextSyncFlag } from '../texts/testing/fake-text-sync.ts'
import { prompt, snapshot } from '../texts/testing/text-records.ts'
import { UpcomingEventsPage } from './upcoming-events-page.tsx'

vi.mock('@tanstack/react-router', async (original) => ({ ...(await original()), useNavigate: () => vi.fn(), Link: 'a' }))

it('keeps the meetings in place when it turns out late what the text sync has to ask', async () => {
  const mac = fakeTextSync()
  mac.snapshot = snapshot({ status: 'not_connected' })
  mac.imessage.listPendingPrompts.mockResolvedValue([prompt('ann')])
  // Undecided at mount, which fixes the place below.
  setTextSyncFlag(undefined)
  const { unmount } = renderSignedIn(<UpcomingEventsPage />)
  const isBelowMeetings = async (name: string) => {
    const question = await screen.findByRole('region', { name })
    const upcoming = screen.getByRole('region', { name: 'Upcoming' })
    // A region inside another also counts as following it, so nested ones are ruled out
    // separately.
    return Boolean(upcoming.compareDocumentPosition(question) & Node.DOCUMENT_POSITION_FOLLOWING) && !upcoming.contains(question)
  }
  setTextSyncFlag(true)
  expect([await isBelowMeetings('Sync texts with ann?'), await isBelowMeetings('Set up iMessage')]).toEqual([true, true])

  // Whoever comes back finds it above, and only what is new below.
  unmount()
  // The flag is now known from the start, so a fresh mount puts the questions above.
  renderSignedIn(<UpcomingEventsPage />)
  expect([await isBelowMeetings('Sync texts with ann?'), await isBelowMeetings('Set up iMessage')]).toEqual([false, false])
  // Ann's question was there early and stays; Bob's is new and goes below.
  act(() => mac.promptsChanged.send([prompt('ann'), prompt('bob')]))
  expect(await isBelowMeetings('Sync texts with bob?')).toBe(true)
  // The client is shared, so its cache would outlive this test.
  queryClient.clear()
})
