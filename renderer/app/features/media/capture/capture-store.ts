import type { MeetingMediaPlayback } from '#shared/media/meeting-recording.ts'
import { presentMeetingMediaPlaybackError } from '../errors/present-meeting-media-playback-error.ts'
import type { MeetingMediaApi } from './active-capture.ts'
import { cancellation } from './bounded-waits.ts'
import { INITIAL_CAPTURE_STATE, NO_CAPTURE, type FinishedCapture, type MeetingMediaCaptureState } from './capture-state.ts'

/** The state that a controller publishes, and the recording whose result and playback it shows. */
export class CaptureStore {
  state = INITIAL_CAPTURE_STATE
  readonly listeners = new Set<() => void>()

  readonly #api: MeetingMediaApi
  /**
   * A new record for each capture and each meeting, so that an answer for an earlier one is known as late. A capture adds its session
   * once that is open.
   */
  #shown: { meetingId?: string; session?: { id: string } } = {}

  constructor(api: MeetingMediaApi) {
    this.#api = api
  }

  get lastSessionId(): string | undefined {
    return this.#shown.session?.id
  }

  patch(change: Partial<MeetingMediaCaptureState>): void {
    this.state = { ...this.state, ...change }
    for (const listener of this.listeners) listener()
  }

  /** From now on only what belongs to this session is shown; without one, nothing. */
  turnTo(shown: { meetingId?: string; session?: { id: string } } = {}): void {
    this.#shown = shown
  }

  /** Shows how a capture has ended, and has it exported if there is anything to see. */
  showResult(result: FinishedCapture): void {
    const isEmpty = result.partial && !result.videoBytes
    this.patch({
      status: result.partial ? 'error' : 'stopped',
      result,
      error: isEmpty ? 'No screen recording.' : null,
      previewDataUrl: null
    })
    if (!isEmpty) this.#processPlayback()
  }

  /** Nobody waits for this export: the state tells of a failure. */
  #processPlayback(): void {
    this.exportPlayback().catch(() => {})
  }

  /** Takes an export that somebody else has asked for. */
  showPlayback(sessionId: string, meetingId: string | undefined, playback: MeetingMediaPlayback): void {
    const isOfMeeting = [meetingId, playback.meetingId].every((id) => id === undefined || id === this.#shown.meetingId)
    if (sessionId === this.lastSessionId && isOfMeeting) this.patch({ processing: 'ready', processingError: null, playback })
  }

  async exportPlayback(): Promise<MeetingMediaPlayback> {
    const shown = this.#shown
    if (!shown.session) throw new Error('No completed video capture is available.')
    this.patch({ processing: 'processing', processingError: null, playback: null })
    try {
      const playback = await this.#api.exportPlayback(shown.session.id)
      if (shown !== this.#shown) throw cancellation('Capture changed.')
      if (playback.meetingId && shown.meetingId && playback.meetingId !== shown.meetingId)
        throw new Error('Playback belongs to a different meeting.')
      this.patch({ processing: 'ready', processingError: null, playback })
      return playback
    } catch (failure) {
      if (shown === this.#shown)
        this.patch({ processing: 'error', processingError: presentMeetingMediaPlaybackError(failure), playback: null })
      throw failure
    }
  }

  /** Shows the meeting's last video, if that is whole and finished. */
  async loadLatestRecording(meetingId: string): Promise<void> {
    const shown = (this.#shown = { meetingId })
    this.patch(NO_CAPTURE)
    const latest = await this.#api.getLatestRecording(meetingId)
    if (shown !== this.#shown || latest?.meetingId !== meetingId || latest.partial || latest.status) return
    const { root, sessionId, recordingId, createdAt, playback } = latest
    this.turnTo({ meetingId, session: { id: sessionId } })
    this.patch({
      status: 'stopped',
      result: { root, partial: false, meetingId, recordingId, createdAt },
      ...(playback?.meetingId === meetingId && { processing: 'ready', playback })
    })
  }
}
