import { useShallow } from 'zustand/react/shallow'
import { useFollowingState } from '#packages/ui/index.ts'
import { useActiveRecordingStore } from '../../recording/state/active-recording-store.ts'
import { interruptionOf } from '../../recording/state/native-capture.ts'
import { isRecordingLive, useRecordingStore } from '../../recording/state/recording-store.ts'

/** What the recording widget shows. The meeting and its start count while `kind` is "live". */
export interface WidgetState {
  kind: string
  meetingId?: string
  isStarting?: boolean
}

export interface BoundRecording {
  /** The meeting that a video belongs to: the one being recorded, whichever page is open. */
  meetingId: string | null
  /** The open page is that meeting's. */
  isOnPage: boolean
  isStarting: boolean
  /** The meeting's sound is being recorded, and the user sees so. */
  isUnderWay: boolean
  /** Nothing is being recorded or about to be. */
  isIdle: boolean
  /** The recording goes on after an interruption. */
  goesOn: boolean
}

export function useBoundRecording(widget: WidgetState): BoundRecording {
  const recorded = useRecordingStore(
    useShallow((recording) => ({
      isLive: isRecordingLive(recording),
      isReconnecting: recording.isReconnecting,
      hasMode: recording.recordingMode !== null,
      meetingId: recording.meetingId
    }))
  )
  const active = useActiveRecordingStore(useShallow(({ status, meetingId }) => ({ status, meetingId })))
  const isAuthoritative = recorded.isLive || recorded.isReconnecting
  const owner = (isAuthoritative ? recorded.meetingId : null) ?? (active.status === 'none' ? null : active.meetingId)
  const isOnPage = widget.kind === 'live'
  const meetingId = isOnPage ? (widget.meetingId ?? null) : owner
  const isStarting = isOnPage ? widget.isStarting === true : !isAuthoritative && active.status === 'starting'
  const [goesOn] = useFollowingState(meetingId, wasInterrupted)
  const isAgreed = meetingId !== null && recorded.meetingId === meetingId && active.meetingId === meetingId
  return {
    meetingId,
    isOnPage,
    isStarting,
    isUnderWay: isAgreed && !isStarting && recorded.isLive && recorded.hasMode && active.status === 'recording',
    isIdle: !isOnPage && !recorded.isLive && active.status === 'none',
    goesOn
  }
}

function wasInterrupted(meetingId: string | null): boolean {
  return interruptionOf(meetingId)?.recorded === 'text'
}
