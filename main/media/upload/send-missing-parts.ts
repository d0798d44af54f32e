/*
 * Works out which parts of a file the backend has not recorded at their full size, then lets a few
 * workers read them from disk and put them to addresses that the backend hands out. The workers
 * share one queue, the byte count and the list of failures. After a failure no further part is
 * begun, and the first error is thrown once the other workers have finished theirs.
 */
import { createHash } from 'node:crypto'
import type { MeetingRecording } from '#packages/openapi-client/operations/index.ts'
import { FileCutShort, isRetryable, PartRejected } from './upload-failures.ts'
import type { UploadRun } from './upload-run.ts'

const PART_CONCURRENCY = 3
const PART_ATTEMPTS = 4
const RETRY_BASE_MS = 1000
/** The transfer sets these itself. */
const UNSENDABLE_PART_HEADERS = ['content-length', 'host']

/** Sends the parts that the backend lacks. A part is read only when its turn has come, so three at most are in memory. */
export async function sendMissingParts(run: UploadRun, remote: MeetingRecording, path: string, totalBytes: number): Promise<void> {
  const { id, part_count, part_size, uploaded_parts } = remote
  // The last part takes what is left: 25 bytes in 3 parts of 10 give 10, 10 and 25 - 20 = 5.
  const sizeOf = (part: number) => (part < part_count ? part_size : totalBytes - part_size * (part_count - 1))
  // A part recorded with any other size counts as missing and is sent again.
  const done = new Set(uploaded_parts.filter((part) => part.size_bytes === sizeOf(part.part_number)).map((part) => part.part_number))
  const all = Array.from({ length: part_count }, (_, index) => index + 1)
  const pending = all.filter((part) => !done.has(part))
  let uploadedBytes = all.reduce((sum, part) => sum + (done.has(part) ? sizeOf(part) : 0), 0)
  const failures: unknown[] = []

  async function readAndSend(part: number): Promise<void> {
    const body = await run.dependencies.fileSystem.readRange(path, (part - 1) * part_size, sizeOf(part))
    if (body.length < sizeOf(part)) throw new FileCutShort(`The file ends within part ${part}`)
    await sendPart(run, id, part, body)
    uploadedBytes += body.length
    if (failures.length === 0) run.publish({ status: 'uploading', uploadedBytes, totalBytes })
  }

  async function work(): Promise<void> {
    // Nothing is awaited between the length check and the shift, so two workers cannot take the
    // same part. Errors are gathered, not thrown, or Promise.all would reject while other parts
    // are still under way.
    while (pending.length > 0 && failures.length === 0) await readAndSend(pending.shift()!).catch((error: unknown) => failures.push(error))
  }

  run.publish({ status: 'uploading', uploadedBytes, totalBytes })
  await Promise.all(Array.from({ length: PART_CONCURRENCY }, work))
  if (failures.length > 0) throw failures[0]
}

/** Every attempt asks for an address of its own, since the last one may have expired. */
async function sendPart(run: UploadRun, recordingId: string, part: number, body: Buffer): Promise<void> {
  const { api, putPart } = run.dependencies
  const declaration = { size_bytes: body.length, sha256_b64: createHash('sha256').update(body).digest('base64') }
  for (let attempt = 1; ; attempt++) {
    try {
      const { url, required_headers } = await api.createPartUploadUrl(run.session(), recordingId, part, declaration)
      const headers = Object.entries(required_headers).filter(([name]) => !UNSENDABLE_PART_HEADERS.includes(name.toLowerCase()))
      run.signal.throwIfAborted()
      const status = await putPart(url, Object.fromEntries(headers), body, run.signal)
      if (status >= 200 && status < 300) return
      // A 403 or a 5xx becomes a plain error, which isRetryable accepts; other statuses end the
      // part at once.
      throw status < 500 && status !== 403 ? new PartRejected(status) : new Error(`part upload failed: ${status}`)
    } catch (error) {
      // After a pause this throws the abort's own reason, so the run ends as stopped and not with
      // the transfer's error.
      run.signal.throwIfAborted()
      if (!isRetryable(error) || attempt === PART_ATTEMPTS) throw error
    }
    // Waits 1000, 2000 and 4000 ms after the first three failures; the fourth is thrown.
    await run.wait(RETRY_BASE_MS * 2 ** (attempt - 1))
  }
}
