/*
 * Drives the picker as a user would, by role and accessible name, with a controller that runs on a
 * fake capture API. Each test starts with its own fake and controller, so no list, error or choice
 * carries over. The usual list has two windows and one screen; a test that needs a late, short or
 * failed listing overrides a single call, and the calls after it get the usual list again. What
 * the dialog did is then read from the page, the controller's state and the calls to
 * `onOpenChange`.
 */
import { screen, waitFor } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { useState } from 'react'
import { beforeEach, expect, it, vi } from 'vitest'
import type { MeetingMediaSource } from '#shared/media/capture-source.ts'
import { later } from '../../../base/testing/later.ts'
import { renderSignedIn } from '../../../base/testing/signed-in-page.tsx'
import { createMeetingMediaPocController, type MeetingMediaController } from '../capture/meeting-media-controller.ts'
import { fakeCapture, SOURCE } from '../testing/fake-capture.ts'
import { WindowCapturePickerDialog } from './window-capture-picker-dialog.tsx'

const MAIL = { ...SOURCE, id: 'window:2:0', name: 'Mail' }
const SCREEN = { ...SOURCE, id: 'screen:0:0', kind: 'screen', name: 'Left', resolution: { width: 1920, height: 1080 } } as const

let fake: ReturnType<typeof fakeCapture>
let controller: MeetingMediaController

beforeEach(() => {
  fake = fakeCapture()
  // This answer stands for each later call too, while a `...Once` answer in a test is used up
  // first.
  fake.api.listWindows.mockResolvedValue([SOURCE, MAIL, SCREEN])
  controller = createMeetingMediaPocController({ api: fake.api as never })
})

function open() {
  const onOpenChange = vi.fn()
  renderSignedIn(<WindowCapturePickerDialog meetingId="m1" controller={controller} open onOpenChange={onOpenChange} />)
  return onOpenChange
}
/**
 * Waits for the element to appear, so a test can press an option before its listing has come.
 */
const press = async (name: string | RegExp, role = 'button') => userEvent.click(await screen.findByRole(role, { name }))
/**
 * Reads the name from the titled element within the checked radio, and gives undefined when none
 * is checked.
 */
const chosen = () => screen.queryByRole('radio', { checked: true })?.querySelector('[title]')?.textContent

// The windows stand as Prices, Mail. End goes to Mail, ArrowDown wraps round to Prices, and
// ArrowRight with Home goes to Mail and back to Prices.
it('keeps a choice for each kind while its source is there, and starts with it', async () => {
  const onOpenChange = open()
  await press(/Prices/, 'radio')
  for (const [keys, name] of [
    ['{End}', 'Mail'],
    ['{ArrowDown}', 'Prices'],
    ['{ArrowRight}{Home}', 'Prices']
  ] as const) {
    await userEvent.keyboard(keys)
    expect(chosen()).toBe(name)
  }
  // ArrowLeft wraps from the first window to the last. The letter after it must neither change the
  // choice nor take the focus from the option.
  await userEvent.keyboard('{ArrowLeft}x')
  expect([chosen(), document.activeElement?.id]).toEqual(['Mail', 'meeting-window-option-window:2:0'])
  await press('Full screen')
  await press(/1920 × 1080/, 'radio')
  await press('Window')
  expect(chosen()).toBe('Mail')

  const listed = later<MeetingMediaSource[]>()
  // Holds one listing open, to show that the choice stays while a refresh is still on its way.
  fake.api.listWindows.mockReturnValueOnce(listed.promise)
  await press('Refresh')
  expect(chosen()).toBe('Mail')
  listed.resolve([SOURCE, SCREEN])
  await waitFor(() => expect(screen.queryByRole('radio', { name: /Mail/ })).toBeNull())
  await press('Refresh')
  await screen.findByRole('radio', { name: /Mail/ })
  // Mail is listed again but is no longer chosen, since its id was dropped when a list came
  // without it.
  expect([chosen(), screen.getByRole<HTMLButtonElement>('button', { name: 'Start recording' }).disabled]).toEqual([undefined, true])
  // The screen was in the short list as well, so its choice has survived and can be started at
  // once.
  await press('Full screen')
  await press('Start recording')
  await waitFor(() => expect(onOpenChange).toHaveBeenCalledWith(false))
  expect(fake.api.start).toHaveBeenCalledWith(expect.objectContaining({ sourceId: SCREEN.id, meetingId: 'm1' }))
})

it('says where the desktop asks, offers nothing that it cannot show, and the choice again after a "Cancel" there', async () => {
  fake.api.listWindows.mockResolvedValue([
    { ...SOURCE, portal: 'asks' },
    { ...SCREEN, resolution: undefined, portal: 'missing' }
  ])
  // Stands for a "Cancel" in the desktop's own question. It ends in the state "stopped", not
  // "error", and so leaves the dialog open.
  fake.browser.getDisplayMedia.mockRejectedValue(new DOMException('', 'AbortError'))
  const onOpenChange = open()
  await press(/Your desktop will ask which one/, 'radio')
  await press('Start recording')
  await waitFor(() => expect(controller.getState().status).toBe('stopped'))
  await press('Full screen')
  await press(/Needs xdg-desktop-portal/, 'radio')
  // The option can be pressed but does not become the choice.
  expect(chosen()).toBeUndefined()
  expect(onOpenChange).not.toHaveBeenCalled()
})

it('offers nothing of the last list, which may be a meeting old', async () => {
  await controller.refreshWindows()
  fake.api.listWindows.mockResolvedValueOnce([MAIL])
  open()
  // Asked for at once, before the new listing can answer, though the controller still holds the
  // earlier one.
  expect(screen.queryByRole('radio')).toBeNull()
  await screen.findByRole('radio', { name: /Mail/ })
  expect(screen.queryByRole('radio', { name: /Prices/ })).toBeNull()
})

it('offers to ask for the permission, and lists again after that', async () => {
  vi.stubGlobal('desktopBridge', { settings: { requestScreenCapturePermission: async () => {} } })
  // The first listing alone fails, so the one that follows the permission finds the usual sources.
  fake.api.listWindows.mockRejectedValueOnce(new Error('Screen recording permission was denied.'))
  open()
  await screen.findByText(/^No windows are available/)
  await press('Allow screen recording')
  await screen.findByRole('radiogroup', { name: 'Available windows' })
  expect(screen.queryByRole('alert')).toBeNull()
})

it('speaks of no permission where the system has none and is only slow', async () => {
  vi.stubGlobal('desktopBridge', { platform: 'win32' })
  fake.api.listWindows.mockRejectedValueOnce(new Error('Screen recording permission timed out.'))
  open()
  expect((await screen.findByRole('alert')).textContent).toBe('Your windows and screens could not be reached. Refresh and try again.')
})

it('still says why the last capture failed once the sources are listed', async () => {
  fake.api.start.mockRejectedValue(new Error('capture already active'))
  await controller.refreshWindows()
  await controller.start(SOURCE.id, 'm1')
  open()
  // The listing clears the controller's error, so the alert below must come from what the dialog
  // itself has kept.
  await waitFor(() => expect(controller.getState().error).toBeNull())
  expect(screen.getByRole('alert').textContent).toMatch(/^Video recording could not start/)
})

it('keeps the reason of a start that fails in it, for the dock and for its next opening', async () => {
  // Holds the open state for real, so that the dialog does close after the failure and can be
  // opened again.
  function Reopened() {
    const [isOpen, setIsOpen] = useState(true)
    return (
      <>
        <button onClick={() => setIsOpen(true)}>Again</button>
        <WindowCapturePickerDialog meetingId="m1" controller={controller} open={isOpen} onOpenChange={setIsOpen} />
      </>
    )
  }
  fake.browser.getDisplayMedia.mockRejectedValue(new Error('Permission denied'))
  // As in the app, where React draws each state of the controller as it comes.
  fake.api.stop.mockImplementation(() => new Promise((resolve) => setTimeout(resolve, 0, null)))
  renderSignedIn(<Reopened />)
  await press(/Prices/, 'radio')
  await press('Start recording')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  // The reason outlives the closing because no listing ran between the failed start and the close.
  expect(controller.getState().error).toMatch(/^Screen recording permission was not granted/)
  await press('Again')
  await screen.findByRole('button', { name: 'Allow screen recording' })
})
