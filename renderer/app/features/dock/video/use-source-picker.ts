/*
 * Decides whether the question about the video source is open and whether it may take the
 * keyboard. Its one state, `opened`, is moved by events from the nub, by a request from the video
 * binding, and by the user. A source chosen on the nub skips the question and is started from
 * here, after a look at a fresh list. When the question is closed by the user or can't be asked,
 * `settleSourcePrompt` reports that.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import type { SourcePickerEvent } from '#shared/windows/source-picker.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import type { VideoCaptureBinding } from '../../media/binding/use-meeting-media-capture-controller.ts'
import { isCaptureBusy } from '../../media/capture/capture-state.ts'
import { isRecordingLive, useRecordingStore } from '../../recording/state/recording-store.ts'

interface SourcePickerInputs {
  meetingId: string
  video: VideoCaptureBinding
  /** Video is available, and the user wants it. */
  isWanted: boolean
  hasLocalVideo: boolean
}

/** Whether this window asks what to film. The nub has a picker of its own, and the two take turns. */
export function useSourcePicker({ meetingId, video, isWanted, hasLocalVideo }: SourcePickerInputs) {
  const { controller, windowPickerRequested, clearWindowPickerRequest, settleSourcePrompt } = video
  // Null is closed. Both other values are open, but only 'by-user' takes the keyboard.
  const [opened, setOpened] = useState<'by-itself' | 'by-user' | null>(null)

  const followNub = useEffectEvent((event: SourcePickerEvent, view: AbortSignal) => {
    const isBusy = isCaptureBusy(controller.getState().status)
    const canTakeChoice = isWanted && !hasLocalVideo && !isBusy
    // The nub's picker opening closes this one. Its hiding opens this one, unless video is
    // unwanted, already there or being captured; then it is closed.
    if (event.type === 'opened' || event.type === 'hidden') setOpened(event.type === 'hidden' && canTakeChoice ? 'by-itself' : null)
    else if (event.type === 'chosen' && canTakeChoice) detach(startChosenSource(event.sourceId, view), 'record the chosen source')
    else settleSourcePrompt()
  })

  /** Listing the sources takes a while, in which the recording may stop or another begin. */
  async function startChosenSource(sourceId: string, view: AbortSignal): Promise<void> {
    // Read before the wait, to be compared afterwards: a recording that began meanwhile has
    // another number.
    const { activationSequence } = useRecordingStore.getState()
    const isStillWanted = () => {
      const recording = useRecordingStore.getState()
      const isSameRecording = recording.activationSequence === activationSequence && recording.meetingId === meetingId
      return !view.aborted && isSameRecording && isRecordingLive(recording)
    }
    try {
      await controller.refreshWindows()
      if (!isStillWanted()) return
      // The source may have gone since it was chosen on the nub, so the question is asked again.
      if (!controller.getState().windows.some(({ id }) => id === sourceId)) return setOpened('by-itself')
      settleSourcePrompt()
      await controller.start(sourceId, meetingId)
    } catch {
      // A failed listing or start reopens the question, but only for the recording that the choice
      // was made for.
      if (isStillWanted()) setOpened('by-itself')
    }
  }

  useEffect(() => {
    const view = new AbortController()
    const unsubscribe = window.desktopBridge.recording.onNubSourcePickerEvent((event) => {
      if (event.meetingId === meetingId) followNub(event, view.signal)
    })
    return () => {
      // Makes a choice that is still waiting for the list give up at its next check.
      view.abort()
      unsubscribe()
    }
  }, [meetingId])

  useEffect(() => {
    if (!windowPickerRequested) return
    // Taken back at once, so that one request opens the question once.
    clearWindowPickerRequest()
    // oxlint-disable-next-line react/set-state-in-effect -- the request comes from outside and is taken once
    if (isWanted && controller.getState().status !== 'error') setOpened('by-itself')
    else settleSourcePrompt()
  }, [windowPickerRequested, isWanted, controller, clearWindowPickerRequest, settleSourcePrompt])

  useEffect(() => {
    // The cleanup runs when `isWanted` turns false and closes the question, so it isn't still open
    // when video is wanted again.
    if (isWanted) return () => setOpened(null)
    settleSourcePrompt()
    return undefined
  }, [isWanted, settleSourcePrompt])

  useEffect(() => () => settleSourcePrompt(), [settleSourcePrompt])

  function onOpenChange(open: boolean): void {
    setOpened(open ? 'by-user' : null)
    if (!open) settleSourcePrompt()
  }

  // An open question stays open but gives up the keyboard; a closed one stays closed.
  const onLeave = () => setOpened((now) => now && 'by-itself')

  return { isOpen: opened !== null, takesKeyboard: opened === 'by-user', onOpenChange, onLeave }
}
