import { create } from 'zustand'
import type { RecordingMode } from '#shared/recording/recording-state.ts'
import { trackRecordingActivationCancelled } from '../analytics/recording-events.ts'
import { useActiveRecordingStore } from './active-recording-store.ts'
import { isRecordingLive, useRecordingStore } from './recording-store.ts'
import { isBeingStopped } from './recording-work-store.ts'

export interface RecordingStartRequest {
  /** Null for a new note. */
  targetMeetingId: string | null
  targetTitle: string
  mode: RecordingMode
  lifecycleToken?: string
  /** Tells the user of its own failure. */
  start(): Promise<unknown>
}

/** A start that waits for the running recording to be stopped. */
export interface PendingReplacement extends RecordingStartRequest {
  activeMeetingId: string | null
}

interface Replacement {
  pending: PendingReplacement | null
  /** Starts at once, or as soon as the recording of another meeting has been stopped. The newest request waits, and no other. */
  requestStart(request: RecordingStartRequest): void
  /** The user doesn't want the waiting start any more, or not that of this meeting. */
  cancel(meetingId?: string | null): void
  clear(): void
}

/** Every start of a recording goes through here, so that two never run at once. */
export const useRecordingReplacementStore = create<Replacement>((set, get) => ({
  pending: null,

  requestStart(request) {
    const inTheWay = recordingInTheWay()
    const { targetMeetingId } = request
    if (inTheWay && targetMeetingId !== null && targetMeetingId === inTheWay.meetingId && !isBeingStopped(targetMeetingId)) return
    get().cancel()
    if (!inTheWay) return void request.start().catch(() => undefined)
    set({ pending: { ...request, activeMeetingId: inTheWay.meetingId } })
  },

  cancel(meetingId) {
    const { pending } = get()
    if (!pending || (meetingId && pending.targetMeetingId !== meetingId)) return
    const token = pending.lifecycleToken
    if (token) trackRecordingActivationCancelled({ lifecycle_token: token, stage: 'pre_start' })
    get().clear()
  },

  clear: () => set((replacement) => (replacement.pending ? { pending: null } : replacement))
}))

/** A recording that is only starting counts too: it would get the microphone first, and record the next meeting as its own. */
export function recordingInTheWay(): { meetingId: string | null } | undefined {
  const recording = useRecordingStore.getState()
  if (isRecordingLive(recording)) return recording
  const active = useActiveRecordingStore.getState()
  return active.status === 'starting' ? active : undefined
}
