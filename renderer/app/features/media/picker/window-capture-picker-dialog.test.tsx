import { screen, waitFor } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { beforeEach, expect, it, vi } from 'vitest'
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
  fake.api.listWindows.mockResolvedValue([SOURCE, MAIL, SCREEN])
  controller = createMeetingMediaPocController({ api: fake.api as never })
})

function open() {
  const onOpenChange = vi.fn()
  renderSignedIn(<WindowCapturePickerDialog meetingId="m1" controller={controller} open onOpenChange={onOpenChange} />)
  return onOpenChange
}
const press = async (name: string | RegExp, role = 'button') => userEvent.click(await screen.findByRole(role, { name }))
const chosen = () => screen.queryByRole('radio', { checked: true })?.querySelector('[title]')?.textContent

it('keeps a choice for each kind while its source is there, and starts with it', async () => {
  const onOpenChange = open()
  await press(/Prices/, 'radio')
  await userEvent.keyboard('{ArrowLeft}x')
  expect([chosen(), document.activeElement?.id]).toEqual(['Mail', 'meeting-window-option-window:2:0'])
  await press('Full screen')
  await press(/1920 × 1080/, 'radio')
  await press('Window')
  expect(chosen()).toBe('Mail')

  fake.api.listWindows.mockResolvedValueOnce([SOURCE, SCREEN])
  await press('Refresh')
  await press('Refresh')
  await screen.findByRole('radio', { name: /Mail/ })
  expect([chosen(), screen.getByRole<HTMLButtonElement>('button', { name: 'Start recording' }).disabled]).toEqual([undefined, true])
  await press('Full screen')
  await press('Start recording')
  await waitFor(() => expect(onOpenChange).toHaveBeenCalledWith(false))
  expect(fake.api.start).toHaveBeenCalledWith(expect.objectContaining({ sourceId: SCREEN.id, meetingId: 'm1' }))
})

it('offers to ask for the permission, and lists again after that', async () => {
  vi.stubGlobal('desktopBridge', { settings: { requestScreenCapturePermission: async () => {} } })
  fake.api.listWindows.mockRejectedValueOnce(new Error('Screen recording permission was denied.'))
  open()
  await screen.findByText(/^No windows are available/)
  await press('Allow screen recording')
  await screen.findByRole('radiogroup', { name: 'Available windows' })
  expect(screen.queryByRole('alert')).toBeNull()
})

it('still says why the last capture failed once the sources are listed', async () => {
  fake.api.start.mockRejectedValue(new Error('capture already active'))
  await controller.refreshWindows()
  await controller.start(SOURCE.id, 'm1')
  open()
  await waitFor(() => expect(controller.getState().error).toBeNull())
  expect(screen.getByRole('alert').textContent).toMatch(/^Video recording could not start/)
})
