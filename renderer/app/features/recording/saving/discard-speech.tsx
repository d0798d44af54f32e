import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, ConfirmationDialog } from '#packages/ui/index.ts'
import { discardUnsavedSpeech } from './unsaved-speech.ts'

export const DISCARD = translate('desktop:recording.notSavedYet.discard', 'Discard')

interface DiscardSpeechProps {
  meetingId: string
  title: string
  /** Why the backend is not going to take it. */
  reason: string
}

/** Lets a user give up what was said in a meeting. Nobody else may. */
export function DiscardSpeech({ meetingId, title, reason }: DiscardSpeechProps) {
  const [isAsked, setIsAsked] = useState(false)
  return (
    <>
      {' '}
      {reason}{' '}
      <Button variant="text" className="h-auto underline" onClick={() => setIsAsked(true)}>
        {DISCARD}
      </Button>
      <DiscardQuestion title={title} isAsked={isAsked} setIsAsked={setIsAsked} onDiscard={() => discardUnsavedSpeech(meetingId)} />
    </>
  )
}

interface DiscardQuestionProps {
  title: string
  isAsked: boolean
  setIsAsked: (isAsked: boolean) => void
  onDiscard: () => void
}

export function DiscardQuestion({ title, isAsked, setIsAsked, onDiscard }: DiscardQuestionProps) {
  return (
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
  )
}
