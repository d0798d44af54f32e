import { useCallback, useEffect, useRef, useState } from 'react'
import { usePermissionsStatus } from '../../../base/permissions/use-permissions-status.ts'
import { useRecordingStore } from '../../recording/state/recording-store.ts'
import type { MeetingMediaController } from '../capture/meeting-media-controller.ts'
import type { BoundRecording } from './use-bound-recording.ts'

interface SourcePromptInputs {
  controller: MeetingMediaController
  recording: BoundRecording
  isAvailable: boolean
  isEnabled: boolean
  isBusy: boolean
  hasVideo: boolean | undefined
}

/** Asks once in each recording what to film, unless the meeting has its video or a capture goes on after a reload. */
export function useSourcePrompt({ controller, recording, isAvailable, isEnabled, isBusy, hasVideo }: SourcePromptInputs) {
  const { meetingId, activation } = recording
  const isWanted = isAvailable && isEnabled
  const isGranted = useIsScreenCaptureGranted(isAvailable)
  /** The last recording for which the question is dealt with. */
  const [doneActivation, setDoneActivation] = useState<number>()
  // Each holds the meeting that it is about.
  const [requestedFor, setRequestedFor] = useState<string | null>(null)
  const [pendingFor, setPendingFor] = useState<string | null>(null)

  const clearWindowPickerRequest = useCallback(() => setRequestedFor(null), [])
  const settleSourcePrompt = useCallback(() => setPendingFor(null), [])
  const cancelPendingCapture = useCallback(() => {
    setDoneActivation(useRecordingStore.getState().activationSequence)
    setRequestedFor(null)
    setPendingFor(null)
  }, [])
  const isResumeChecked = useResumeCheck(controller, isWanted ? meetingId : null, cancelPendingCapture)

  const openFor = isWanted ? meetingId : null
  if (requestedFor && requestedFor !== openFor) setRequestedFor(null)
  if (pendingFor && pendingFor !== openFor) setPendingFor(null)
  if (doneActivation !== activation) {
    const isDue = isWanted && recording.isOnPage && recording.isUnderWay && !isBusy && isResumeChecked && isGranted
    if (!isEnabled || (isDue && hasVideo !== undefined)) setDoneActivation(activation)
    if (isDue && hasVideo === false) {
      setRequestedFor(meetingId)
      setPendingFor(meetingId)
    }
  }

  return {
    windowPickerRequested: requestedFor !== null,
    sourcePromptPending: pendingFor !== null,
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

function useIsScreenCaptureGranted(isAvailable: boolean): boolean {
  const needsPermission = window.desktopBridge.platform !== 'win32'
  const status = usePermissionsStatus({ enabled: isAvailable && needsPermission, pollingEnabled: true })
  return !needsPermission || (status.isSuccess && status.data.screenCapture === 'granted')
}
