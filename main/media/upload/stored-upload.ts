import { join } from 'node:path'
import type { UploadFileSystem } from './file-system.ts'
import { log } from './upload-log.ts'

const UPLOAD_STATE_FILE = 'upload.json'

interface UploadRecord {
  /** Tells the backend's recordings of one file apart. */
  attempt: number
  recordingId?: string
  /** The backend holds the whole file. */
  uploaded?: true
  /** When it was last asked, the backend had made a video of the file that plays. */
  isReady?: boolean
}

/** What a recording's folder remembers of its upload, so that a later run of the app can go on with it. */
export class StoredUpload {
  readonly #fileSystem: UploadFileSystem
  readonly #path: string

  constructor(fileSystem: UploadFileSystem, root: string) {
    this.#fileSystem = fileSystem
    this.#path = join(root, UPLOAD_STATE_FILE)
  }

  /** Whatever is missing or damaged reads as an upload not yet begun. */
  async read(): Promise<UploadRecord> {
    const stored = await this.#fileSystem.readJson(this.#path).catch(() => undefined)
    const { attempt, recordingId, uploaded, isReady } = (stored ?? {}) as Record<string, unknown>
    return {
      attempt: typeof attempt === 'number' && attempt >= 1 ? Math.floor(attempt) : 1,
      ...(typeof recordingId === 'string' && { recordingId }),
      ...(uploaded === true && { uploaded }),
      ...(isReady === true && { isReady })
    }
  }

  write(record: UploadRecord): Promise<void> {
    return this.#fileSystem.writeJson(this.#path, record)
  }

  /** Writes down what has happened at the backend already, and stays true when it cannot be written. */
  async note(record: UploadRecord): Promise<void> {
    await this.write(record).catch(({ code }: NodeJS.ErrnoException) => log.warn('The state of an upload could not be saved', { code }))
  }

  async markUploaded(): Promise<void> {
    await this.note({ ...(await this.read()), uploaded: true })
  }
}
