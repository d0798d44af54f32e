/*
 * Drives `UpdateListener` through a fake desktop bridge and looks for its notice in a mounted
 * `Toaster`. Updater events or mocked answers go in, changes of the recording store withdraw the
 * notice or let it return, and localStorage carries the shown version from one mount to the next.
 */
import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { dismissToast, Toaster } from '#packages/ui/index.ts'
import { useRecordingStore } from '../recording/state/recording-store.ts'
import { fakeDesktopBridge } from '../../base/testing/fake-desktop-bridge.ts'
import { UpdateListener } from './update-listener.tsx'

let main: ReturnType<typeof fakeDesktopBridge>

// The store and localStorage outlive a test, so a recording or a version left by one could keep
// the notice away in the next.
beforeEach(() => {
  main = fakeDesktopBridge()
  localStorage.clear()
  useRecordingStore.setState({ status: 'idle', isReconnecting: false })
})
afterEach(cleanup)

const isShown = () => screen.queryByText('Update ready') !== null
const settle = () => act(() => new Promise((resolve) => setTimeout(resolve, 50)))

async function start() {
  render(
    <>
      <UpdateListener />
      <Toaster />
    </>
  )
  await settle()
}

it('offers each version once, and never during a recording', async () => {
  await start()
  act(() => main.update.downloaded.send({ version: '1.2.0' }))
  await waitFor(() => expect(isShown()).toBe(true))
  act(() => useRecordingStore.setState({ isReconnecting: true }))
  await waitFor(() => expect(isShown()).toBe(false))
  // 1.2.0 is already stored as shown by now, so it is the listener's `offered` ref that brings the
  // notice back.
  act(() => useRecordingStore.setState({ isReconnecting: false }))
  await waitFor(() => expect(isShown()).toBe(true))

  act(() => screen.getByLabelText(/close/i).click())
  await waitFor(() => expect(isShown()).toBe(false))
  act(() => useRecordingStore.setState({ status: 'recording' }))
  act(() => useRecordingStore.setState({ status: 'idle' }))
  // Closing emptied `offered`, and the stored 1.2.0 bars a new offer. Without this pause the check
  // could pass before a late notice appears.
  await settle()
  await waitFor(() => expect(isShown()).toBe(false))
})

it('comes back after a recording that could not start', async () => {
  await start()
  act(() => main.update.downloaded.send({ version: '1.2.0' }))
  await waitFor(() => expect(isShown()).toBe(true))
  // The pauses vary how long the notice is withdrawn before the same id is shown again.
  for (const pauseMs of [0, 60, 150]) {
    act(() => useRecordingStore.setState({ status: 'recording' }))
    await act(() => new Promise((resolve) => setTimeout(resolve, pauseMs)))
    act(() => useRecordingStore.setState({ status: 'idle' }))
    await act(() => new Promise((resolve) => setTimeout(resolve, 500)))
    expect(isShown()).toBe(true)
  }
  act(() => useRecordingStore.setState({ status: 'recording' }))
  await waitFor(() => expect(isShown()).toBe(false))
})

it('waits for the channel, and knows after a restart what it has shown', async () => {
  let name = (_channel: 'latest') => {}
  // The promise stays open until the test calls `name`, so 'ready' and 1.3.0 are known while the
  // channel is still undefined.
  main.update.bridge.getChannel.mockReturnValue(new Promise((resolve) => (name = resolve)))
  main.update.bridge.getStatus.mockResolvedValue('ready')
  main.update.bridge.getAvailableVersion.mockResolvedValue('1.3.0')
  await start()
  await waitFor(() => expect(isShown()).toBe(false))
  await act(async () => name('latest'))
  await waitFor(() => expect(isShown()).toBe(true))
  act(() => screen.getByText('Restart').click())
  expect(main.update.bridge.install).toHaveBeenCalledOnce()

  // A real restart forgets the toasts.
  act(() => dismissToast('kiroa-desktop-update-ready'))
  await waitFor(() => expect(isShown()).toBe(false))
  cleanup()
  // The new mount starts with an empty ref, but 1.3.0 is still in localStorage.
  await start()
  await waitFor(() => expect(isShown()).toBe(false))
})
