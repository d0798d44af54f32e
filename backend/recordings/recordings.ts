/*
 * Carries a video from its declaration to playback. A recording goes from CREATED to UPLOADING
 * with its first part, to COMPLETING when all parts are there, and ends as READY or UPLOAD_FAILED.
 * The table holds that status, VideoFiles holds the bytes, and SignedAddresses ties a later
 * request to what was agreed in presign or videoAddress. State can change during any await, so the
 * methods look a recording up again afterwards. Call close at the end, since it waits for running
 * assemblies.
 */
import { createHash } from 'node:crypto'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type {
  MeetingRecording,
  MeetingRecordingCreateRequest,
  PartDeclaration,
  PartUploadTarget
} from '#packages/openapi-client/operations/index.ts'
import { conflict, invalid, notFound, Problem } from '../http/problem.ts'
import type { Records, Table } from '../storage/records.ts'
import { sizeOfPart, takesParts, type RecordingRecord } from './recording-record.ts'
import { SignedAddresses } from './signed-addresses.ts'
import { UploadTrouble } from './upload-trouble.ts'
import { VideoFiles } from './video-files.ts'

/** Even a video of some seconds has parts enough to be paused and resumed. */
const WANTED_PARTS = 32
const MIN_PART_BYTES = 8 * 1024
const MAX_PART_BYTES = 8 * 1024 * 1024

const HOUR_MS = 60 * 60_000
const UPLOAD_LIFETIME_MS = 24 * HOUR_MS
const PART_ADDRESS_LIFETIME_MS = 15 * 60_000
/** A file that takes longer to assemble is answered as still completing. */
const ASSEMBLY_PATIENCE_MS = 1000

const CHECKSUM_HEADER = 'x-checksum-sha256'
const MEETING_HAS_VIDEO = 'MEETING_RECORDING_LIMIT_REACHED'

/** The meetings' videos: uploaded in parts to signed addresses, assembled, and played from a signed address. */
export class Recordings {
  readonly trouble = new UploadTrouble()
  readonly files: VideoFiles
  readonly #records: Records
  readonly #table: Table<RecordingRecord>
  readonly #addresses: SignedAddresses
  /**
   * Running assemblies by recording id, at most one for each. The map lives in memory only, so
   * after a restart a recording can be COMPLETING without an entry here.
   */
  readonly #assemblies = new Map<string, Promise<void>>()
  /** Holds the videos of a backend that keeps nothing. */
  readonly #passingFolder = join(tmpdir(), `kiroa-videos-${crypto.randomUUID()}`)

  constructor(records: Records, origin: string, dataFolder: string | undefined) {
    this.#records = records
    this.#table = records.of('meeting_recording')
    this.#addresses = new SignedAddresses(origin)
    this.files = new VideoFiles(dataFolder ? join(dataFolder, 'videos') : this.#passingFolder)
  }

  create(userId: string, request: MeetingRecordingCreateRequest): RecordingRecord {
    // Only a READY video counts, so several uploads for one meeting may be open together; the
    // first to be assembled wins.
    this.#refuseSecondVideo(request.meeting_id)
    if (this.#table.find((other) => other.user_id === userId && other.client_recording_id === request.client_recording_id)) {
      throw conflict('This client_recording_id is taken')
    }
    // Aims at 32 parts within the limits: 20,008 bytes would give 626 a part, raised to 8192, so 3
    // parts; 64 MiB gives 32 parts of 2 MiB; 1 GiB would give 32 MiB, cut to 8 MiB, so 128 parts.
    const part_size = Math.min(Math.max(Math.ceil(request.bytes_total / WANTED_PARTS), MIN_PART_BYTES), MAX_PART_BYTES)
    return this.#table.put({
      ...request,
      id: crypto.randomUUID(),
      user_id: userId,
      created_at: new Date().toISOString(),
      status: 'CREATED',
      part_size,
      part_count: Math.ceil(request.bytes_total / part_size)
    })
  }

  /** Only whoever began an upload knows of it. */
  find(userId: string, id: string): RecordingRecord {
    const recording = this.#table.get(id)
    // An unknown id yields undefined, which differs from every user id, so it ends in the same
    // 404.
    if (recording?.user_id !== userId) throw notFound('No recording found')
    // Only an upload that still takes parts can expire; one that is completing or done is found at
    // any age.
    const hasExpired = takesParts(recording) && Date.parse(recording.created_at) + UPLOAD_LIFETIME_MS <= Date.now()
    if (hasExpired) throw new Problem(410, 'The upload was open too long')
    return recording
  }

  async present(recording: RecordingRecord): Promise<MeetingRecording> {
    const { id, status, bytes_total, part_count, part_size, failure_code = null } = recording
    // The numbers come from the stored files and the sizes are computed from them, so no list of
    // parts has to be kept in the record.
    const numbers = await this.files.partNumbers(recording)
    const uploaded_parts = numbers.map((part_number) => ({ part_number, size_bytes: sizeOfPart(recording, part_number) }))
    return { id, status, bytes_total, part_count, part_size, uploaded_parts, failure_code }
  }

  async presign(recording: RecordingRecord, partNumber: number, { size_bytes, sha256_b64 }: PartDeclaration): Promise<PartUploadTarget> {
    if (!takesParts(recording)) throw conflict('The recording takes no more parts')
    if (partNumber < 1 || partNumber > recording.part_count) throw invalid(`There is no part ${partNumber}`)
    const size = sizeOfPart(recording, partNumber)
    if (size_bytes !== size) throw invalid(`Part ${partNumber} has ${size} bytes`)
    // The checks above come first, so a refused declaration does not use up a fault. For 'expire'
    // the address ends at the moment it is signed.
    const lifetimeMs = (await this.trouble.befall('presign', partNumber)) === 'expire' ? 0 : PART_ADDRESS_LIFETIME_MS
    // Length and checksum are signed along with the path. receivePart builds the same headers from
    // what arrives, so names and number format must stay alike in both.
    const headers = { 'content-length': String(size), [CHECKSUM_HEADER]: sha256_b64 }
    const url = this.#addresses.sign({ method: 'PUT', path: partPath(recording.id, partNumber), headers }, Date.now() + lifetimeMs)
    return { url, required_headers: { ...headers, host: new URL(url).host } }
  }

  /** Takes a part that is what was declared for its address. */
  async receivePart(id: string, partNumber: number, request: Request): Promise<void> {
    if (request.headers.has('authorization')) throw new Problem(400, 'A signed address takes no other authorization')
    const bytes = new Uint8Array(await request.arrayBuffer())
    await this.trouble.befall('part', partNumber)
    const checksum = request.headers.get(CHECKSUM_HEADER) ?? undefined
    // The length is measured from the bytes received, not taken from the request's header.
    const headers = { 'content-length': String(bytes.length), [CHECKSUM_HEADER]: checksum }
    this.#addresses.check({ method: 'PUT', path: partPath(id, partNumber), headers }, queryOf(request))
    if (createHash('sha256').update(bytes).digest('base64') !== checksum) throw new Problem(400, 'The checksum does not match')
    // Looked up only after the body has been read, since the upload may have been completed or
    // deleted meanwhile.
    const recording = this.#table.get(id)
    if (!recording || !takesParts(recording)) throw notFound('No such upload is open')
    if (recording.status === 'CREATED') this.#table.change(id, { status: 'UPLOADING' })
    await this.files.putPart(recording, partNumber, bytes)
  }

  /** May be asked again and again; that also takes up an assembly which the backend's end has cut short. */
  async complete({ id, user_id }: RecordingRecord): Promise<RecordingRecord> {
    const arrived = await this.files.partNumbers(this.find(user_id, id))
    // Looked up again because another call may have moved the status during the await. From here
    // to the entry in #assemblies nothing is awaited, so two calls at once cannot both start an
    // assembly.
    const recording = this.find(user_id, id)
    if (takesParts(recording)) {
      if (arrived.length < recording.part_count) throw conflict(`Only ${arrived.length} of ${recording.part_count} parts have come`)
      this.#refuseSecondVideo(recording.meeting_id)
    } else if (recording.status !== 'COMPLETING') {
      return recording
    }
    // COMPLETING without an entry means that an earlier assembly was cut short or failed with an
    // error, and it is started again.
    if (!this.#assemblies.has(id)) {
      // The catch keeps the promise from rejecting, so neither complete nor close fails with it;
      // the status stays COMPLETING for the next call. The finally runs in a later microtask,
      // after the entry has been set.
      const assembly = this.#assemble(this.#table.change(id, { status: 'COMPLETING' }))
        .catch((error: unknown) => console.error('A video could not be assembled:', error))
        .finally(() => this.#assemblies.delete(id))
      this.#assemblies.set(id, assembly)
    }
    // Whichever ends first, the assembly or one second; the timer does not keep the process alive.
    await Promise.race([this.#assemblies.get(id), wait(ASSEMBLY_PATIENCE_MS, undefined, { ref: false })])
    return this.find(user_id, id)
  }

  /** It stays the same for an hour, so that a player is not handed a new one with every answer. */
  videoAddress(meetingId: string): string | null {
    const video = this.#videoOf(meetingId)
    // Counted from the start of the current hour: at 10:20 and at 10:59 it is 22:00, at 11:00 it
    // becomes 23:00. An address thus lasts between 11 and 12 hours.
    const expiresAt = (Math.floor(Date.now() / HOUR_MS) + 12) * HOUR_MS
    return video ? this.#addresses.sign({ method: 'GET', path: videoPath(video.id) }, expiresAt) : null
  }

  /** The file behind a video's address. */
  videoFile(id: string, request: Request): string {
    // The signature is checked before the lookup, so a badly signed request does not learn whether
    // the id exists.
    this.#addresses.check({ method: 'GET', path: videoPath(id) }, queryOf(request))
    const recording = this.#table.get(id)
    if (!recording) throw notFound('No video found')
    return this.files.pathOf(recording)
  }

  async close(): Promise<void> {
    // Waiting comes first, so that no assembly still writes into the folder being removed. A given
    // data folder is left alone, and force accepts that the passing one may not exist.
    await Promise.all(this.#assemblies.values())
    await rm(this.#passingFolder, { recursive: true, force: true })
  }

  async #assemble(recording: RecordingRecord): Promise<void> {
    const isVideo = await this.files.assemble(recording)
    // Another upload for the meeting may have been quicker.
    const isSecond = this.#videoOf(recording.meeting_id) !== undefined
    // Nothing is awaited between the look for another video and the change to READY, so two
    // assemblies cannot both pass.
    if (isVideo && !isSecond) {
      this.#table.change(recording.id, { status: 'READY' })
      // The parts go only after this, because a recording still stored as COMPLETING would need
      // them to be assembled again.
      await this.#records.saved()
      await this.files.removeParts(recording)
    } else {
      // A file that is no video is reported as such even if the meeting has one already.
      const failure_code = isVideo ? MEETING_HAS_VIDEO : 'MEETING_RECORDING_INVALID_MEDIA'
      this.#table.change(recording.id, { status: 'UPLOAD_FAILED', failure_code })
      await this.files.removeRecording(recording)
    }
  }

  /**
   * Asked at creation and again at completion, since another upload may have become READY in
   * between.
   */
  #refuseSecondVideo(meetingId: string): void {
    if (this.#videoOf(meetingId)) throw conflict('The meeting has a video', { error_code: MEETING_HAS_VIDEO })
  }

  /** A meeting has one video at most; uploads that were given up do not count. */
  #videoOf(meetingId: string): RecordingRecord | undefined {
    return this.#records.of('meeting_recording').find(({ meeting_id, status }) => meeting_id === meetingId && status === 'READY')
  }
}

/**
 * Both the signed text and the route: a change here must be made in storageRoutes too.
 */
function videoPath(id: string): string {
  return `/storage/recordings/${id}`
}

function partPath(id: string, partNumber: number): string {
  return `${videoPath(id)}/parts/${partNumber}`
}

/**
 * If a parameter is repeated, the last value counts.
 */
function queryOf({ url }: Request): Record<string, string> {
  return Object.fromEntries(new URL(url).searchParams)
}
