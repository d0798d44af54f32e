import { useCallback, useEffect, useRef, useState } from 'react'
import { useFollowingState } from '#packages/ui/index.ts'
import { usePermissionsStatus } from '../../../base/permissions/use-permissions-status.ts'
import type { MeetingMediaController } from '../capture/meeting-media-controller.ts'
import type { BoundRecording } from './use-bound-recording.ts'

const NOT_ASKED = { isDone: false, windowPickerRequested: false, sourcePromptPending: false }
const ASKING = { isDone: true, windowPickerRequested: true, sourcePromptPending: true }
const DONE = { ...NOT_ASKED, isDone: true }

interface SourcePromptInputs {
  controller: MeetingMediaController
  recording: BoundRecording
  isAvailable: boolean
  isEnabled: boolean
  isBusy: boolean
  hasVideo: boolean | undefined
}

/**
 * Asks once in each recording what to film, unless the meeting has its video or a capture goes on after a reload. An interrupted
 * recording that goes on asks nothing either: its user is in the call.
 */
export function useSourcePrompt({ controller, recording, isAvailable, isEnabled, isBusy, hasVideo }: SourcePromptInputs) {
  const isWanted = isAvailable && isEnabled
  const isGranted = useIsScreenCaptureGranted(isAvailable)
  // Between two recordings there is no meeting. The store's activations won't do: a start from the calendar counts as two.
  const [prompt, setPrompt] = useFollowingState(recording.meetingId, () => (recording.goesOn ? DONE : NOT_ASKED))

  const clearWindowPickerRequest = useCallback(() => setPrompt((now) => ({ ...now, windowPickerRequested: false })), [setPrompt])
  const settleSourcePrompt = useCallback(() => setPrompt((now) => ({ ...now, sourcePromptPending: false })), [setPrompt])
  const cancelPendingCapture = useCallback(() => setPrompt(DONE), [setPrompt])
  const isResumeChecked = useResumeCheck(controller, isWanted ? recording.meetingId : null, cancelPendingCapture)

  const { isDone, windowPickerRequested, sourcePromptPending } = prompt
  const isDue = isWanted && recording.isOnPage && recording.isUnderWay && !isBusy && isResumeChecked && isGranted
  if (isDone ? !isWanted && (windowPickerRequested || sourcePromptPending) : !isEnabled) setPrompt(DONE)
  else if (!isDone && isDue && hasVideo !== undefined) setPrompt(hasVideo ? DONE : ASKING)

  const isComing = !isDone && isWanted && isGranted && recording.isOnPage && !isBusy && !hasVideo
  const willAskForSource = isComing || windowPickerRequested

  return {
    willAskForSource,
    windowPickerRequested,
    sourcePromptPending,
    clearWindowPickerRequest,
    settleSourcePrompt,
    cancelPendingCapture
  }
}

/** Looks once, at the first meeting, for a capture that waits for this page. Answers whether that is over. */
function useResumeCheck(controller: MeetingMediaController, meetingId: string | null, onResumed: () => void): boolean {
  const hasBegun = useRef(false)
  const [isOver, setIsOver] = useState(false)
  useEffect(() => {
    if (!meetingId || hasBegun.current) return
    hasBegun.current = true
    void controller
      .resumePausedCapture(meetingId)
      .catch(() => false)
      .then((isResumed) => {
        if (isResumed) onResumed()
        setIsOver(true)
      })
  }, [controller, meetingId, onResumed])
  return isOver
}

/** Whether the system lets the app see the screen. Windows always does. */
export function useIsScreenCaptureGranted(isAvailable: boolean): boolean {
  const needsPermission = window.desktopBridge.platform !== 'win32'
  const status = usePermissionsStatus({ enabled: isAvailable && needsPermission, pollingEnabled: true })
  return !needsPermission || (status.isSuccess && status.data.screenCapture === 'granted')
}
