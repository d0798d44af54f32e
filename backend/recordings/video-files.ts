/*
 * Keeps the uploaded bytes of recordings on disk. Parts are stored under their numbers in a
 * subfolder, then joined in order into one video file beside it, and the remove methods clear up
 * parts, a recording or a whole meeting. Paths are worked out from the record each time, so the
 * record's ids and format have to stay the same between the calls. Joining leaves the parts in
 * place until they are removed separately.
 */
import { createReadStream, createWriteStream } from 'node:fs'
import { mkdir, open, readdir, rename, rm, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import type { RecordingRecord } from './recording-record.ts'

const WEBM_START = '1a45dfa3'

/** The uploaded bytes: a folder for each meeting, in it one for each recording, with its parts or the file made of them. */
export class VideoFiles {
  readonly #folder: string

  constructor(folder: string) {
    this.#folder = folder
  }

  pathOf(recording: RecordingRecord): string {
    return join(this.#folderOf(recording), `video.${recording.media_format.toLowerCase()}`)
  }

  /** A part is there whole or not at all. */
  async putPart(recording: RecordingRecord, partNumber: number, bytes: Uint8Array): Promise<void> {
    const folder = this.#partsOf(recording)
    // The random name keeps two simultaneous uploads of one part apart. The rename stays within
    // the folder and replaces an earlier upload of that number.
    const draft = join(folder, `draft-${crypto.randomUUID()}`)
    await mkdir(folder, { recursive: true })
    await writeFile(draft, bytes)
    await rename(draft, join(folder, String(partNumber)))
  }

  async partNumbers(recording: RecordingRecord): Promise<number[]> {
    // A folder that can't be read, such as one not made yet, counts as empty. Drafts drop out
    // because their names become NaN, and the numeric sort puts 2 before 10.
    const names = await readdir(this.#partsOf(recording)).catch(() => [])
    return names
      .map(Number)
      .filter(Number.isInteger)
      .sort((one, other) => one - other)
  }

  /** Joins the parts, and answers whether the file begins as its format demands. */
  async assemble(recording: RecordingRecord): Promise<boolean> {
    const parts = this.#partsOf(recording)
    async function* inOrder(): AsyncIterable<Buffer> {
      // Opens one part at a time; a missing number fails the stream and so rejects the whole call.
      for (let number = 1; number <= recording.part_count; number++) yield* createReadStream(join(parts, String(number)))
    }
    await pipeline(inOrder, createWriteStream(this.pathOf(recording)))
    const file = await open(this.pathOf(recording))
    const { buffer: start } = await file.read(Buffer.alloc(8)).finally(() => file.close())
    // MP4 is recognised by bytes 4 to 7, WebM by bytes 0 to 3. A shorter file leaves zeros in the
    // buffer and doesn't match.
    return recording.media_format === 'MP4' ? start.toString('latin1', 4) === 'ftyp' : start.toString('hex', 0, 4) === WEBM_START
  }

  async removeParts(recording: RecordingRecord): Promise<void> {
    await remove(this.#partsOf(recording))
  }

  async removeRecording(recording: RecordingRecord): Promise<void> {
    await remove(this.#folderOf(recording))
  }

  async removeMeeting(meetingId: string): Promise<void> {
    await remove(join(this.#folder, meetingId))
  }

  #partsOf(recording: RecordingRecord): string {
    return join(this.#folderOf(recording), 'parts')
  }

  #folderOf({ meeting_id, id }: RecordingRecord): string {
    return join(this.#folder, meeting_id, id)
  }
}

/**
 * With force, removing a folder that doesn't exist is no error.
 */
function remove(folder: string): Promise<void> {
  return rm(folder, { recursive: true, force: true })
}
