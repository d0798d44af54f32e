/*
 * Drives the share button through its whole path, with faked server replies standing in for the
 * share list, the creation of a share and the usage details. The tests press the button by its
 * visible label and then read the clipboard, count the requests sent or look for the message
 * shown. Labels double as the state under test: "Share" means no reusable link is known, "Copy
 * link" means one is, and "Copied" follows a successful copy.
 */
import { screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, it, vi } from 'vitest'
import { answer } from '../../../base/testing/fake-desktop-bridge.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { QuickShareLinkButton } from './quick-share-link-button.tsx'

const button = (id = 'a') => <QuickShareLinkButton meeting={{ id }} isMeetingRecorded />
/**
 * By default a share that counts as reusable: public, with no list of addresses and no expiry.
 * Tests override single fields to break one of these conditions or to change the age.
 */
const share = (id: string, fields: object = {}) => ({
  id,
  created_at: '2026-01-01T00:00:00Z',
  access_type: 'PUBLIC',
  authorized_emails: null,
  expires_at: null,
  ...fields
})
const find = (name: string) => screen.findByRole<HTMLButtonElement>('button', { name })

it('makes one public link where there are only restricted ones, and copies it from then on', async () => {
  // Neither may be handed out again. An empty address list is still a list and not null, and the
  // other share expires.
  const shares = [share('few', { authorized_emails: [] }), share('brief', { expires_at: '2030-01-01T00:00:00Z' })]
  // Both replies work on the same `shares` array, so the refetch after a creation finds the new
  // share. `push` returns the new length, 3 here, and less 1 that is the index of the share just
  // added.
  const sentTo = fakeReplies({
    '/shares/_list': ({ meeting_id }) => answer(200, { list_data: meeting_id === 'a' ? shares : [] }),
    '/shares': () => answer(200, shares[shares.push(share('new')) - 1])
  })
  const user = userEvent.setup()
  const { rerender } = renderSignedIn(button())
  // Two presses in quick succession must lead to one creation. The press on "Copied" then has to
  // reuse the share that was found by the refetch, which is why one request is still expected at
  // the end.
  await user.dblClick(await find('Share'))
  await user.click(await find('Copied'))
  expect(await navigator.clipboard.readText()).toBe('/public/meeting/shares/new')
  expect(sentTo('/shares')).toHaveLength(1)
  // Another meeting must not inherit "Copied" from the first. Its list is empty, so the label is
  // back at "Share".
  rerender(button('b'))
  expect(await find('Share')).toBeDefined()
})

it('copies the newest of several links', async () => {
  fakeReplies({ '/shares/_list': () => answer(200, { list_data: [share('old'), share('newer', { created_at: '2026-02-01T00:00:00Z' })] }) })
  const user = userEvent.setup()
  renderSignedIn(button())
  await user.click(await find('Copy link'))
  expect(await navigator.clipboard.readText()).toBe('/public/meeting/shares/newer')
})

it('says so when no link could be made', async () => {
  fakeReplies({ '/shares/_list': () => answer(200, {}) })
  renderSignedIn(button())
  await userEvent.click(await find('Share'))
  await screen.findByText('Failed to create public link')
  // A failed creation has to leave the button usable for another try.
  expect((await find('Share')).disabled).toBe(false)
})

it('leads to the billing page when the plan forbids sharing', async () => {
  const denied = { resource_name: 'MEETING_RECORD_SHARING', access: 'denied_by_usage', next_step_actions: ['upgrade'] }
  const openExternal = vi.fn(async () => ({ success: true }))
  fakeReplies({ '/details': () => answer(200, { usage_records: { plan: [denied] } }) }, { openExternal })
  renderSignedIn(button())
  const shareButton = await find('Share')
  // The button starts out enabled, because usage details that haven't arrived forbid nothing. Only
  // the reply disables it.
  await waitFor(() => expect(shareButton.disabled).toBe(true))
  // The tooltip hangs on the span around the button, so the pointer goes to the parent and not to
  // the disabled button itself.
  await userEvent.hover(shareButton.parentElement!)
  await userEvent.click((await screen.findAllByText('Upgrade plan to share meetings'))[0]!)
  expect(openExternal).toHaveBeenCalledExactlyOnceWith('/settings/billing')
})
