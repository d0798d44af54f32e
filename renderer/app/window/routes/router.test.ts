/*
 * Follows the real router through an opening that is abandoned, and checks at each stage whether a
 * typed key finds something to take it.
 */
import { expect, it, vi } from 'vitest'
import { router } from './router.ts'

// Only the ways there count.
vi.mock('../../features/home/upcoming-events-page.tsx', () => ({ UpcomingEventsPage: () => null }))
vi.mock('../../features/meetings/page/meeting-detail-route.tsx', () => ({ MeetingDetailRoute: () => null }))

it('gives what is typed to the meeting that opens, and nothing to one from which the user has turned back on the way', async () => {
  // Typing counts as taken when, after the key press, the focus is no longer on the body.
  const isTaken = () => {
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key: 'D', bubbles: true }))
    return document.activeElement !== document.body
  }
  router.update({ ...router.options, context: { ...router.options.context, isAuthenticated: true } })
  await router.navigate({ to: '/events' })
  // Not awaited, so that the key falls before the page has changed.
  const opening = router.navigate({ to: '/meetings/$meetingId', params: { meetingId: 'a' } })
  expect(isTaken()).toBe(true)
  await router.navigate({ to: '/events' })
  await opening
  expect(isTaken()).toBe(false)
})
