import type { BridgeScript } from '#native/shell/page-scripts.ts'
import { isOpenTo, type WindowKind } from '#shared/channels/window-channels.ts'

/** What the page of one of the small windows may call. */
export function auxiliaryBridge(kind: Exclude<WindowKind, 'main'>): BridgeScript {
  return { name: kind, mayUse: (channel) => isOpenTo(kind, channel) }
}

/** What the main window's page may call. */
export const mainWindowBridge: BridgeScript = { name: 'main-window', mayUse: (channel) => isOpenTo('main', channel) }
