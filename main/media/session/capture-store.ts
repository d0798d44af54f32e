/*
 * Keeps one recording session on the disk while data still streams in. A call that writes first
 * checks that the store is open and within its limits, then books its load as pending and lines up
 * in one serial queue; when its turn comes, the files are opened if need be and the bytes
 * appended. The calls share one manifest object, changed in memory and handed to the disk by
 * queued writes. Finalizing takes its place in the same queue, so whatever was accepted before it
 * is dealt with first, while later calls are refused.
 */
import type { FileHandle } from 'node:fs/promises'
import { isAbsolute, join } from 'node:path'
import type { VideoTimestamp } from '#shared/media/capture.ts'
import type { RecordingFormat } from '#shared/media/meeting-recording.ts'
import { SerialQueue } from '../serial-queue.ts'
import { isCount, validFormat } from '../value-checks.ts'
import { DEFAULT_FREE_GUARD_BYTES, freeBytes, makeFolder, openFile } from './disk.ts'
import {
  captureFile,
  MANIFEST,
  safeName,
  SESSION_FOLDER_PREFIX,
  STORAGE_LAYOUT,
  writeSession,
  type SessionManifest,
  type VideoSegment
} from './session-folder.ts'

export const DEFAULT_MAX_BYTES = 512 * 2 ** 20
export const MEETING_DESKTOP_MAX_BYTES = 64 * 2 ** 30
export const MAX_CHUNK_BYTES = 16 * 2 ** 20

interface CaptureStoreOptions {
  directory: string
  sessionId?: string
  format?: RecordingFormat
  /** Of all the video. */
  maxBytes?: number
  freeGuardBytes?: number
  /** How many bytes and how many lines of the journals may wait for the disk. */
  maxPendingBytes?: number
  maxPendingEvents?: number
}

/**
 * `capturePath` names the first segment alone, while `bytes` counts all of them. Of `webmPath` and
 * `mp4Path` the one for the session's format is set, to the same path.
 */
export interface FinalizedCapture {
  root: string
  format: RecordingFormat
  capturePath: string
  webmPath?: string
  mp4Path?: string
  eventsPath: string
  timestampsPath: string
  metadataPath: string
  bytes: number
  partial: boolean
}

type FileRole = 'capture' | 'events' | 'timestamps'

/** Begins to make the session's folder; whatever is written meanwhile waits for it. */
export function createCaptureStore(options: CaptureStoreOptions): CaptureStore {
  if (!options.directory || !isAbsolute(options.directory)) throw new Error('An absolute output directory is required')
  if (!validFormat(options.format)) throw new Error(`Unsupported capture format: ${String(options.format)}`)
  return new CaptureStore(options)
}

/**
 * Writes a session's video, its two journals and its manifest, one write after the other. What goes beyond a limit is refused
 * and the store stays usable; after a failure of the disk it takes nothing more. Both leave the session marked as partial.
 */
export class CaptureStore {
  readonly root: string
  readonly format: RecordingFormat
  /** Of the first segment. */
  readonly capturePath: string
  readonly eventsPath: string
  readonly timestampsPath: string
  readonly metadataPath: string
  readonly #limits: Required<Omit<CaptureStoreOptions, 'directory' | 'sessionId' | 'format'>>
  readonly #manifest: SessionManifest
  readonly #queue = new SerialQueue()
  /**
   * Handles of the files now open. A missing `capture` is the sign that files have to be opened,
   * at the first write and again after a segment was closed.
   */
  readonly #files = new Map<FileRole, FileHandle>()
  /** Empty until a second one begins. */
  readonly #segments: VideoSegment[] = []
  /**
   * Accepted but not yet finished. `bytes` takes in video and journal lines, `videoBytes` the
   * video alone, as only that counts towards `maxBytes`.
   */
  readonly #pending = { bytes: 0, lines: 0, videoBytes: 0 }
  #bytes = 0
  #failure: Error | undefined
  #finalization: Promise<FinalizedCapture> | undefined

  constructor({
    directory,
    sessionId,
    format = 'webm',
    maxBytes = DEFAULT_MAX_BYTES,
    freeGuardBytes = DEFAULT_FREE_GUARD_BYTES,
    maxPendingBytes = 32 * 2 ** 20,
    maxPendingEvents = 1000
  }: CaptureStoreOptions) {
    this.root = join(directory, SESSION_FOLDER_PREFIX + safeName(sessionId))
    this.format = format
    this.capturePath = join(this.root, 'raw', captureFile(format))
    this.eventsPath = join(this.root, 'raw', 'events.jsonl')
    this.timestampsPath = join(this.root, 'raw', 'video-timestamps.jsonl')
    this.metadataPath = join(this.root, MANIFEST)
    this.#limits = { maxBytes, freeGuardBytes, maxPendingBytes, maxPendingEvents }
    this.#manifest = {
      sessionId,
      format,
      storageLayout: STORAGE_LAYOUT,
      createdAt: new Date().toISOString(),
      host: { platform: process.platform, arch: process.arch, node: process.versions.node, shell: null },
      testMode: 'unsigned-diagnostic-harness',
      audio: { requested: false, capability: 'not-requested' },
      videoTiming: videoTiming(false)
    }
    // First in the queue, so every later write finds the folders. If they cannot be made, the
    // store has failed and refuses what follows.
    this.#queueManifestWrite(async () => {
      await Promise.all(['raw', 'processed'].map((folder) => makeFolder(join(this.root, folder))))
    })
  }

  /** Of video, in all segments. */
  get bytes(): number {
    return this.#bytes
  }

  get failure(): Error | undefined {
    return this.#failure
  }

  /**
   * The chunk is not copied here, so the caller must leave its bytes alone until the promise
   * settles.
   */
  async appendChunk(chunk: Uint8Array): Promise<void> {
    this.#requireUsable()
    const { length } = chunk
    // Waiting video counts as if it were written. With a limit of 1000 and 600 bytes queued, 401
    // more are refused and 400 still fit.
    if (length > MAX_CHUNK_BYTES || this.#bytes + this.#pending.videoBytes + length > this.#limits.maxBytes)
      throw this.#reject(new Error('capture storage limit reached'))
    await this.#queueWrite({ bytes: length, lines: 0, videoBytes: length }, async () => {
      // Measured in turn, right before the write. Too little space refuses this chunk but does not
      // count as a failure, so a later one may succeed.
      await this.#guardFreeSpace(length)
      await this.#write('capture', chunk).catch((error: unknown) => Promise.reject(this.#reject(error)))
      this.#bytes += length
      const segment = this.#segments.at(-1)
      if (segment) segment.bytes += length
    })
  }

  appendEvent(event: { type: string; [field: string]: unknown }): Promise<void> {
    return this.#appendLine('events', event)
  }

  async appendVideoTimestamp(entry: VideoTimestamp & { arrivalMonotonicNs?: string }): Promise<void> {
    const { timestampUs, arrivalMs, sequence, arrivalMonotonicNs } = entry
    if (this.#finalization) throw new Error('capture store is closed')
    // Nonsense is thrown back without `#reject`, so it does not mark the session as partial.
    if (!isCount(timestampUs)) throw new Error('video timestamp must be a non-negative integer in microseconds')
    if (!isCount(sequence) || !Number.isFinite(arrivalMs)) throw new Error('invalid video timing entry')
    this.#requireUsable()
    this.#manifest.videoTiming = videoTiming(true)
    await this.#appendLine('timestamps', {
      sequence,
      video_pts_us: timestampUs,
      arrival_ms: arrivalMs,
      arrival_monotonic_ns: arrivalMonotonicNs,
      clock: 'video_pts_us',
      uncertainty: 'unknown'
    })
  }

  /** A failure of the write shows at the next operation. */
  updateMetadata(patch: SessionManifest): void {
    this.#requireUsable()
    Object.assign(this.#manifest, patch)
    this.#queueManifestWrite()
  }

  async startSegment(): Promise<{ index: number; file: string }> {
    this.#requireUsable()
    return await this.#inTurn(async () => {
      // The first file gets its entry only now, from what has been written so far: after 3 bytes
      // its `bytes` is 3, and the start time noted in the manifest becomes its own.
      if (this.#segments.length === 0) {
        const { videoStartedMonotonicNs } = this.#manifest
        this.#segments.push({ file: `raw/${captureFile(this.format)}`, videoStartedMonotonicNs, bytes: this.#bytes })
      }
      await this.#orFail(this.#close('capture'))
      const index = this.#segments.length + 1
      const file = `raw/${captureFile(this.format, index)}`
      this.#segments.push({ file, bytes: 0 })
      // The array itself, not a copy, so bytes added later show in the manifest too.
      this.#manifest.videoSegments = this.#segments
      await this.#orFail(writeSession(this.root, this.#manifest))
      return { index, file }
    })
  }

  /**
   * Acts at once and not in turn, so `startSegment` has to be awaited before; otherwise the time
   * would go to the segment before it, or nowhere when there is none yet.
   */
  markSegmentVideoStarted(monotonicNs: string): void {
    const segment = this.#segments.at(-1)
    if (!segment || segment.videoStartedMonotonicNs !== undefined) return
    segment.videoStartedMonotonicNs = monotonicNs
    this.updateMetadata({ videoSegments: this.#segments })
  }

  /** Ends the session, once. After any failure it still closes the files and tries the manifest, and then fails with that. */
  finalize(extra: SessionManifest = {}): Promise<FinalizedCapture> {
    // Goes around `#inTurn`, which would refuse the work after a failure. A second call gets the
    // first one's promise, and its `extra` is ignored.
    return (this.#finalization ??= this.#queue.run(async () => {
      const { root, format, capturePath, eventsPath, timestampsPath, metadataPath, bytes } = this
      Object.assign(this.#manifest, { endedAt: new Date().toISOString(), bytes, videoBytes: bytes }, extra)
      await Promise.allSettled([...this.#files.keys()].map((role) => this.#orFail(this.#close(role))))
      if (!this.#failure) await this.#orFail(writeSession(root, this.#manifest)).catch(() => {})
      if (this.#failure) {
        // `partial` is set again because `extra` or an earlier patch may have overwritten it. If
        // this write fails too, the first failure is still the one thrown.
        await writeSession(root, { ...this.#manifest, partial: true }).catch(() => {})
        throw this.#failure
      }
      const partial = this.#manifest.partial === true
      return { root, format, capturePath, [`${format}Path`]: capturePath, eventsPath, timestampsPath, metadataPath, bytes, partial }
    }))
  }

  async #appendLine(journal: FileRole, fields: object): Promise<void> {
    this.#requireUsable()
    // Made when called, so `at_ms` is the time of the call and not of the write. A field of that
    // name in `fields` would win.
    const line = Buffer.from(`${JSON.stringify({ at_ms: Date.now(), ...fields })}\n`)
    await this.#queueWrite({ bytes: line.length, lines: 1, videoBytes: 0 }, () => this.#write(journal, line))
  }

  #queueWrite(load: { bytes: number; lines: number; videoBytes: number }, write: () => Promise<void>): Promise<void> {
    const pending = this.#pending
    if (pending.bytes + load.bytes > this.#limits.maxPendingBytes) throw this.#reject(new Error('capture write queue limit reached'))
    if (pending.lines + load.lines > this.#limits.maxPendingEvents) throw this.#reject(new Error('capture event queue limit reached'))
    const count = (sign: 1 | -1): void => {
      for (const kind of ['bytes', 'lines', 'videoBytes'] as const) pending[kind] += sign * load[kind]
    }
    count(1)
    // Booked off again whatever the outcome. Without that, writes turned away for lack of space
    // would use up the limits for good.
    return this.#inTurn(async () => {
      await this.#openFiles()
      await write()
    }).finally(() => count(-1))
  }

  #queueManifestWrite(prepare = async (): Promise<void> => {}): void {
    // A failure shows at the next operation.
    this.#inTurn(() => this.#orFail(prepare().then(() => writeSession(this.root, this.#manifest)))).catch(() => {})
  }

  #inTurn<T>(operation: () => Promise<T>): Promise<T> {
    // Asked when the turn comes, not when the call is made: writes queued behind one that fails
    // are refused as well.
    return this.#queue.run(() => (this.#failure ? Promise.reject(this.#failure) : operation()))
  }

  /** None of them may be there already. */
  async #openFiles(): Promise<void> {
    if (this.#files.has('capture')) return
    await this.#guardFreeSpace(0)
    const segment = this.#segments.at(-1)
    const paths = {
      capture: segment ? join(this.root, segment.file) : this.capturePath,
      events: this.eventsPath,
      timestamps: this.timestampsPath
    }
    for (const role of ['capture', 'events', 'timestamps'] as const) {
      // With `ax` a file that exists already is an error, and through `#orFail` the end of the
      // store. So `capture`, opened first, never stands for a half-opened set in later writes.
      if (!this.#files.has(role)) this.#files.set(role, await this.#orFail(openFile(paths[role], 'ax')))
    }
  }

  #write(role: FileRole, bytes: Uint8Array): Promise<void> {
    return this.#orFail(this.#files.get(role)!.appendFile(bytes))
  }

  async #close(role: FileRole): Promise<void> {
    const file = this.#files.get(role)
    this.#files.delete(role)
    await file?.close()
  }

  async #guardFreeSpace(bytesToWrite: number): Promise<void> {
    const free = await freeBytes(this.root).catch((error: unknown) => Promise.reject(this.#reject(error)))
    // A chunk of 16 MiB under a guard of 1 GiB needs 1040 MiB free; exactly that much is enough.
    if (free - bytesToWrite < this.#limits.freeGuardBytes) throw this.#reject(new Error(`free-space guard: ${free} bytes available`))
  }

  #requireUsable(): void {
    if (this.#finalization) throw new Error('capture store is closed')
    if (this.#failure) throw this.#failure
  }

  /** Notes that something was not taken, and hands the error back. */
  #reject(error: unknown): unknown {
    // In memory alone; the next manifest write carries it to the disk. A later refusal overwrites
    // the message of an earlier one.
    Object.assign(this.#manifest, { partial: true, rejectedMedia: (error as Error).message })
    return error
  }

  /** A failure of this work is the end of the store. */
  async #orFail<T>(work: Promise<T>): Promise<T> {
    try {
      return await work
    } catch (error) {
      // The first failure is kept: it is what later calls and `finalize` throw.
      if (!this.#failure) {
        this.#failure = error as Error
        Object.assign(this.#manifest, { partial: true, failure: { message: this.#failure.message, at: new Date().toISOString() } })
      }
      throw error
    }
  }
}

function videoTiming(available: boolean): object {
  return { clock: 'video_pts_us', available, uncertainty: 'unknown' }
}
