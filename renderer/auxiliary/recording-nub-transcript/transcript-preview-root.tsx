/*
 * Draws the preview of a running transcript: header, optional video preview, speaker names prompt,
 * feed and a status line at the foot. The root takes its state from the bridge, first by asking
 * and then by listening, and hands it down; nothing below it keeps a copy. Until a state has
 * arrived it is null, and only the heading, the button and an empty feed are drawn. User actions
 * go straight back through the bridge.
 */
import { translate } from '#packages/i18n/index.ts'
import { CaptureFramePreview, formatTranscriptTimestamp, SpeakerNamesPromptBanner } from '#packages/transcript-view/index.ts'
import { Button, cn } from '#packages/ui/index.ts'
import type { NubTranscriptState } from '#shared/windows/live-transcript.ts'
import { usePushedState } from '../page/use-pushed-state.ts'
import { NubTranscriptFeed } from './nub-transcript-feed.tsx'
import { RecordingPreviewHeader } from './recording-preview-header.tsx'

/**
 * Pixel heights of the small bars beside the quiet text; they stand still and say nothing about
 * loudness.
 */
const QUIET_BAR_HEIGHTS = [4, 7, 10, 7]

export function TranscriptPreviewRoot() {
  // Both functions are taken off the bridge here, so they have to work without being called as its
  // methods.
  const { getState, onState } = window.recordingNubTranscriptAPI
  return <RecordingNubTranscriptPreview state={usePushedState(getState, onState)} />
}

/**
 * The feed is keyed by the recording's id, so another recording mounts a fresh feed and no local
 * state of the old one carries over. The source kind of the video is read from its exact title:
 * 'Recording screen' means a screen and every other title a window, so that string can't be
 * reworded or translated on its own.
 */
function RecordingNubTranscriptPreview({ state }: { state: NubTranscriptState | null }) {
  const bridge = window.recordingNubTranscriptAPI
  const heading = translate('desktop:recordingNub.liveTranscript', 'Live transcript')
  // Shown by the feed in place of turns; with no state yet it falls to the listening text.
  const emptyLabel = state?.isReconnecting
    ? translate('desktop:recordingNub.transcriptPaused', 'Transcript paused while reconnecting.')
    : translate('desktop:recordingNub.listening', 'Listening…')

  return (
    <section data-solid aria-label={heading} className="flex h-screen flex-col overflow-hidden rounded-2xl border bg-primary">
      {state && <RecordingPreviewHeader title={state.title} startedAt={state.startedAt} />}
      {state?.video && (
        <CaptureFramePreview
          className="mx-3 mt-3 shrink-0"
          previewDataUrl={state.video.previewDataUrl}
          sourceKind={state.video.title === 'Recording screen' ? 'screen' : 'window'}
          sourceName={state.video.sourceName}
        />
      )}
      <div className="flex shrink-0 items-center justify-between pt-2 pr-2 pb-1 pl-4">
        <h1 className="text-x-small font-medium text-secondary">{heading}</h1>
        <Button variant="link" size="xs" onClick={bridge.openMeeting}>
          {translate('desktop:recordingNub.openFull', 'Open full')}
        </Button>
      </div>
      {state?.showSpeakerNamesPrompt && (
        <SpeakerNamesPromptBanner onAllow={bridge.allowAccessibility} onDismiss={bridge.dismissSpeakerNamesPrompt} />
      )}
      <NubTranscriptFeed key={state?.recordingId} entries={state?.entries} emptyLabel={emptyLabel} />
      {state && <StatusLine state={state} />}
    </section>
  )
}

function StatusLine({ state }: { state: NubTranscriptState }) {
  const text = statusText(state)
  // Without trouble or quiet there is no text, and the whole line goes, border included.
  if (!text) return null
  return (
    <p
      role="status"
      className={cn('flex shrink-0 items-center gap-2 border-t px-4 py-2 text-x-small', state.hasError ? 'text-error' : 'text-secondary')}
    >
      {!state.hasError && !state.isReconnecting && <QuietBars />}
      {text}
    </p>
  )
}

/**
 * The order of the checks is the ranking: error, then reconnecting, then quiet. With all three
 * set, only the interruption is told.
 */
function statusText({ hasError, isReconnecting, isQuiet, entries }: NubTranscriptState): string | undefined {
  if (hasError) return translate('desktop:recordingNub.interrupted', 'Transcription interrupted')
  if (isReconnecting) return translate('desktop:recordingNub.reconnecting', 'Reconnecting…')
  if (!isQuiet) return undefined
  // Unfinished entries are passed over. With no final entry the time is NaN, for which the
  // formatter is expected to give something falsy, and the text without a time is used.
  const time = formatTranscriptTimestamp(entries.findLast(({ isFinal }) => isFinal)?.timestampMs ?? NaN)
  return time
    ? translate('desktop:recordingNub.quietSince', 'Quiet since {{time}} · still listening', { time })
    : translate('desktop:recordingNub.quietListening', 'Quiet · still listening')
}

function QuietBars() {
  return (
    <span aria-hidden className="flex h-2.5 items-center gap-0.5 text-success">
      {QUIET_BAR_HEIGHTS.map((height, index) => (
        <span key={index} className="w-0.5 rounded-full bg-current" style={{ height }} />
      ))}
    </span>
  )
}
