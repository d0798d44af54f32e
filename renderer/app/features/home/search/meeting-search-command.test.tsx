/*
 * Drives the search palette through a whole round: recent meetings, a search, opening the hit,
 * closing and reopening. The faked backend decides by the request body what it returns, so the
 * test also checks what the palette sends.
 */
import { screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { MeetingSearchCommand } from './meeting-search-command.tsx'

const navigate = vi.hoisted(() => vi.fn(async () => {}))
vi.mock('@tanstack/react-router', () => ({ useNavigate: () => navigate }))

it('finds a meeting by its description, and shows the recent ones again without a request when it is reopened', async () => {
  const meetings = Array.from({ length: 20 }, (_, index) => ({
    id: `m${index}`,
    title: 'Call',
    description: index === 15 ? 'pricing' : null
  }))
  const sent = fakeReplies({
    _list_grouped(body) {
      // Without the quoted word in the body all twenty come back; with it only m15 does, the one
      // with a description.
      const found = meetings.filter(({ description }) => description || !JSON.stringify(body).includes('"pricing"'))
      return answer(200, { list_data: found.map((data) => ({ primary_meeting: { data } })) })
    }
  })
  const palette = (open: boolean) => <MeetingSearchCommand open={open} onOpenChange={() => {}} />
  const { rerender } = renderSignedIn(palette(true))
  expect(await screen.findAllByRole('option')).toHaveLength(8)
  // The spaces must be trimmed before sending: `" pricing "` would not match the quoted word, and
  // all twenty would return.
  await userEvent.paste(' pricing ')
  await screen.findByRole('group', { name: 'Meetings' }, { timeout: 10_000 })
  await userEvent.keyboard('{Enter}')
  expect(navigate).toHaveBeenCalledWith({ to: '/meetings/$meetingId', params: { meetingId: 'm15' } })

  rerender(palette(false))
  rerender(palette(true))
  await screen.findByRole('group', { name: 'Recent meetings' })
  // One request for the recent list and one for the search; reopening adds none.
  expect(sent('_list_grouped')).toHaveLength(2)
})
