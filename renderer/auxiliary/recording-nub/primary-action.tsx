/*
 * Provides the widget's main button in its two forms: one that starts a note, and one that stands
 * for the running recording. Both are built on the same button component and pass edge and click
 * handler through to it. The recording form also reports hovering over its icon, which the main
 * process is told of only while the transcript may open.
 */
import { FilePlusCorner, LoaderCircle } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { NubEdge, NubRecording } from '#shared/windows/recording-nub.ts'
import { RecordingNubIndicator } from './recording-nub-indicator.tsx'
import type { VideoAction } from './video-action.ts'
import { WidgetAction } from './widget-action.tsx'

interface ActionProps {
  edge: NubEdge
  onClick: () => void
}

/**
 * The label, tooltip and icon change together with isStarting. Ignoring clicks meanwhile is left
 * to the handler passed in, as aria-disabled does not block them.
 */
export function NewNoteAction({ isStarting, ...props }: ActionProps & { isStarting: boolean }) {
  return (
    <WidgetAction
      className="nub-action-primary"
      label={isStarting ? 'Starting recording' : 'New note'}
      tooltip={isStarting ? 'Starting…' : 'New note'}
      aria-busy={isStarting}
      aria-disabled={isStarting}
      {...props}
    >
      <span className="nub-note-icon">{isStarting ? <LoaderCircle className="animate-spin" /> : <FilePlusCorner />}</span>
    </WidgetAction>
  )
}

interface ActiveRecordingActionProps extends ActionProps {
  recording: NubRecording
  activeVideo: VideoAction | undefined
  /** Whether resting the pointer on it opens the live transcript now. */
  opensTranscript: boolean
}

export function ActiveRecordingAction({ recording, activeVideo, opensTranscript, ...props }: ActiveRecordingActionProps) {
  const [isHovered, setHovered] = useState(false)
  // The page sees the pointer arrive a moment before the main process says that it is there.
  const wantsTranscript = isHovered && opensTranscript
  // Each true is paired with a false: the cleanup runs when the pointer leaves, when opening is no
  // longer allowed, and when the button unmounts because the recording has ended.
  useEffect(() => {
    if (!wantsTranscript) return undefined
    window.recordingNubAPI.setTranscriptHover(true)
    return () => window.recordingNubAPI.setTranscriptHover(false)
  }, [wantsTranscript])
  // For a recording titled Demo with a window being filmed this reads 'Open active recording:
  // Demo. Recording window. Drag to move.', and without video the middle sentence is left out.
  const label = `Open active recording: ${recording.title}.${activeVideo ? ` ${activeVideo.label}.` : ''} Drag to move.`

  // Without a tooltip text no bubble is rendered over this button. The hover handlers sit on the
  // icon's span, so the transcript follows that area.
  return (
    <WidgetAction className="nub-action-primary" label={label} tooltip={undefined} {...props}>
      <span className="nub-wave-icon" onPointerEnter={() => setHovered(true)} onPointerLeave={() => setHovered(false)}>
        <RecordingNubIndicator status={recording.status} />
        {activeVideo && (
          <>
            <span className="nub-capsule-divider" />
            <activeVideo.Icon
              className="nub-capsule-video text-success"
              strokeWidth={2.25}
              data-source-kind={recording.video?.sourceKind ?? 'window'}
            />
          </>
        )}
      </span>
    </WidgetAction>
  )
}
