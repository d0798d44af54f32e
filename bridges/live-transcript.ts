/*
 * Connects the live transcript's page to the main process. The state can be asked for with
 * getState or followed with onState, whose return value is what the shell's on gives back; the
 * remaining members send a bare signal and get no answer.
 */
import type { LiveTranscriptBridge } from '#shared/channels/auxiliary-bridges.ts'
import type { BridgeShell } from '#shared/channels/bridge-shell.ts'

export const exposedAs = 'recordingNubTranscriptAPI'

/** The bridge of the live transcript beside the nub. */
export default function createLiveTranscriptBridge({ invoke, send, on }: BridgeShell): LiveTranscriptBridge {
  return {
    getState: () => invoke('recording-nub:transcript-get-state'),
    onState: (callback) => on('recording-nub:transcript-state', callback),
    close: () => send('recording-nub:transcript-close'),
    allowAccessibility: () => send('recording-nub:transcript-allow-accessibility'),
    dismissSpeakerNamesPrompt: () => send('recording-nub:transcript-dismiss-speaker-names'),
    openMeeting: () => send('recording-nub:transcript-open-meeting')
  }
}
