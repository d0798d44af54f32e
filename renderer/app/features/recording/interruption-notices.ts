import { translate } from '#packages/i18n/index.ts'
import { dismissToast, generateToastId, toast, type ToastOptions } from '#packages/ui/index.ts'
import type { RecordingInterruption, RecordingNeed, WantedRecording } from '#shared/recording/recording-events.ts'
import { isLookupableMeetingId } from '../meeting-records/meeting-route-id.ts'
import { titleOrFallback } from '../meeting-records/title-or-fallback.ts'
import { draftIdOfRoute } from '../notes/drafts/draft-route.ts'
import { typeInto } from '../notes/editing/type-ahead.ts'
import { useRecordingStore } from './state/recording-store.ts'

/** By then a start or an end that does not get on wants an explanation. */
export const PATIENCE_MS = 2000

/** There is one at a time: a toast with this id takes the place of the one before. */
export const RECORDING_NOTICE_ID = 'recording-notice'

/** Whoever looks at the call first should still see it. */
const REPLACED_DURATION_MS = 10_000
/** The meetings of whose replaced recordings the user was told. */
const replaced = new Set<string>()
const replacedId = (meetingId: string) => generateToastId('recording-replaced', meetingId)

/** What is said while a start still waits for the backend is kept for the recording. */
export const SLOW_START = {
  title: translate('desktop:recording.slowStart.title', 'The recording has no connection yet'),
  description: translate('desktop:recording.slowStart.description', 'What is said is kept, and written down once the connection is back.')
}

/** The recording before can take a while to end when it has no connection. */
export const HELD_UP_START = {
  title: translate('desktop:recording.waitingStart.title', 'The last recording is still finishing'),
  description: translate('desktop:recording.waitingStart.description', 'The next one follows right after it. What is said is kept for it.')
}

/** The microphone is closed. */
const KEPT_WORDS = {
  title: translate('desktop:recording.keptWords.title', 'What was said is kept'),
  description: translate('desktop:recording.keptWords.description', 'It is written down once the connection is back.')
}

/** The backend has refused to make one. */
const WORDS_WITHOUT_MEETING = {
  title: KEPT_WORDS.title,
  description: translate('desktop:recording.keptWords.noMeeting', 'It is written down once you start a meeting from its note.')
}

const REFUSED_WORDS = {
  title: KEPT_WORDS.title,
  description: translate(
    'desktop:recording.keptWords.refused',
    'Kiroa does not take it now. Start the recording again to have it written down.'
  )
}

/** A colleague records the meeting. */
const WORDS_WITHOUT_TURN = {
  title: KEPT_WORDS.title,
  description: translate('desktop:recording.keptWords.conflict', 'It is written down once nobody else records the meeting.')
}

/** Takes a notice away when it is not true any more, as when another recording runs, or none. Answers with the way to end that, and it. */
export function keepNoticesTrue(): () => void {
  const dismiss = () => dismissToast(RECORDING_NOTICE_ID)
  const unsubscribe = useRecordingStore.subscribe((now, before) => {
    if (now.currentWindowId === before.currentWindowId) return
    dismiss()
    if (now.meetingId) dismissToast(replacedId(now.meetingId))
  })
  return () => {
    unsubscribe()
    dismiss()
    for (const meetingId of replaced) dismissToast(replacedId(meetingId))
    replaced.clear()
  }
}

export function showTranscriptGap(): void {
  show({
    title: translate('desktop:recording.gap.title', 'Transcription has no connection'),
    description: translate('desktop:recording.gap.description', 'It reconnects by itself, and then writes down what was said meanwhile.')
  })
}

/** The notice stays when the recording has ended, since its user may still be in the call. */
export function showMissingWords(description: string): void {
  const title = translate('desktop:recording.transcriptFailed', 'Failing to get transcript')
  toast({ variant: 'warning', duration: Infinity, title, description })
}

/** What had been sent, but was not written down yet, is gone with the connection. */
export function showReconnected({ isWhole }: { isWhole: boolean }): void {
  show({
    title: translate('desktop:recording.reconnected.title', 'Transcription is connected again'),
    description: isWhole
      ? translate(
          'desktop:recording.reconnected.description',
          'What was said meanwhile is written down now. A few words from when it broke off may be missing.'
        )
      : translate(
          'desktop:recording.reconnected.partDescription',
          'Part of what was said meanwhile could not be kept and is missing. The rest is written down now.'
        )
  })
}

/** The recording broke off or could not start, and nobody waits for it. The way to the meeting, where it has one, is the way to resume. */
export function showRecordingGivenUp(interruption: RecordingInterruption, openMeeting: (meetingId: string) => void): void {
  const { meetingId } = interruption
  show({
    ...describeInterruption(interruption),
    cancel: meetingId ? { label: VIEW_MEETING, onClick: () => openMeeting(meetingId) } : undefined
  })
}

/** The recording runs again, or at last, and lacks what was said meanwhile. */
export function showRecordingGoesOn(): void {
  show({
    title: translate('desktop:recording.goesOn.title', 'Nothing was recorded for a while'),
    description: translate(
      'desktop:recording.goesOn.description',
      'It records now. What was said meanwhile is missing from the transcript.'
    )
  })
}

/** The next recording has ended this one, perhaps by a click that meant something else. */
export function showRecordingReplaced(
  { meetingId, meetingTitle }: Pick<WantedRecording, 'meetingId' | 'meetingTitle'>,
  openMeeting: (meetingId: string) => void
): void {
  replaced.add(meetingId)
  toast({
    id: replacedId(meetingId),
    duration: REPLACED_DURATION_MS,
    title: translate('desktop:recording.replaced.title', 'Recording ended: {{title}}', { title: titleOrFallback(meetingTitle || null) }),
    description: translate('desktop:recording.replaced.description', 'It made way for the next one.'),
    cancel: {
      label: VIEW_MEETING,
      onClick() {
        typeInto(draftIdOfRoute(meetingId) ?? meetingId)
        openMeeting(meetingId)
      }
    }
  })
}

/** The backend does not take it, for this type of reason. */
export function showRecordingRefused(type: string | undefined): void {
  show({ title: translate('desktop:recording.refused.title', 'The recording does not go on'), description: explainRefusal(type) })
}

export const VIEW_MEETING = translate('desktop:recording.interrupted.view', 'View meeting')

/** Says what has happened to a recording, and what becomes of it. */
export function describeInterruption(interruption: RecordingInterruption): { title: string; description: string } {
  const { meetingId, waitsFor, recorded, isOver } = interruption
  if (waitsFor === 'meeting') return isLookupableMeetingId(meetingId) ? REFUSED_WORDS : WORDS_WITHOUT_MEETING
  if (waitsFor === 'turn') return WORDS_WITHOUT_TURN
  if (isOver) return KEPT_WORDS
  // Sound that waits for a connection is not interrupted, and of a refused start there is no transcript.
  const isInterrupted = waitsFor === 'microphone' || waitsFor === 'sign-in' ? recorded !== 'nothing' : recorded === 'text'
  if (isInterrupted)
    return { title: translate('desktop:recording.interrupted.title', 'Recording interrupted'), description: explain(waitsFor) }
  if (waitsFor === 'connection') return SLOW_START
  return { title: translate('desktop:meeting.noMeeting', 'Nothing is being recorded'), description: explainStart(waitsFor) }
}

/** The notice stays until it is closed, since its user is looking at the call. */
function show(notice: ToastOptions): void {
  toast({ id: RECORDING_NOTICE_ID, variant: 'warning', duration: Infinity, ...notice })
}

function explainRefusal(type: string | undefined): string {
  if (type === 'CONFLICT') return translate('desktop:recording.refused.conflict', 'The meeting is being recorded elsewhere.')
  if (type === 'NOT_FOUND') return translate('desktop:recording.refused.deleted', 'Its meeting does not exist any more.')
  return translate('desktop:recording.refused.description', 'Kiroa does not take it. The transcript so far is kept.')
}

function explain(waitsFor: Exclude<RecordingNeed, 'meeting' | 'turn'> | null): string {
  switch (waitsFor) {
    case 'connection':
      return SLOW_START.description
    case 'microphone':
      return translate('desktop:recording.interrupted.microphone', 'It goes on by itself when a microphone is back.')
    case 'sign-in':
      return translate('desktop:recording.interrupted.signIn', 'Your sign-in had expired. It goes on by itself in a moment.')
    case null:
      return translate('desktop:recording.interrupted.description', 'The transcript so far is kept. Resume to keep recording.')
  }
}

function explainStart(waitsFor: Exclude<RecordingNeed, 'connection' | 'meeting' | 'turn'> | null): string {
  switch (waitsFor) {
    case 'microphone':
      return translate('desktop:recording.start.microphone', 'The recording starts by itself when there is a microphone.')
    case 'sign-in':
      return translate('desktop:recording.start.signIn', 'Your sign-in had expired. The recording starts by itself in a moment.')
    case null:
      return translate('desktop:recording.start.givenUp', 'It could not start. Start it from its meeting.')
  }
}
