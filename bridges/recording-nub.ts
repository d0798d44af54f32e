/*
 * Joins the nub's page to the main process: a snapshot can be asked for or followed, and presses,
 * drags and hovering are sent as signals without an answer.
 */
import type { RecordingNubBridge } from '#shared/channels/auxiliary-bridges.ts'
import type { BridgeShell } from '#shared/channels/bridge-shell.ts'

export const exposedAs = 'recordingNubAPI'

/** The bridge of the nub. */
export default function createRecordingNubBridge({ invoke, send, on }: BridgeShell): RecordingNubBridge {
  return {
    getSnapshot: () => invoke('recording-nub:get-snapshot'),
    onSnapshot: (callback) => on('recording-nub:snapshot', callback),
    openMeeting: () => send('recording-nub:open-meeting'),
    openKiroa: () => send('recording-nub:open-kiroa'),
    // The time is read at the press, before the message travels.
    stopRecording: () => send('recording-nub:stop-recording', Date.now()),
    createNote: () => send('recording-nub:create-note'),
    reportInteractiveRects: (rects) => send('recording-nub:report-interactive-rects', rects),
    onPointerPresence: (callback) => on('recording-nub:pointer-presence', callback),
    startDrag: () => send('recording-nub:drag-start'),
    endDrag: () => send('recording-nub:drag-end'),
    // Called with the side alone, it reports the transcript: true becomes { inside: true, surface:
    // 'transcript' }.
    setTranscriptHover: (inside, surface = 'transcript') => send('recording-nub:transcript-hover', { inside, surface }),
    videoControl: () => send('recording-nub:video-control')
  }
}
