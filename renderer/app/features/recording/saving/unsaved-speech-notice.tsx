/*
 * A single lasting warning toast tells which sentences are still unsaved, and goes away by itself.
 * Two parts read the same store: a subscription outside React dismisses the toast once the map of
 * unsaved sentences is empty, and the toast's content re-renders from that map, so its counts
 * change without a new toast. The content groups sentences by meeting, offers to discard a group
 * only where waiting looks hopeless, and closes with one outlook for all of them.
 */
import { translate, translatePlural } from '#packages/i18n/index.ts'
import { dismissToast, toast } from '#packages/ui/index.ts'
import { isMeetingPropagationNotFound } from '../../meeting-records/fresh-meeting.ts'
import { titleOrFallback } from '../../meeting-records/title-or-fallback.ts'
import { useMeeting } from '../../meeting-records/use-meeting.ts'
import { useRecordingWorkStore, type UnsavedFinal } from '../state/recording-work-store.ts'
import { DiscardSpeech } from './discard-speech.tsx'

const TOAST_ID = 'speech-not-saved-yet'
/**
 * 30 days in milliseconds, 2,592,000,000.
 */
const LONG_MS = 30 * 24 * 60 * 60_000

/**
 * Ends the current subscription. It lives at module level so that a later call can replace the
 * watcher of an earlier one.
 */
let stopWatching: (() => void) | undefined

/** Tells of the sentences that the backend doesn't have, and keeps up with them until none is left. */
export function showUnsavedSpeech(): void {
  stopWatching?.()
  // The listener runs on changes after this call, not at once, so something should be unsaved when
  // the toast is shown.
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
  // The selector returns the map itself and the array is built outside it, since a fresh array
  // from the selector would look like a change each time.
  const unsaved = [...useRecordingWorkStore(({ unsavedFinals }) => unsavedFinals).values()]
  // Sentences of m1, m2 and m1 give two paragraphs, counting 2 and 1. A null meeting id makes a
  // group of its own.
  const meetingIds = new Set(unsaved.map(({ final }) => final.origin.meetingId))
  return (
    <>
      {[...meetingIds].map((meetingId) => (
        <WaitingSentences
          key={meetingId}
          meetingId={meetingId}
          sentences={unsaved.filter(({ final }) => final.origin.meetingId === meetingId)}
        />
      ))}
      <p>{prospectOf(unsaved)}</p>
    </>
  )
}

function WaitingSentences({ meetingId, sentences }: { meetingId: string | null; sentences: readonly UnsavedFinal[] }) {
  const { meeting, error } = useMeeting(meetingId)
  // The backend may not be there to be asked.
  const title = titleOrFallback(meeting?.title ?? sentences[0]?.final.origin.meetingTitle)
  const english = { one: '{{count}} sentence of “{{title}}” is waiting.', other: '{{count}} sentences of “{{title}}” are waiting.' }
  // A missing meeting is reason enough; otherwise each sentence must be long refused, so one
  // recent sentence withholds the button. The result is false when neither holds.
  const hopelessness = isMeetingPropagationNotFound(error)
    ? translate('desktop:recording.notSavedYet.gone', 'The server has no such meeting any more.')
    : sentences.every(isRefusedForLong) &&
      translate('desktop:recording.notSavedYet.refusedForLong', 'The server has not accepted it for more than 30 days.')
  return (
    <p>
      {translatePlural('desktop:recording.notSavedYet.waiting', sentences.length, english, { title })}
      {meetingId && hopelessness && <DiscardSpeech meetingId={meetingId} title={title} reason={hopelessness} />}
    </p>
  )
}

function isRefusedForLong({ final, failure }: UnsavedFinal): boolean {
  // Age counts from the origin's start. A refused sentence from 31 days ago qualifies; one that
  // failed otherwise does not, however old.
  return failure === 'refused' && Date.now() - final.origin.startedAt > LONG_MS
}

/** What becomes of them. It promises no more than holds. */
function prospectOf(unsaved: readonly UnsavedFinal[]): string {
  // The gravest case comes first: one sentence that is only in memory decides the text, even if
  // ten others are on disk.
  if (unsaved.some(({ final }) => !final.origin.isOnDisk))
    return translate(
      'desktop:recording.notSavedYet.inMemory',
      'This computer could not store all of it, perhaps because its disk is full. Keep Kiroa open until it is saved.'
    )
  if (unsaved.some(({ failure }) => failure === 'refused'))
    return translate(
      'desktop:recording.notSavedYet.refused',
      'The server does not accept it at the moment. It is safe on this computer, and Kiroa keeps trying.'
    )
  return translate('desktop:recording.notSavedYet.description', 'It is safe on this computer and will be saved as soon as possible.')
}
