import type { DesktopBridge } from '#shared/channels/desktop-bridge.ts'

declare global {
  interface Window {
    /** The page's only way to the main process. */
    readonly desktopBridge: DesktopBridge
  }
}
