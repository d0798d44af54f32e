import type { RecordingNeed, WantedRecording } from '#shared/recording/recording-events.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { isPassing, isRefusedForGood } from '../local-sessions.ts'
import { type ActiveRecording, useActiveRecordingStore } from '../state/active-recording-store.ts'
import { isNativeCaptureActiveFor } from '../state/native-capture.ts'
import { useOwnRecordingsStore } from '../state/own-recordings-store.ts'
import { useRecordingReplacementStore } from '../state/recording-replacement-store.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { until } from '../state/until.ts'

/** A wish to record, from the press of the button until it records or the user presses another. */
export interface Press {
  /** Or the route id of a note that still gets its meeting. */
  meetingId: string
  /** That route id, when the note has its meeting. */
  noteId?: string
  /** The recording was stopped since, and only what was said before is to be written down. */
  isOver: boolean
}

export interface PressedStart extends WantedRecording {
  action: NonNullable<ActiveRecording['startingAction']>
  /** The main process wants the recording by itself, and hears it already. */
  isUnasked?: boolean
  /** The recording was stopped before. */
  isOver?: boolean
}

/** Only the newest counts. */
let newest: Press | undefined
/** What the main process has yet to hear of the newest. */
let untold: WantedRecording | undefined

/** From now on this meeting is heard and counts as starting. */
export function beginPress({ action, isUnasked, isOver = false, ...recording }: PressedStart): Press {
  const { meetingId, meetingTitle: title } = recording
  // Its call may have ended since it was pressed, or somebody has stopped it.
  if (!isUnasked && !isNext(meetingId)) detach(hearAhead(recording), 'hear ahead of a recording')
  if (!isOver) useActiveRecordingStore.getState().setStarting({ meetingId, title, startedAt: Date.now(), action })
  endOther(meetingId)
  // A start that is still under way for this meeting serves this press, too.
  newest = pressOn(meetingId) ?? { meetingId, isOver }
  newest.isOver = isOver
  return newest
}

export async function hearAhead(recording: WantedRecording): Promise<void> {
  untold = recording
  endOther(recording.meetingId)
  try {
    await window.desktopBridge.recording.hearAhead({ ...recording, pressedAt: Date.now() })
  } finally {
    if (untold === recording) untold = undefined
  }
}

/** Whoever wants this meeting's recording ends that of any other, which may just begin. */
function endOther(meetingId: string): void {
  if (newest && !pressOn(meetingId)) newest.isOver = true
}

/** Whether the main process does not know yet that this meeting is wanted again: what it says of its end is of the time before. */
export function isPressedSince(meetingId: string): boolean {
  return untold !== undefined && pressOn(meetingId) !== undefined
}

/** What was said for a new note belongs to its meeting from now on, or to the note that takes its place. */
export function noteMeetingMade(noteId: string, meetingId: string): void {
  const press = pressOn(noteId)
  if (press) Object.assign(press, { meetingId, noteId })
  useOwnRecordingsStore.getState().meetingMade(noteId, meetingId)
  detach(window.desktopBridge.recording.meetingMade({ noteId, meetingId }), 'name the meeting of a new note')
}

/** Whether a start of this meeting waits for its turn. It is heard since it was pressed. */
export function isNext(meetingId: string): boolean {
  return useRecordingReplacementStore.getState().pending?.targetMeetingId === meetingId
}

export function isWanted(press: Press): boolean {
  return press === newest
}

/** The press that is still to be carried out for this meeting. */
export function pressOn(meetingId: string | null): Press | undefined {
  return newest && [newest.meetingId, newest.noteId].includes(meetingId ?? '') ? newest : undefined
}

/** Nothing more is heard, for this meeting if one is named, and no page may say that it is. */
export function stopPress(meetingId?: string | null): void {
  useRecordingReplacementStore.getState().cancel(meetingId)
  const press = meetingId ? pressOn(meetingId) : newest
  if (press) press.isOver = true
  useActiveRecordingStore.getState().clearStarting(press?.meetingId ?? meetingId ?? undefined)
}

/** The press is carried out, or the main process sees to the rest. */
export function endPress(press: Press | undefined): void {
  if (!press || !isWanted(press)) return
  forgetPresses()
  // A start that waits for its turn is shown already.
  const { meetingId: startingId, clearStarting } = useActiveRecordingStore.getState()
  if (startingId === press.meetingId || startingId === press.noteId) clearStarting()
}

export function forgetPresses(): void {
  newest = undefined
}

/** The press's start is over. Where it did not record, nothing more is heard for it. */
export function withdraw(press: Press): void {
  const { meetingId, isOver } = press
  const isHeardInVain = isWanted(press) && !isOver && !isNativeCaptureActiveFor(meetingId)
  endPress(press)
  // Words of an earlier recording may wait with it.
  if (isHeardInVain) detach(window.desktopBridge.recording.stopRecording(meetingId), 'end a recording that did not start')
}

/** Nobody wants this recording, nor what was said for it and is not written down yet. */
export function discardRecording(meetingId: string): void {
  endPress(pressOn(meetingId))
  useActiveRecordingStore.getState().clearStarting(meetingId)
  detach(window.desktopBridge.recording.discard(meetingId), 'discard what was said')
}

/** Has a start that failed for a passing reason tried again by itself. Answers false when the user has to hear of the failure. */
export async function startLater(press: Press, error: unknown): Promise<boolean> {
  const isOthersConcern = () => press.isOver || !isWanted(press)
  if (isOthersConcern()) return true
  if (isRefusedForGood(error)) {
    await window.desktopBridge.recording.startLater({ meetingId: press.meetingId, lacked: null })
    return false
  }
  const isWaiting = await leaveToMainProcess(press.meetingId, isPassing(error) ? 'connection' : undefined)
  return isWaiting || isOthersConcern()
}

/** The backend would refuse it again, so that its user or the next start of the app asks. A colleague's recording ends by itself. */
export async function keepRefusedWords(meetingId: string, type?: string): Promise<void> {
  await leaveToMainProcess(meetingId, type === 'CONFLICT' ? 'turn' : 'meeting')
}

async function leaveToMainProcess(meetingId: string, lacked: RecordingNeed | undefined): Promise<boolean> {
  const answer = await window.desktopBridge.recording.startLater({ meetingId, lacked })
  if (!answer.success || !answer.isWaiting) return false
  // The main process tells of the wait only once the recording before has ended.
  const { currentWindowId: earlier } = useRecordingStore.getState()
  if (earlier) await until(useRecordingStore, ({ currentWindowId }) => currentWindowId !== earlier)
  endPress(pressOn(meetingId))
  return true
}
