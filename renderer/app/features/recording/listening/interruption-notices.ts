/*
 * Puts up and takes down three lasting warnings about a recording: a lost transcription
 * connection, a recording broken off, and one that goes on after a break. What is shown passes
 * through one function, which first removes the other two, so the latest warning replaces the one
 * before it. The fixed ids are the state they share, and dismissing works by them alone.
 */
import { translate } from '#packages/i18n/index.ts'
import { dismissToast, toast, type ToastOptions } from '#packages/ui/index.ts'
import type { RecordingNeed } from '#shared/recording/recording-events.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { stopNativeRecording } from '../native-recording.ts'

const GAP = 'transcription-gap'
const INTERRUPTED = 'recording-interrupted'
const GOES_ON = 'recording-goes-on'

export function showTranscriptGap(): void {
  show(GAP, {
    title: translate('desktop:recording.gap.title', 'Transcription lost its connection'),
    description: translate(
      'desktop:recording.gap.description',
      'It reconnects by itself. What is said in between is missing from the transcript.'
    )
  })
}

/** What both say is true only while it records. */
export function dismissTranscriptGap(): void {
  // INTERRUPTED is left out, since that notice is about a recording that no longer runs and has to
  // outlast its end.
  for (const id of [GAP, GOES_ON]) dismissToast(id)
}

/** The way to the meeting, where it has one, is the way to resume. */
export function showRecordingInterrupted(waitsFor: RecordingNeed | null, openMeeting: (() => void) | undefined): void {
  const onClick = () => {
    dismissInterruption()
    openMeeting?.()
  }
  // Stop is offered just where something is awaited. With null and no openMeeting the notice has
  // neither button.
  show(INTERRUPTED, {
    title: translate('desktop:recording.interrupted.title', 'Recording interrupted'),
    description: explain(waitsFor),
    cancel: waitsFor ? { label: translate('desktop:recording.interrupted.stop', 'Stop'), onClick: giveUp } : undefined,
    action: openMeeting && { label: translate('desktop:recording.interrupted.view', 'View meeting'), onClick }
  })
}

/** It records again, after one of the other two. */
export function showRecordingGoesOn(): void {
  show(GOES_ON, {
    title: translate('desktop:recording.goesOn.title', 'The recording was interrupted'),
    description: translate(
      'desktop:recording.goesOn.description',
      'It goes on now. What was said in between is missing from the transcript.'
    )
  })
}

export function dismissInterruption(): void {
  for (const id of [GAP, INTERRUPTED, GOES_ON]) dismissToast(id)
}

/** One at a time. It stays until it is closed, since its user is looking at the call. */
function show(id: string, notice: ToastOptions): void {
  // Its own id is skipped, so that a repeated notice is not dismissed right before it is shown.
  for (const other of [GAP, INTERRUPTED, GOES_ON]) if (other !== id) dismissToast(other)
  // The notice is spread last, so a caller's own variant or duration would win over these.
  toast({ id, variant: 'warning', duration: Infinity, ...notice })
}

function giveUp(): void {
  detach(stopNativeRecording(), 'give up an interrupted recording')
}

function explain(waitsFor: RecordingNeed | null): string {
  switch (waitsFor) {
    case 'connection':
      return translate('desktop:recording.interrupted.connection', 'It goes on by itself when the connection is back.')
    case 'microphone':
      return translate('desktop:recording.interrupted.microphone', 'It goes on by itself when a microphone is back.')
    case 'sign-in':
      return translate('desktop:recording.interrupted.signIn', 'Your sign-in had expired. It goes on by itself in a moment.')
    // Nothing is awaited here, so the text asks the user to resume instead of promising that it
    // goes on by itself.
    case null:
      return translate('desktop:recording.interrupted.description', 'The transcript so far is kept. Resume to keep recording.')
  }
}
