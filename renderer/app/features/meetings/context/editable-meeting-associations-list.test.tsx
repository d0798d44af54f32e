/*
 * Renders the meeting details as a signed-in user sees them and drives them with clicks and keys
 * against faked replies. The tests follow a removal that fails, a switch to another meeting, and
 * the linking of an event with failures on the way. Each one sets up its replies before it
 * renders, so that they are ready for the first requests. The title-saving mock is shared by the
 * whole file, and the last test counts its calls.
 */
import { screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import type { ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { EditableMeetingAssociationsList } from './editable-meeting-associations-list.tsx'

const onTitleSave = vi.fn(async () => {})
/**
 * The meeting has no title, so it can take that of an event. Its origin platform is what makes
 * linking a calendar event possible.
 */
const context = (id: string) => (
  <EditableMeetingAssociationsList
    meeting={{ data: { id, origin_platform: 'DESKTOP', starts_at: '2026-03-05T12:00:00.000Z', meeting_url: 'https://zoom.us/j/1' } }}
    relatedRecords={{ dca__meeting__to__attendee_contact: [{ data: { id: 'dana', display_name: 'Dana' } }] }}
    onTitleSave={onTitleSave}
  />
)
/**
 * Waits for the button to appear, so a press can directly follow a step that is still rendering.
 */
const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
const listOf = (...records: object[]) => answer(200, { list_data: records.map((data) => ({ data })) })

it('keeps its question open while a removal runs, and brings the row back when it fails', async () => {
  let fail!: (response: ApiFetchResponse) => void
  // The reply is held back until the test calls fail, which keeps the removal running for as long
  // as needed.
  fakeReplies({ '/meeting/a/contact/dana/dca__meeting__to__attendee_contact': () => new Promise((resolve) => (fail = resolve)) })
  renderSignedIn(context('a'))
  await press('Open meeting details')
  await press('Remove Dana contact from meeting')
  await press('Remove')
  // Escape would normally close the question, but it must stay while the removal is under way.
  await userEvent.keyboard('{Escape}')
  expect(screen.getByRole('alertdialog').textContent).toContain('Removing')
  fail(answer(500, {}))
  await screen.findByText('Failed to remove contact')
  // Asking the question closed the popover, so it is opened again to see that the row has
  // returned.
  await press('Open meeting details')
  expect(screen.getByText('Dana')).toBeDefined()
})

it('carries neither a question nor a view over to the next meeting', async () => {
  fakeReplies({})
  const { rerender } = renderSignedIn(context('a'))
  await press('Open meeting details')
  await press('Remove Dana contact from meeting')
  // Another meeting id gives the component a new key, so React mounts it afresh without the
  // question.
  rerender(context('b'))
  expect(screen.queryByRole('alertdialog')).toBeNull()

  // The same again for a popover that is open on a view other than the overview.
  await press('Open meeting details')
  await press('Link event')
  rerender(context('a'))
  expect(screen.queryByRole('dialog')).toBeNull()
})

it('offers the events around the meeting, and stays usable when a link or a call can’t be opened', async () => {
  const event = (id: string, meeting_id?: string) => ({
    id,
    title: id,
    starts_at: '2026-03-05T12:00',
    ends_at: '2026-03-05T13:00',
    meeting_id
  })
  // The first attempt to link is refused with a 409; later ones succeed.
  const link = vi.fn(() => answer(200, {})).mockReturnValueOnce(answer(409, {}))
  const sentTo = fakeReplies(
    {
      _list_events_v2: () => listOf(event('Demo'), event('Review', 'recorded')),
      '/meetings/_list': () => listOf({ id: 'recorded', has_transcript: true }),
      _associate_calendar_event: link
    },
    { openExternal: async () => ({ success: false }) }
  )
  renderSignedIn(context('a'))
  await press('Open meeting details')
  await press('Join Zoom')
  await screen.findByText('Could not open this meeting')

  await press('Link event')
  // The meeting behind this event has a transcript, so the event can't be taken from it.
  expect((await screen.findByRole('option', { name: /Already captured/ })).getAttribute('aria-disabled')).toBe('true')
  // Two hours before the meeting's start at 12:00 UTC.
  expect(JSON.stringify(sentTo('_list_events_v2'))).toContain('"GTE","value":"2026-03-05T10:00:00.000Z"')
  await userEvent.click(screen.getByRole('option', { name: /Demo/ }))
  await screen.findByText('Failed to link calendar event')
  // The title is saved only after the link has succeeded.
  expect(onTitleSave).not.toHaveBeenCalled()

  // A refused title must not undo the link, so the overview with its attendees still comes back.
  onTitleSave.mockRejectedValueOnce(new Error('refused'))
  await userEvent.click(screen.getByRole('option', { name: /Demo/ }))
  await waitFor(() => screen.getByRole('heading', { name: 'Attendees' }))
  expect(onTitleSave).toHaveBeenCalledExactlyOnceWith('Demo')
})
