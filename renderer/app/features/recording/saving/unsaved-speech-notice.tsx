import { translate, translatePlural } from '#packages/i18n/index.ts'
import { dismissToast, toast } from '#packages/ui/index.ts'
import { isMeetingPropagationNotFound } from '../../meeting-records/fresh-meeting.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { useMeeting } from '../../meeting-records/use-meeting.ts'
import { useRecordingWorkStore, type UnsavedFinal } from '../state/recording-work-store.ts'
import { DiscardSpeech } from './discard-speech.tsx'

const TOAST_ID = 'speech-not-saved-yet'

let stopWatching: (() => void) | undefined

/** Tells of the sentences that the backend doesn't have, and keeps up with them until none is left. */
export function showUnsavedSpeech(): void {
  stopWatching?.()
  stopWatching = useRecordingWorkStore.subscribe(({ unsavedFinals }) => {
    if (unsavedFinals.size > 0) return
    stopWatching?.()
    dismissToast(TOAST_ID)
  })
  toast({
    id: TOAST_ID,
    variant: 'warning',
    duration: Infinity,
    title: translate('desktop:recording.notSavedYet.title', 'Part of the transcript is not saved yet'),
    description: <UnsavedSpeech />
  })
}

function UnsavedSpeech() {
  const unsaved = [...useRecordingWorkStore(({ unsavedFinals }) => unsavedFinals).values()]
  const origins = unsaved.map(({ final }) => final.origin)
  const titles = new Map(origins.map(({ meetingId, meetingTitle }) => [meetingId, meetingTitle]))
  return (
    <>
      {[...titles].map(([meetingId, knownTitle]) => (
        <WaitingSentences
          key={meetingId}
          meetingId={meetingId}
          knownTitle={knownTitle}
          count={origins.filter((origin) => origin.meetingId === meetingId).length}
        />
      ))}
      <p>{prospectOf(unsaved)}</p>
    </>
  )
}

interface WaitingSentencesProps {
  meetingId: string | null
  /** For when the backend cannot be asked. */
  knownTitle: string | null
  count: number
}

function WaitingSentences({ meetingId, knownTitle, count }: WaitingSentencesProps) {
  const { meeting, error } = useMeeting(meetingId)
  const title = titleOrFallback(meeting?.title ?? knownTitle)
  const english = { one: '{{count}} sentence of “{{title}}” is waiting.', other: '{{count}} sentences of “{{title}}” are waiting.' }
  return (
    <p>
      {translatePlural('desktop:recording.notSavedYet.waiting', count, english, { title })}
      {meetingId && !meeting && isMeetingPropagationNotFound(error) && <DiscardSpeech meetingId={meetingId} title={title} />}
    </p>
  )
}

/** What becomes of them. It promises no more than holds. */
function prospectOf(unsaved: readonly UnsavedFinal[]): string {
  if (unsaved.some(({ final }) => !final.origin.isOnDisk))
    return translate(
      'desktop:recording.notSavedYet.inMemory',
      'This computer could not store all of it, perhaps because its disk is full. Keep Kiroa open until it is saved.'
    )
  if (unsaved.some(({ isRefused }) => isRefused))
    return translate(
      'desktop:recording.notSavedYet.refused',
      'The server does not accept it at the moment. It is safe on this computer, and Kiroa keeps trying.'
    )
  return translate('desktop:recording.notSavedYet.description', 'It is safe on this computer and will be saved as soon as possible.')
}
