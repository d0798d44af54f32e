import type { EventChannel, EventPayload } from '#shared/channels/channel-contract.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { hearMainWindow } from '../core/channels/page-calls.ts'
import { sendToPage } from '../core/channels/send-to-page.ts'
import { getMainWindow } from '../core/main-window/current-main-window.ts'
import { showMainWindow } from '../core/main-window/main-window.ts'
import { recordingService } from '../recording/recording-service.ts'

const RENDERER_READY_TIMEOUT_MS = 10_000

/** Brings the main window before the user and has its page do something, as soon as that listens. */
export async function tellMainPage<C extends EventChannel>(channel: C, ...payload: EventPayload<C>): Promise<void> {
  await showListeningMainWindow()
  sendToPage(getMainWindow(), channel, ...payload)
}

/** Settles when the main window is in front and its page listens. After a start, a reload or a crash, a page is there long before it does. */
export async function showListeningMainWindow(): Promise<void> {
  await showMainWindow()
  if (!recordingService.isRendererReady) await waitForRendererReady()
}

function waitForRendererReady(): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      stopHearing()
      reject(new Error('Renderer ready timeout'))
    }, RENDERER_READY_TIMEOUT_MS)
    const stopHearing = hearMainWindow(IPC_CHANNELS.RENDERER_READY, () => {
      clearTimeout(timer)
      stopHearing()
      resolve()
    })
  })
}
