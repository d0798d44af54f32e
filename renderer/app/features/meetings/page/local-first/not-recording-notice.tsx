import { translate } from '#packages/i18n/index.ts'
import { NoteAlert } from '../../../notes/editing/note-alert.tsx'
import { DiscardKeptWords } from '../../../recording/discard-kept-words.tsx'
import { describeInterruption, SLOW_START } from '../../../recording/interruption-notices.ts'
import type { Provisioning } from './use-provisioning.ts'

/** Says why a new note is not being recorded, for as long as that is so. */
export function NotRecordingNotice({ isWaitingForBackend, keptWords, hasFailed, retry }: Provisioning) {
  if (isWaitingForBackend) return <NoteAlert variant="warning" {...SLOW_START} />
  if (!hasFailed && !keptWords) return null
  const text = keptWords
    ? describeInterruption(keptWords)
    : {
        title: translate('desktop:meeting.noMeeting', 'Nothing is being recorded'),
        description: translate('desktop:meeting.noMeetingDetail', 'This note has no meeting yet, and is only on this device.')
      }
  return (
    <NoteAlert variant="warning" {...text} actionLabel={translate('desktop:meeting.startFromNote', 'Start meeting')} onAction={retry}>
      {keptWords && <DiscardKeptWords {...keptWords} size="xs" />}
    </NoteAlert>
  )
}
