/*
 * Offers to throw away the unsaved sentences of a meeting, behind a confirmation. The button opens
 * the dialog, and its confirmation calls onDiscard, which DiscardSpeech ties to the meeting's id.
 * DiscardButton knows nothing of meetings beyond the title, so it can serve other callers.
 */
import { useState, type ComponentProps } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, ConfirmationDialog } from '#packages/ui/index.ts'
import { discardUnsavedSpeech } from './unsaved-speech.ts'

/**
 * Translated once, when the module loads, and used for the button as well as for the dialog's
 * confirmation.
 */
const DISCARD = translate('desktop:recording.notSavedYet.discard', 'Discard')

interface DiscardSpeechProps {
  meetingId: string
  title: string
  /** Why the backend is not going to take it. */
  reason: string
}

/** Lets a user give up what was said in a meeting. Nobody else may. */
export function DiscardSpeech({ meetingId, title, reason }: DiscardSpeechProps) {
  // The explicit blank sets the reason apart from text before it, as JSX drops white space at line
  // breaks.
  return (
    <>
      {' '}
      {reason} <DiscardButton variant="text" className="h-auto underline" title={title} onDiscard={() => discardUnsavedSpeech(meetingId)} />
    </>
  )
}

/**
 * onClick is left out because the click is needed to open the dialog.
 */
interface DiscardButtonProps extends Omit<ComponentProps<typeof Button>, 'onClick'> {
  /** The meeting's. */
  title: string
  onDiscard: () => void
}

/** Asks before it does so. */
export function DiscardButton({ title, onDiscard, ...button }: DiscardButtonProps) {
  const [isAsked, setIsAsked] = useState(false)
  return (
    <>
      <Button {...button} onClick={() => setIsAsked(true)}>
        {DISCARD}
      </Button>
      <ConfirmationDialog
        open={isAsked}
        title={translate('desktop:recording.notSavedYet.discardTitle', 'Discard these sentences?')}
        description={translate(
          'desktop:recording.notSavedYet.discardDescription',
          'What was said last in “{{title}}” exists only on this computer.',
          { title }
        )}
        cancelLabel={translate('desktop:recording.notSavedYet.keep', 'Keep')}
        confirmLabel={DISCARD}
        variant="destructive"
        onConfirm={onDiscard}
        onCancel={() => setIsAsked(false)}
      />
    </>
  )
}
