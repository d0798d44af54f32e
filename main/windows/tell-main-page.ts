import { isDeepStrictEqual } from 'node:util'
import type { EventChannel, EventPayload } from '#shared/channels/channel-contract.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { hearMainWindow } from '../core/channels/page-calls.ts'
import { sendToPage } from '../core/channels/send-to-page.ts'
import { getMainWindow } from '../core/main-window/current-main-window.ts'
import { showMainWindow } from '../core/main-window/main-window.ts'
import { getIdentity } from '../core/session/stored-session.ts'
import { recordingService } from '../recording/recording-service.ts'

const RENDERER_READY_TIMEOUT_MS = 10_000

/** Calls back when a page that does not listen yet need not be told any more, unless the answered function is called before. */
export type Patience = (giveUp: () => void) => () => void

const forTenSeconds: Patience = (giveUp) => {
  const timer = setTimeout(giveUp, RENDERER_READY_TIMEOUT_MS)
  return () => clearTimeout(timer)
}

/**
 * Has the main window's page do something, as soon as that listens, and brings the window before the user. A page that listens already
 * hears of it first: the user may type as soon as the window is there, into what is asked for.
 */
export function tellMainPage<C extends EventChannel>(channel: C, ...payload: EventPayload<C>): Promise<void> {
  return tellMainPagePatiently(forTenSeconds, channel, ...payload)
}

export async function tellMainPagePatiently<C extends EventChannel>(
  patience: Patience,
  channel: C,
  ...payload: EventPayload<C>
): Promise<void> {
  const tell = () => sendToPage(getMainWindow(), channel, ...payload)
  const identity = getIdentity()
  const wasListening = recordingService.isRendererReady
  if (wasListening) tell()
  await showMainWindow()
  // After a start, a reload or a crash, a page is there long before it listens. It may just have taken the place of one that did.
  const isListening = recordingService.isRendererReady
  if (wasListening && isListening) return
  // Whoever signs in much later need not be who was signed out when this was asked for.
  if (!isListening) await waitForRendererReady(identity ? patience : forTenSeconds)
  // Somebody else may have signed in meanwhile, or the same user for another organisation.
  if (!identity || isDeepStrictEqual(identity, getIdentity())) tell()
}

function waitForRendererReady(patience: Patience): Promise<void> {
  return new Promise((resolve, reject) => {
    const end = (settle: () => void) => {
      stopWaiting()
      stopHearing()
      settle()
    }
    const stopWaiting = patience(() => end(() => reject(new Error('Renderer ready timeout'))))
    const stopHearing = hearMainWindow(IPC_CHANNELS.RENDERER_READY, () => end(resolve))
  })
}
