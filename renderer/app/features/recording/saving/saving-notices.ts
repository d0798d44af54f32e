/*
 * Shows two lasting warnings about speech that is not saved: one that it is delayed, one that the
 * server refused it. Neither goes away by itself, because both have an infinite duration. Showing
 * and dismissing the delay notice must use the same id, or it would stay up after the delay has
 * passed.
 */
import { translate } from '#packages/i18n/index.ts'
import { dismissToast, toast } from '#packages/ui/index.ts'

const DELAYED_TOAST_ID = 'speech-not-saved-yet'

export function showSpeechDelayed(): void {
  toast({
    id: DELAYED_TOAST_ID,
    variant: 'warning',
    duration: Infinity,
    title: translate('desktop:recording.notSavedYet.title', 'Part of the transcript is not saved yet'),
    description: translate(
      'desktop:recording.notSavedYet.description',
      'It is safe on this computer and will be saved as soon as possible.'
    )
  })
}

export function dismissSpeechDelayed(): void {
  dismissToast(DELAYED_TOAST_ID)
}

export function showSpeechRefused(): void {
  toast({
    id: 'speech-refused',
    variant: 'warning',
    duration: Infinity,
    title: translate('desktop:recording.refused.title', 'Part of a transcript could not be saved'),
    description: translate('desktop:recording.refused.description', 'The server did not accept it. Its meeting may have been deleted.')
  })
}
