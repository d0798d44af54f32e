/*
 * Chooses among three warnings about a new note's recording: a start that is held up while the
 * user is still being heard, words kept from a recording that is over, and a start that failed
 * with nothing kept. The last two offer to start the meeting; the first has no button.
 */
import { translate } from '#packages/i18n/index.ts'
import { isHeardMeanwhile } from '#shared/recording/recording-events.ts'
import { useHasLasted } from '../../../../base/time/use-has-lasted.ts'
import { NoteAlert } from '../../../notes/editing/note-alert.tsx'
import { DiscardKeptWords } from '../../../recording/discard-kept-words.tsx'
import { describeInterruption, PATIENCE_MS } from '../../../recording/interruption-notices.ts'
import type { Provisioning } from './use-provisioning.ts'

const NOTHING_RECORDED = {
  title: translate('desktop:meeting.noMeeting', 'Nothing is being recorded'),
  description: translate('desktop:meeting.noMeetingDetail', 'This note has no meeting yet, and is only on this device.')
}

/** Says why nothing of a new note's recording is written down, for as long as that is so. */
export function NotRecordingNotice({ interruption, hasFailed, retry }: Provisioning) {
  const isHeard = interruption !== undefined && isHeardMeanwhile(interruption)
  // A short delay raises no alarm: the warning waits until this has lasted for PATIENCE_MS. The
  // hook must stay above the early return.
  const isHeldUp = useHasLasted(isHeard, PATIENCE_MS)
  const keptWords = interruption?.isOver ? interruption : undefined
  if (!hasFailed && !keptWords && !isHeard) return null
  // Both conditions imply an interruption, which is why it can be asserted here. A plain failure
  // has none to describe and gets the general text.
  const text = keptWords || isHeard ? describeInterruption(interruption!) : NOTHING_RECORDED
  // The backend may still answer.
  if (isHeard) return isHeldUp && <NoteAlert variant="warning" {...text} />
  return (
    <NoteAlert variant="warning" {...text} actionLabel={translate('desktop:meeting.startFromNote', 'Start meeting')} onAction={retry}>
      {keptWords && <DiscardKeptWords {...keptWords} size="xs" />}
    </NoteAlert>
  )
}
