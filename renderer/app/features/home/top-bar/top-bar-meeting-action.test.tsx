/*
 * Checks when the top bar lets a note begin or the bot be sent, by network, microphone and link.
 * Creating a meeting is mocked, so the tests look at whether and with what it was called.
 * Microphone answers come from a faked desktop bridge, and the network state from spies on the
 * browser's own properties.
 */
import { act, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { pageSettings } from '../../../base/page-settings.ts'
import { fakeReplies, renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { TopBarMeetingAction } from './top-bar-meeting-action.tsx'

/**
 * The mock below is moved above the imports, so the function it uses must be hoisted as well.
 */
const createAndNavigate = vi.hoisted(() => vi.fn(async () => {}))
// Gives no `isCreating`, which therefore counts as false in the popover.
vi.mock('../../recording/starting/use-create-adhoc-meeting.ts', () => ({ useCreateAdhocMeeting: () => ({ createAndNavigate }) }))
// The one mock serves all tests, so its calls must be cleared for the counts to hold.
afterEach(() => {
  createAndNavigate.mockClear()
  vi.restoreAllMocks()
})

const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })

function renderWithoutMicrophone(): void {
  fakeReplies({}, { settings: { getPermissionsStatus: async () => ({ microphone: 'denied' }) } })
  renderSignedIn(<TopBarMeetingAction />)
}

it('tells the keyboard, too, why there can be no new note', async () => {
  renderWithoutMicrophone()
  await waitFor(() => expect(button('New note').disabled).toBe(true))
  await userEvent.tab()
  expect((await screen.findByRole('tooltip')).textContent).toBe('Allow microphone access to start a new note.')
  // Changing the property alone tells nobody; the event on the next line makes the page read it
  // again.
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  act(() => void dispatchEvent(new Event('offline')))
  // The microphone is still denied, yet the missing network is named first.
  expect(screen.getByRole('tooltip').textContent).toBe('Connect to the internet to start a new note.')
  expect([button('New note').disabled, button('Record with bot').disabled]).toEqual([true, true])
})

it('needs no network where the backend is on this machine', () => {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  vi.spyOn(pageSettings, 'webappUrl', 'get').mockReturnValue('http://localhost:4810')
  fakeReplies({})
  renderSignedIn(<TopBarMeetingAction />)
  expect(button('New note').disabled).toBe(false)
})

it('lets a new note begin as soon as a microphone is plugged in', async () => {
  // The fake reads this variable at each call, so the later assignment changes the next answer. No
  // signal is sent, so the page has to ask again by itself within the five seconds.
  let microphone = 'unavailable'
  fakeReplies({}, { settings: { getPermissionsStatus: async () => ({ microphone }) } })
  renderSignedIn(<TopBarMeetingAction />)
  await waitFor(() => expect(button('New note').disabled).toBe(true))
  microphone = 'granted'
  await waitFor(() => expect(button('New note').disabled).toBe(false), { timeout: 5000 })
})

it('counts a press that comes before the system has told of the microphone', async () => {
  // A promise that never settles keeps the microphone's state unknown, and unknown must not
  // disable the button.
  fakeReplies({}, { settings: { getPermissionsStatus: () => new Promise(() => {}) } })
  renderSignedIn(<TopBarMeetingAction />)
  await userEvent.click(button('New note'))
  expect(createAndNavigate).toHaveBeenCalledOnce()
})

it('sends the bot to a web link and to nothing else, also without a microphone', async () => {
  renderWithoutMicrophone()
  await userEvent.click(button('Record with bot'))
  // Enter must send nothing for an ftp link. Escape then closes the popover, which empties the
  // field for the second attempt.
  await userEvent.keyboard('ftp://zoom.us/j/1{Enter}{Escape}')
  expect(createAndNavigate).not.toHaveBeenCalled()

  await userEvent.click(button('Record with bot'))
  await userEvent.keyboard(' https://zoom.us/j/1 {Enter}')
  // Exactly one call, with the spaces trimmed off.
  expect(createAndNavigate).toHaveBeenCalledExactlyOnceWith({ meetingUrl: 'https://zoom.us/j/1' })
  expect(screen.queryByRole('dialog')).toBeNull()
})
