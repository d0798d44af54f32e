/*
 * Drives the privacy menu on a signed-in page with faked replies, and checks both the label it
 * shows and the request bodies it sends. The tests go through narrowing access, widening it with a
 * confirmation, and who gets the menu at all.
 */
import { act, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, onTestFinished, vi } from 'vitest'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import { MeetingPrivacyFlyout, type MeetingPrivacyFlyoutProps } from './meeting-privacy-flyout.tsx'

/**
 * The default organizer has to be the signed-in user: `isMeetingEditable` is left out, so nothing
 * else would enable the trigger.
 */
const menu = (props: Partial<MeetingPrivacyFlyoutProps>) => (
  <MeetingPrivacyFlyout meetingId="a" isPrivate={false} organizerUserId="ann" {...props} />
)
const trigger = () => screen.getByTestId<HTMLButtonElement>('meeting-privacy-flyout-trigger')
const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))

async function choose(name: string): Promise<void> {
  await userEvent.click(trigger())
  await userEvent.click(screen.getByRole('menuitemradio', { name }))
}

it('makes a meeting private at once, without opening its row, and does not say so of the next meeting', async () => {
  const sentTo = fakeReplies({ '/meetings/a': () => answer(200, { id: 'a' }) })
  const [onUpdate, openRow] = [vi.fn(), vi.fn()]
  const inRow = (meetingId: string) => (
    <div role="presentation" onClick={openRow}>
      {menu({ meetingId, onUpdate })}
    </div>
  )
  const { rerender } = renderSignedIn(inRow('a'))
  // This is already the stored access, so it sends nothing and asks nothing; the single body
  // expected below belongs to the next choice.
  await choose('Team accessible')
  await choose('Private')
  // The `isPrivate` prop is still false here, so the label can only come from the optimistic
  // value.
  await waitFor(() => expect(trigger().textContent).toBe('Private'))
  expect(sentTo('/meetings/a')).toEqual([{ is_private: true }])
  expect([onUpdate.mock.calls.length, openRow.mock.calls.length]).toEqual([1, 0])
  // Another id remounts the menu and drops that value, and the label follows the prop again.
  rerender(inRow('b'))
  expect(trigger().textContent).toBe('Team accessible')
})

it('opens a meeting to the team only after a yes that was given for this meeting, and never shows what was refused', async () => {
  const sentTo = fakeReplies({ '/meetings/b': () => answer(500, {}) })
  const { rerender } = renderSignedIn(menu({ isPrivate: true }))
  await choose('Team accessible')
  await press('Keep private')
  await choose('Team accessible')
  // The question is still open for the first meeting when the second takes its place, and has to
  // go with it.
  rerender(menu({ meetingId: 'b', isPrivate: true }))
  expect(screen.queryByRole('alertdialog')).toBeNull()
  expect(sentTo('')).toEqual([])

  await choose('Team accessible')
  await press('Make team accessible')
  await screen.findByText('Failed to update meeting')
  await waitFor(() => expect(screen.queryByRole('alertdialog')).toBeNull())
  // The request did go out, but its refusal brings the label back to the stored access.
  expect([sentTo('/meetings/b'), trigger().textContent]).toEqual([[{ is_private: false }], 'Private'])
})

it('is for those who may edit the meeting, and is gone while this device records it', () => {
  const { rerender } = renderSignedIn(menu({ organizerUserId: 'bob' }))
  expect(trigger().disabled).toBe(true)
  // A missing organizer matches nobody, so the edit right alone enables the trigger.
  rerender(menu({ organizerUserId: null, isMeetingEditable: true }))
  expect(trigger().disabled).toBe(false)
  // The store is shared between tests. Registering the reset before the change restores it even
  // when an expectation fails.
  onTestFinished(useRecordingStore.getState().reset)
  act(() => useRecordingStore.setState({ meetingId: 'a', status: 'synced' }))
  expect(screen.queryByRole('button')).toBeNull()
})
