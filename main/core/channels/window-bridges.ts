import type { BridgeScript } from '#native/shell/page-scripts.ts'
import { isOpenTo } from '#shared/channels/window-channels.ts'

/** What the main window's page may call. */
export const mainWindowBridge: BridgeScript = { name: 'main-window', mayUse: (channel) => isOpenTo('main', channel) }
