/*
 * Draws the floating widget and joins its parts: one hook decides whether it is open, another
 * tells clicks from drags, and a third remembers that a new note is on its way. The snapshot's
 * mode chooses between the new note button and that of the active recording, and the video and
 * stop slots are added only during a recording. Most of the state reaches the stylesheet as data
 * attributes on the outer element. Opening and dragging share the close timer, which is why
 * cancelClose is handed from the one hook to the other.
 */
import { Square } from 'lucide-react'
import { useEffect, useState } from 'react'
import { cn, KiroaLogo, useHasJustChanged } from '#packages/ui/index.ts'
import type { NubSnapshot } from '#shared/windows/recording-nub.ts'
import { ActiveRecordingAction, NewNoteAction } from './primary-action.tsx'
import { useNubGesture } from './use-nub-gesture.ts'
import { useNubOpening } from './use-nub-opening.ts'
import { videoAction } from './video-action.ts'
import { WidgetAction } from './widget-action.tsx'

const FEEDBACK_TIMEOUT_MS = 30_000

/** At rest a small handle at the screen's edge; under the pointer, and during a recording, a capsule of buttons. */
export function NubWidget({ snapshot, isPointerPresent }: { snapshot: NubSnapshot; isPointerPresent: boolean }) {
  const bridge = window.recordingNubAPI
  const { edge } = snapshot
  const recording = snapshot.mode === 'recording' ? snapshot : undefined
  const { isExpanded, usesKeyboard, open, cancelClose, widgetProps } = useNubOpening(snapshot, isPointerPresent)
  // Starting or ending a drag cancels a pending close. The second argument blocks clicks just
  // after the mode has changed, since the button under the pointer may by then be a different one.
  const gesture = useNubGesture(cancelClose, useHasJustChanged('nub', snapshot.mode))
  const [isStarting, createNote] = useNewNote(recording !== undefined)

  const video = recording?.video && videoAction(recording.video)
  // Video that is running has no slot of its own: it is drawn inside the recording button. Every
  // other kind gets the separate slot.
  const activeVideo = video?.kind === 'status' ? video : undefined
  const videoStatus = recording?.video?.status ?? 'none'
  // In these states the video button stays reachable while the capsule is closed; otherwise it can
  // be used only when expanded.
  const isVideoPinned = videoStatus === 'off' || videoStatus === 'error' || recording?.video?.awaitingSource === true
  // A note being started keeps the actions visible even after the pointer has left, so its
  // progress can be seen.
  const isVisible = recording !== undefined || isStarting || isExpanded
  // Wraps an action so that a close already scheduled is dropped before it runs. Stopping a
  // recording is wired without it.
  const staysOpenFor = (action: () => void) => () => {
    cancelClose()
    action()
  }

  return (
    <div
      className="nub-widget"
      data-edge={edge}
      data-keyboard={usesKeyboard}
      data-expanded={isExpanded}
      data-recording={recording !== undefined}
      data-video={video !== undefined}
      data-video-status={videoStatus}
      data-video-active={activeVideo !== undefined}
      data-video-pinned={isVideoPinned}
      data-visible={isVisible}
      {...widgetProps}
      {...gesture}
    >
      <div className="nub-halo" data-floating-widget-interactive />
      <div className="nub-shell" data-solid />
      <button
        type="button"
        className="nub-rest-target"
        aria-label="Show Kiroa quick actions. Drag to move."
        aria-expanded={isExpanded}
        aria-hidden={isVisible}
        tabIndex={isVisible ? -1 : 0}
        onClick={open}
      />
      <div className="nub-actions" {...reachableIf(isVisible)}>
        {recording ? (
          <ActiveRecordingAction
            edge={edge}
            recording={recording}
            activeVideo={activeVideo}
            opensTranscript={isPointerPresent && !snapshot.settling}
            onClick={staysOpenFor(bridge.openMeeting)}
          />
        ) : (
          <NewNoteAction edge={edge} isStarting={isStarting} onClick={staysOpenFor(createNote)} />
        )}
        {video && !activeVideo && (
          <div className="nub-video-slot" {...reachableIf(isExpanded || isVideoPinned)}>
            <WidgetAction
              edge={edge}
              label={video.label}
              tooltip={video.tooltip}
              aria-busy={video.kind === 'busy'}
              aria-disabled={video.kind !== 'control'}
              className={cn(video.kind === 'disabled' && 'nub-action-disabled')}
              onClick={staysOpenFor(() => video.kind === 'control' && bridge.videoControl())}
            >
              <video.Icon className={cn(video.kind === 'busy' && 'animate-spin', videoStatus === 'error' && 'text-error')} />
            </WidgetAction>
          </div>
        )}
        {recording && (
          <div className="nub-stop-slot" {...reachableIf(isExpanded)}>
            <WidgetAction edge={edge} label="Stop recording" tooltip="Stop recording" onClick={bridge.stopRecording}>
              <Square className="fill-current p-0.5" />
            </WidgetAction>
          </div>
        )}
        <WidgetAction
          edge={edge}
          className="nub-kiroa-action"
          label="Open Kiroa"
          tooltip="Open Kiroa"
          onClick={staysOpenFor(bridge.openKiroa)}
        >
          <KiroaLogo aria-hidden viewBox="20 20 56 56" />
        </WidgetAction>
      </div>
    </div>
  )
}

/**
 * Hidden actions stay in the DOM, so they need both attributes: inert takes them out of focus and
 * clicks, aria-hidden out of the accessibility tree.
 */
function reachableIf(isReachable: boolean) {
  return { inert: !isReachable, 'aria-hidden': !isReachable }
}

/** A new note takes a moment to record. Meanwhile its button says so, and asks for no second one. */
function useNewNote(isRecording: boolean): [isStarting: boolean, create: () => void] {
  const [isStarting, setStarting] = useState(false)
  // Set during rendering, not in an effect, so React renders again at once and the starting state
  // is never shown beside a running recording. The condition turns false with it, which ends the
  // repetition.
  if (isStarting && isRecording) setStarting(false)
  useEffect(() => {
    if (!isStarting) return undefined
    // If no recording follows within 30 seconds, the button becomes usable again. The timer is
    // cleared when the recording does start or the widget goes away.
    const timer = setTimeout(() => setStarting(false), FEEDBACK_TIMEOUT_MS)
    return () => clearTimeout(timer)
  }, [isStarting])

  const create = (): void => {
    // The button is only marked as disabled and still sends clicks, so repeated ones have to be
    // stopped here.
    if (isStarting) return
    window.recordingNubAPI.createNote()
    setStarting(true)
  }
  return [isStarting, create]
}
