/*
 * Lets the source picker's page ask for its state, follow it and send back what was chosen.
 * Refreshing and choosing return no result; new state arrives through onState, or by asking again
 * with getState.
 */
import type { SourcePickerBridge } from '#shared/channels/auxiliary-bridges.ts'
import type { BridgeShell } from '#shared/channels/bridge-shell.ts'

export const exposedAs = 'recordingNubSourcePickerAPI'

/** The bridge of the source picker beside the nub. */
export default function createSourcePickerBridge({ invoke, send, on }: BridgeShell): SourcePickerBridge {
  return {
    getState: () => invoke('recording-nub:source-picker-get-state'),
    onState: (callback) => on('recording-nub:source-picker-state', callback),
    refresh: () => send('recording-nub:source-picker-refresh'),
    choose: (sourceId) => send('recording-nub:source-picker-choose', { sourceId }),
    close: () => send('recording-nub:source-picker-close'),
    openSettings: () => send('recording-nub:source-picker-open-settings')
  }
}
