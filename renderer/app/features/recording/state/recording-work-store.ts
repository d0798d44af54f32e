import { create } from 'zustand'
import { windowKeyOf } from '#packages/transcription-protocol/index.ts'
import type { RecordingTranscriptEvent, SpeechOrigin } from '#shared/recording/recording-events.ts'

/** A finished sentence that knows its recording. */
export type RecordedFinal = RecordingTranscriptEvent & { origin: SpeechOrigin }

/** Why a final was given up for now: the backend has said no to it, and may do so for ever, or has not taken it in time. */
export type SaveFailure = 'refused' | 'dropped'

export interface UnsavedFinal {
  final: RecordedFinal
  /** Of the last try to save it. */
  failure?: SaveFailure
}

interface RecordingWork {
  /** The starts, stops and finalizations under way. A stop names its meeting. */
  endings: readonly { stoppedMeetingId?: string | null }[]
  /** The finals that the backend doesn't have yet, by window key. */
  unsavedFinals: ReadonlyMap<string, UnsavedFinal>
}

/** What is still to be done for recordings, also when none runs any more. */
export const useRecordingWorkStore = create<RecordingWork>(() => ({ endings: [], unsavedFinals: new Map() }))

/** Whether the user has stopped this meeting's recording, whose last words can take seconds to come. */
export function isBeingStopped(meetingId: string, { endings } = useRecordingWorkStore.getState()): boolean {
  return endings.some(({ stoppedMeetingId }) => stoppedMeetingId === meetingId)
}

/** The same as a live value. */
export function useIsBeingStopped(meetingId: string): boolean {
  return useRecordingWorkStore((work) => isBeingStopped(meetingId, work))
}

/** Whether something that was said in this meeting is still to be saved. */
export function hasUnsavedSpeech(meetingId: string, { unsavedFinals } = useRecordingWorkStore.getState()): boolean {
  return [...unsavedFinals.values()].some(({ final }) => final.origin.meetingId === meetingId)
}

/** Whether this page has had a final already and could not save it yet. */
export function isUnsaved({ receipt }: SpeechOrigin): boolean {
  return useRecordingWorkStore.getState().unsavedFinals.has(windowKeyOf(receipt))
}

/** Whether this page has tried to save a final and given it up. */
export function hasFailedBefore({ receipt }: SpeechOrigin): boolean {
  return useRecordingWorkStore.getState().unsavedFinals.get(windowKeyOf(receipt))?.failure !== undefined
}

export function changeUnsavedFinals(change: (unsaved: Map<string, UnsavedFinal>) => void): void {
  const unsavedFinals = new Map(useRecordingWorkStore.getState().unsavedFinals)
  change(unsavedFinals)
  useRecordingWorkStore.setState({ unsavedFinals })
}

/** Runs a start, a stop or a finalization so that a sign-out or a restart can wait for it. */
export async function runAsEnding<Result>(flow: () => Promise<Result>, stoppedMeetingId?: string | null): Promise<Result> {
  const ending = { stoppedMeetingId }
  useRecordingWorkStore.setState(({ endings }) => ({ endings: [...endings, ending] }))
  try {
    return await flow()
  } finally {
    useRecordingWorkStore.setState(({ endings }) => ({ endings: endings.filter((other) => other !== ending) }))
  }
}
