import type { AppWindow } from '#native/shell/app-window.ts'
import type { EventChannel, EventPayload } from '#shared/channels/channel-contract.ts'

/** Posts an event to a window's page; for a window that is gone it is dropped. */
export function sendToPage<C extends EventChannel>(
  window: Pick<AppWindow, 'page' | 'isDestroyed'> | undefined,
  channel: C,
  ...payload: EventPayload<C>
): void {
  if (window && !window.isDestroyed) window.page.send(channel, ...payload)
}
