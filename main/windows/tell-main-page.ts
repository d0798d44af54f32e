import { isDeepStrictEqual } from 'node:util'
import type { EventChannel, EventPayload } from '#shared/channels/channel-contract.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { hearMainWindow } from '../core/channels/page-calls.ts'
import { sendToPage } from '../core/channels/send-to-page.ts'
import { getMainWindow } from '../core/main-window/current-main-window.ts'
import { showMainWindow } from '../core/main-window/main-window.ts'
import { getIdentity } from '../core/session/stored-session.ts'
import { calls } from '../meetings/call/calls.ts'
import { recordingService } from '../recording/recording-service.ts'

const RENDERER_READY_TIMEOUT_MS = 10_000
/** Started without a connection, the page first asks its user to sign in again. The call of which notes are wanted goes on meanwhile. */
const NOTICE_TIMEOUT_MS = 5 * 60_000

/**
 * Has the main window's page do something, as soon as that listens, and brings the window before the user. A page that listens already
 * hears of it first: the user may type as soon as the window is there, into what is asked for.
 */
export async function tellMainPage<C extends EventChannel>(channel: C, ...payload: EventPayload<C>): Promise<void> {
  const tell = () => sendToPage(getMainWindow(), channel, ...payload)
  const isNotice = channel === IPC_CHANNELS.NOTIFICATION_CLICKED
  const identity = getIdentity()
  const call = isNotice ? calls.current : undefined
  const wasListening = recordingService.isRendererReady
  if (wasListening) tell()
  await showMainWindow()
  // After a start, a reload or a crash, a page is there long before it listens. It may just have taken the place of one that did.
  const isListening = recordingService.isRendererReady
  if (wasListening && isListening) return
  if (!isListening) {
    // Nobody else looks at the calls while nobody is signed in.
    const stopFollowing = calls.follow(() => {})
    await waitForRendererReady(isNotice ? NOTICE_TIMEOUT_MS : RENDERER_READY_TIMEOUT_MS).finally(stopFollowing)
  }
  // Notes of a call that is over would be those of the next one. A call that the user has left for a meeting was not meant.
  if (call?.isOver && !call.leavingUntil) return
  // Somebody else may have signed in meanwhile, or the same user for another organisation.
  if (!identity || isDeepStrictEqual(identity, getIdentity())) tell()
}

function waitForRendererReady(limitMs: number): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => {
      stopHearing()
      reject(new Error('Renderer ready timeout'))
    }, limitMs)
    const stopHearing = hearMainWindow(IPC_CHANNELS.RENDERER_READY, () => {
      clearTimeout(timer)
      stopHearing()
      resolve()
    })
  })
}
