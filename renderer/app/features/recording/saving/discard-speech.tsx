import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import {
  AlertDialog,
  AlertDialogCancel,
  AlertDialogContent,
  AlertDialogDescription,
  AlertDialogFooter,
  AlertDialogHeader,
  AlertDialogTitle,
  Button
} from '#packages/ui/index.ts'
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
      <AlertDialog open={isAsked} onOpenChange={setIsAsked}>
        <AlertDialogContent className="max-w-md">
          <AlertDialogHeader>
            <AlertDialogTitle>{translate('desktop:recording.notSavedYet.discardTitle', 'Discard these sentences?')}</AlertDialogTitle>
            <AlertDialogDescription className="wrap-anywhere">
              {translate(
                'desktop:recording.notSavedYet.discardDescription',
                'What was said last in “{{title}}” exists only on this computer. Somebody has probably deleted the meeting.',
                { title }
              )}
            </AlertDialogDescription>
          </AlertDialogHeader>
          <AlertDialogFooter>
            <AlertDialogCancel>{translate('desktop:recording.notSavedYet.keep', 'Keep')}</AlertDialogCancel>
            <Button variant="destructive" onClick={() => discardUnsavedSpeech(meetingId)}>
              {discard}
            </Button>
          </AlertDialogFooter>
        </AlertDialogContent>
      </AlertDialog>
    </>
  )
}
