import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, ConfirmationDialog } from '#packages/ui/index.ts'
import { discardUnsavedSpeech } from './drain-final-persistence.ts'

/** Lets a user give up what was said in a meeting that is gone. Nobody else may. */
export function DiscardSpeech({ meetingId, title }: { meetingId: string; title: string }) {
  const [isAsked, setIsAsked] = useState(false)
  const discard = translate('desktop:recording.notSavedYet.discard', 'Discard')
  return (
    <>
      {' '}
      {translate('desktop:recording.notSavedYet.gone', 'The server has no such meeting any more.')}{' '}
      <Button variant="text" className="h-auto underline" onClick={() => setIsAsked(true)}>
        {discard}
      </Button>
      <ConfirmationDialog
        open={isAsked}
        title={translate('desktop:recording.notSavedYet.discardTitle', 'Discard these sentences?')}
        description={translate(
          'desktop:recording.notSavedYet.discardDescription',
          'What was said last in “{{title}}” exists only on this computer. Somebody has probably deleted the meeting.',
          { title }
        )}
        cancelLabel={translate('desktop:recording.notSavedYet.keep', 'Keep')}
        confirmLabel={discard}
        variant="destructive"
        onConfirm={() => discardUnsavedSpeech(meetingId)}
        onCancel={() => setIsAsked(false)}
      />
    </>
  )
}
