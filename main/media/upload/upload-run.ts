import { setTimeout as sleepUnlessCancelled } from 'node:timers/promises'
import type { MeetingVideoUploadState } from '#shared/media/meeting-video-upload.ts'
import type { ApiSession } from '../../core/session/identity-headers.ts'
import type { Identity } from '../../core/session/stored-session.ts'
import type { UploadFileSystem } from './file-system.ts'
import type * as api from './meeting-recordings-api.ts'
import type { putPart } from './put-part.ts'
import { UploadStopped } from './upload-failures.ts'

export interface UploaderDependencies {
  api: Pick<typeof api, 'createRecording' | 'getRecording' | 'createPartUploadUrl' | 'completeRecording'>
  fileSystem: UploadFileSystem
  getSession: () => ApiSession | undefined
  putPart: typeof putPart
  emit: (sessionId: string, state: MeetingVideoUploadState) => void
  /** Told of every error that ends a run, but of no stop. */
  onFailure?: (error: unknown) => void
  sleep?: (ms: number, signal: AbortSignal) => Promise<void>
}

/** One run of one recording's upload: for whom it runs, what it last said of itself, and whether it is still wanted. */
export class UploadRun {
  readonly dependencies: UploaderDependencies
  state: MeetingVideoUploadState = { status: 'uploading', uploadedBytes: 0, totalBytes: 0 }
  readonly #sessionId: string
  readonly #account: Identity
  readonly #cancellation = new AbortController()

  constructor(dependencies: UploaderDependencies, sessionId: string, { userId, orgId }: Identity) {
    this.dependencies = dependencies
    this.#sessionId = sessionId
    this.#account = { userId, orgId }
  }

  get signal(): AbortSignal {
    return this.#cancellation.signal
  }

  get isStopped(): boolean {
    return this.signal.aborted
  }

  publish(state: MeetingVideoUploadState): void {
    if (this.isStopped) return
    this.state = state
    this.dependencies.emit(this.#sessionId, state)
  }

  /** Ends its transfers and waits at once. A call to the backend is heard out. */
  pause(): void {
    this.publish({ status: 'paused' })
    this.#cancellation.abort(new UploadStopped({ status: 'paused' }))
  }

  /** The session for the next call to the backend. Nothing is ever uploaded under another account. */
  session(): ApiSession {
    this.signal.throwIfAborted()
    const session = this.dependencies.getSession()
    if (session?.userId !== this.#account.userId || session.orgId !== this.#account.orgId) throw new UploadStopped({ status: 'paused' })
    return session
  }

  async wait(ms: number): Promise<void> {
    const { signal } = this
    await (this.dependencies.sleep?.(ms, signal) ?? sleepUnlessCancelled(ms, undefined, { signal })).catch(() => {})
    signal.throwIfAborted()
  }
}
