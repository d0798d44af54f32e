import { useSyncExternalStore } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { useHasLasted } from '../../../base/time/use-has-lasted.ts'
import type { LocalNoteDraft } from '../drafts/local-note-draft.ts'
import { useDraftFacts } from '../drafts/use-draft-facts.ts'
import { NoteAlert } from './note-alert.tsx'

/** A failure that the next receipt of the room ends is not worth moving the text for. */
const SYNC_ALERT_DELAY_MS = 1000

/** Tells the user when a draft's latest words are not on the device, or cannot get to the backend. Otherwise there is nothing to see. */
export function DraftSaveAlert({ draft, onRetrySync }: { draft: LocalNoteDraft; onRetrySync?: () => void }) {
  const { meetingId, localError, provisioningError } = useDraftFacts(draft)
  const isAcknowledged = useSyncExternalStore(draft.subscribe, () => draft.sync.isAcknowledged)
  // Why a draft has no meeting is for its page to say.
  const isStuck = useHasLasted(meetingId !== null && provisioningError !== null && !isAcknowledged, SYNC_ALERT_DELAY_MS)

  if (localError) {
    // What the system says of a disk goes on with calls and paths.
    const [reason = ''] = localError.split(', ')
    return (
      <NoteAlert
        variant="destructive"
        title={translate('desktop:notes.notOnDevice.title', 'This note is not saved on this device')}
        description={translate('desktop:notes.notOnDevice.description', 'Leave it open, or copy your text. ({{reason}})', { reason })}
        onAction={() => draft.retryLocalSave()}
      />
    )
  }
  if (!isStuck) return null
  return (
    <NoteAlert
      variant="warning"
      title={translate('desktop:notes.notSynced.title', 'This note is not saved to Kiroa yet, only on this device')}
      description={provisioningError ?? undefined}
      onAction={onRetrySync}
    />
  )
}
