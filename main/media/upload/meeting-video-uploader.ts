/*
 * Keeps at most one current run for each recording and reports its state. `start` registers a run
 * and returns, while `#runAfter` waits for the previous run, takes the upload steps and emits the
 * closing state. Both maps are keyed by session id, and a run clears its entries only if it is
 * still the latest. Without a run, `getState` goes by the stored note first and then by the
 * backend.
 */
import type { MeetingVideoUploadState } from '#shared/media/meeting-video-upload.ts'
import { detach } from '../../core/detach.ts'
import type { UploadableRecording } from '../recordings/recording-use.ts'
import { isRefusal } from './meeting-recordings-api.ts'
import { isAssembled, isInvalidMedia, isOpen } from './recording-status.ts'
import { StoredUpload } from './stored-upload.ts'
import { failed, stateAfter, UploadStopped } from './upload-failures.ts'
import { UploadRun, type UploaderDependencies } from './upload-run.ts'
import { takeUploadSteps } from './upload-steps.ts'

/** Uploads any number of recordings side by side, and each in one run at a time. */
export class MeetingVideoUploader {
  readonly #dependencies: UploaderDependencies
  /** The latest run of each recording, until it has settled. */
  readonly #runs = new Map<string, UploadRun>()
  /** The end of each recording's latest run, for which its next one waits. */
  readonly #settled = new Map<string, Promise<void>>()

  constructor(dependencies: UploaderDependencies) {
    this.#dependencies = dependencies
  }

  isUploading(sessionId: string): boolean {
    return this.#runs.has(sessionId)
  }

  async getState({ sessionId, root }: UploadableRecording): Promise<MeetingVideoUploadState> {
    const { api, fileSystem, getSession } = this.#dependencies
    const run = this.#runs.get(sessionId)
    if (run) return run.state
    const stored = new StoredUpload(fileSystem, root)
    const { uploaded, recordingId } = await stored.read()
    if (uploaded) return { status: 'uploaded' }
    if (!recordingId) return { status: 'not-uploaded' }
    const session = getSession()
    // A recording exists at the backend, but without a session its status cannot be asked for.
    if (!session) return { status: 'paused' }
    try {
      const remote = await api.getRecording(session, recordingId)
      if (isOpen(remote)) return { status: 'paused' }
      if (!isAssembled(remote)) return isInvalidMedia(remote) ? failed('invalid-media') : { status: 'not-uploaded' }
      // Noted so that later calls answer from the file, without a session or the network.
      await stored.markUploaded()
      return { status: 'uploaded' }
    } catch (error) {
      if (isRefusal(error, 404)) return { status: 'not-uploaded' }
      // Other errors, such as a 503 or no network, say nothing about the upload, so it counts as
      // resumable.
      return isRefusal(error, 403) ? failed('unavailable') : { status: 'paused' }
    }
  }

  /** Starts a run or joins the one that is under way, and answers at once. */
  start(recording: UploadableRecording): MeetingVideoUploadState {
    const { sessionId } = recording
    const current = this.#runs.get(sessionId)
    // A stopped run may still be winding up. It is replaced rather than joined, and the new run
    // waits for its end.
    if (current && !current.isStopped) return current.state
    const session = this.#dependencies.getSession()
    if (!session) return { status: 'paused' }

    const run = new UploadRun(this.#dependencies, sessionId, session)
    this.#runs.set(sessionId, run)
    run.publish(run.state)
    const settled = this.#runAfter(this.#settled.get(sessionId), run, recording)
    this.#settled.set(sessionId, settled)
    detach(settled, 'end an upload')
    return run.state
  }

  pause(sessionId: string): MeetingVideoUploadState {
    this.#runs.get(sessionId)?.pause()
    return { status: 'paused' }
  }

  async #runAfter(previous: Promise<void> | undefined, run: UploadRun, recording: UploadableRecording): Promise<void> {
    const { sessionId } = recording
    let state: MeetingVideoUploadState
    try {
      await previous
      // A run paused while it waited for the previous one must not begin.
      run.signal.throwIfAborted()
      state = await takeUploadSteps(run, recording)
    } catch (error) {
      if (!(error instanceof UploadStopped)) this.#dependencies.onFailure?.(error)
      state = stateAfter(error)
    }
    // Of a run that another has replaced nobody wants to hear.
    if (this.#runs.get(sessionId) !== run) return
    // Removed before the state is emitted, so that a listener finds the recording idle and can
    // start it again.
    this.#runs.delete(sessionId)
    this.#settled.delete(sessionId)
    this.#dependencies.emit(sessionId, state)
  }
}
