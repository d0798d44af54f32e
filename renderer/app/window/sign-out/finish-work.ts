import { translate } from '#packages/i18n/index.ts'
import { RECORDING_END_LIMIT_MS } from '#shared/recording/recording-state.ts'
import { finishVideoCapture } from '../../features/media/capture/capture-owners.ts'
import { handOverUnsentEdits } from '../../features/notes/room/open-connections.ts'
import { flushAllLocalNoteDraftSaves } from '../../features/notes/drafts/draft-registry.ts'
import { finishRecording } from '../../features/recording/ending/finish-recording.ts'
import { withTimeout } from '../../base/time/with-timeout.ts'

const NOTES_LIMIT_MS = 5000

const UNSAVED_EDITS = translate('desktop:signOut.unsavedEdits', 'Your latest note edits are not saved yet.')

/**
 * Brings what the user has under way to its end while the session still stands: the recording and its video, then the notes. Answers with
 * a sentence for what cannot be saved now and would be lost.
 */
export async function finishWork(): Promise<string[]> {
  await Promise.all([
    attempt('end the recording', finishRecording(), RECORDING_END_LIMIT_MS),
    attempt('end the video', finishVideoCapture(), RECORDING_END_LIMIT_MS)
  ])
  const [areDraftsSaved, areEditsSaved] = await Promise.all([
    attempt('save the note drafts', flushAllLocalNoteDraftSaves(), NOTES_LIMIT_MS),
    attempt('save the open notes', handOverUnsentEdits(), NOTES_LIMIT_MS)
  ])
  // A draft whose write is only slow is with the main process already.
  const areNotesSaved = areDraftsSaved !== false && areEditsSaved === true
  return areNotesSaved ? [] : [UNSAVED_EDITS]
}

async function attempt<Result>(label: string, step: Promise<Result>, limitMs: number): Promise<Result | undefined> {
  try {
    return await withTimeout(step, limitMs)
  } catch (error) {
    console.error(`Failed to ${label} before signing out:`, error)
    return undefined
  }
}
