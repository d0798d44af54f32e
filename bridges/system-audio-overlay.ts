/*
 * Tells the main process that the panel is ready, dismissed or dragged, and hands it the app's
 * icon.
 */
import type { SystemAudioOverlayBridge } from '#shared/channels/auxiliary-bridges.ts'
import type { BridgeShell } from '#shared/channels/bridge-shell.ts'

export const exposedAs = 'systemAudioOverlay'

/** The bridge of the panel over System Settings. */
export default function createSystemAudioOverlayBridge({ send, on }: BridgeShell): SystemAudioOverlayBridge {
  return {
    ready: () => send('system-audio-overlay:ready'),
    onAppIcon: (listener) =>
      on('system-audio-overlay:app-icon', (icon) => {
        // Anything but a string that begins as a PNG data address is dropped without a word, so
        // the listener may not be called.
        if (typeof icon === 'string' && icon.startsWith('data:image/png;base64,')) listener(icon)
      }),
    dismiss: () => send('system-audio-overlay:dismiss'),
    startDrag: () => send('system-audio-overlay:start-drag')
  }
}
