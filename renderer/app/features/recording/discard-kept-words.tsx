/*
 * Shows a discard button for an interrupted recording. A press discards the words first, waits
 * until the recording store no longer has an interruption for that meeting, and then ends the
 * session that was left behind.
 */
import type { ComponentProps } from 'react'
import type { Button } from '#packages/ui/index.ts'
import type { RecordingInterruption } from '#shared/recording/recording-events.ts'
import { detach } from '../../base/error-reporting/detach.ts'
import { useCurrentUser } from '../../base/session/session-provider.tsx'
import { titleOrFallback } from '../meeting-records/title-or-fallback.ts'
import { endLeftSession } from './ending/end-left-session.ts'
import { DiscardButton } from './saving/discard-speech.tsx'
import { discardRecording } from './starting/presses.ts'
import { interruptionOf } from './state/native-capture.ts'
import { useRecordingStore } from './state/recording-store.ts'
import { until } from './state/until.ts'

/**
 * The meeting id can be missing; the button then shows, but a press does nothing.
 */
type DiscardKeptWordsProps = Pick<RecordingInterruption, 'meetingId' | 'meetingTitle'> & Pick<ComponentProps<typeof Button>, 'size'>

/** Lets the user give up what was said for a recording and is not written down yet. */
export function DiscardKeptWords({ meetingId, meetingTitle, size }: DiscardKeptWordsProps) {
  const { id: userId } = useCurrentUser()
  return (
    <DiscardButton
      data-leaves-keyboard
      variant="outline"
      size={size}
      title={titleOrFallback(meetingTitle)}
      onDiscard={() => meetingId && discardWords(meetingId, userId)}
    />
  )
}

function discardWords(meetingId: string, userId: string): void {
  // The order matters: ending the session first saves what is still unsaved, so it must not begin
  // while the words are being discarded.
  discardRecording(meetingId)
  const isGone = until(useRecordingStore, (recording) => !interruptionOf(meetingId, recording))
  // Nothing waits for this, as ending the session is tried again until the backend answers.
  detach(
    isGone.then(() => endLeftSession(meetingId, userId)),
    'end the session of what was discarded'
  )
}
