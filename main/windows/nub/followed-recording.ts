import { EventEmitter } from 'node:events'
import type { RealtimeTranscriptEvent } from '#packages/transcription-protocol/index.ts'
import { isHeardMeanwhile, type RecordingInterruption, type RecordingStartedEvent } from '#shared/recording/recording-events.ts'
import { reduceLiveEntries } from '#shared/recording/reduce-live-entries.ts'
import type { NubTranscriptState, NubVideoPreview } from '#shared/windows/live-transcript.ts'
import type { NubRecording, NubRecordingStatus, NubVideoState } from '#shared/windows/recording-nub.ts'
import type { RecordingServiceEvents } from '../../recording/recording-broadcaster.ts'
import type { RecordingService } from '../../recording/recording-service.ts'

const MAX_ENTRIES = 80

export type FollowedRecorder = EventEmitter<RecordingServiceEvents> & Pick<RecordingService, 'getState'>

type Start = Pick<RecordingStartedEvent, 'windowId' | 'startedAt' | 'meetingId' | 'meetingTitle'>
type Transcript = Pick<NubTranscriptState, 'recordingId' | 'entries' | 'isReconnecting' | 'isQuiet' | 'hasError'>

/** What the nub and its transcript show of the running recording. Each event says what has to be drawn anew. */
export class FollowedRecording extends EventEmitter<{ started: []; ended: []; status: []; transcript: []; video: [] }> {
  #recording: Omit<NubRecording, 'video'> | undefined
  #transcript: Transcript | undefined
  #video: NubVideoState | undefined
  /** The main window's page can tell of a meeting's video before its recording has started. */
  #pendingVideo: NubVideoState | undefined
  /** This, too, can be reported before the start. */
  #isSpeakerUnavailable = false

  constructor(service: FollowedRecorder) {
    super()
    service
      // A recording that is over only writes down what was said.
      .on('recording:started', (event) => !event.isOver && this.#start(event))
      .on('recording:interruption', ([next]) => !service.getState().isRecording && this.#noteInterruption(next))
      // Its last words can take a minute to come, and there is nothing to stop any more.
      .on('recording:ending', () => this.#end())
      .on('recording:ended', () => this.#end())
      .on('recording:auto-stopped', () => this.#end())
      // Its start was never told of, but the other side's loss may have been.
      .on('recording:unwanted', () => (this.#isSpeakerUnavailable = false))
      .on('recording:realtime-transcript', (speech) => this.#hear(speech))
      .on('recording:reconnecting', () => this.#noteTrouble('reconnecting', { isReconnecting: true }))
      .on('recording:reconnected', () => this.#noteConnection())
      // A recording whose stop has failed is over all the same.
      .on('recording:error', ({ type }) =>
        type === 'recording-stop-failed' ? this.#end() : this.#noteTrouble('error', { hasError: true })
      )
      .on('recording:speaker-unavailable', () => this.#noteSpeaker(true))
      .on('recording:speaker-recovered', () => this.#noteSpeaker(false))
      .on('recording:quiet-changed', ({ windowId, isQuiet }) => {
        if (this.#transcript?.recordingId === windowId && this.#transcript.isQuiet !== isQuiet) this.#changeTranscript({ isQuiet })
      })
  }

  get video(): NubVideoState | undefined {
    return this.#video
  }

  /** Without the video's picture, which the nub never draws. */
  get snapshot(): NubRecording | undefined {
    if (!this.#recording || !this.#video) return this.#recording
    const { previewDataUrl: _picture, ...video } = this.#video
    return { ...this.#recording, video }
  }

  get previewState(): Omit<NubTranscriptState, 'showSpeakerNamesPrompt'> | undefined {
    if (!this.#recording || !this.#transcript) return undefined
    const video = this.#video && videoPreview(this.#video)
    return { ...this.#transcript, title: this.#recording.title, startedAt: this.#recording.startedAt, ...(video && { video }) }
  }

  updateVideo(state: NubVideoState): void {
    const told = state.status === null ? undefined : state
    if (this.#recording?.meetingId === state.meetingId) {
      this.#video = told
      this.emit('video')
    } else if (told || this.#pendingVideo?.meetingId === state.meetingId) this.#pendingVideo = told
  }

  forgetVideo(): void {
    this.#video = this.#pendingVideo = undefined
  }

  forgetTranscript(): void {
    this.#transcript = undefined
  }

  get #liveStatus(): NubRecordingStatus {
    return this.#isSpeakerUnavailable ? 'speaker-unavailable' : 'recording'
  }

  /** Also of one that was shown already while it waited for its connection. */
  #start({ windowId, startedAt, meetingId, meetingTitle }: Start): void {
    this.#video = [this.#pendingVideo, this.#video].find((video) => video?.meetingId === meetingId)
    this.#pendingVideo = undefined
    this.#recording = {
      mode: 'recording',
      meetingId,
      title: meetingTitle?.trim() || 'Untitled meeting',
      startedAt,
      status: this.#liveStatus
    }
    this.#transcript = { recordingId: windowId, entries: [], isReconnecting: false, isQuiet: false }
    this.emit('started')
  }

  /** A recording that only waits to be written down is heard already. */
  #noteInterruption(interruption: RecordingInterruption | undefined): void {
    if (!interruption || !isHeardMeanwhile(interruption)) return this.#end()
    const { meetingId, meetingTitle = null } = interruption
    this.#start({ windowId: '', startedAt: this.#recording?.startedAt ?? Date.now(), meetingId, meetingTitle })
    this.#noteTrouble('reconnecting', { isReconnecting: true })
  }

  #end(): void {
    // While the last words of one are awaited, the next may already be heard, and lack the other side.
    if (!this.#recording) return
    this.#recording = this.#transcript = this.#video = undefined
    this.#isSpeakerUnavailable = false
    this.emit('ended')
  }

  #hear(speech: RealtimeTranscriptEvent): void {
    this.#noteConnection()
    if (!this.#transcript || speech.segment.text.trim() === '') return
    this.#changeTranscript({ entries: reduceLiveEntries(this.#transcript.entries, speech).slice(-MAX_ENTRIES) })
  }

  #noteConnection(): void {
    if (this.#recording?.status === 'reconnecting') this.#setStatus(this.#liveStatus)
    if (this.#transcript?.isReconnecting) this.#changeTranscript({ isReconnecting: false })
  }

  #noteTrouble(status: NubRecordingStatus, change: Partial<Transcript>): void {
    this.#changeTranscript(change)
    this.#setStatus(status)
  }

  #noteSpeaker(isUnavailable: boolean): void {
    const wasLive = this.#recording?.status === this.#liveStatus
    this.#isSpeakerUnavailable = isUnavailable
    if (wasLive) this.#setStatus(this.#liveStatus)
  }

  #setStatus(status: NubRecordingStatus): void {
    if (!this.#recording || this.#recording.status === status) return
    this.#recording = { ...this.#recording, status }
    this.emit('status')
  }

  #changeTranscript(change: Partial<Transcript>): void {
    if (!this.#transcript) return
    this.#transcript = { ...this.#transcript, ...change }
    this.emit('transcript')
  }
}

function videoPreview({ status, sourceKind, sourceName, previewDataUrl }: NubVideoState): NubVideoPreview | undefined {
  if (status !== 'recording' || !previewDataUrl) return undefined
  return { title: sourceKind === 'screen' ? 'Recording screen' : 'Recording window', ...(sourceName && { sourceName }), previewDataUrl }
}
