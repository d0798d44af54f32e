import { randomUUID } from 'node:crypto'
import type { RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import { playbackName } from '../session/session-folder.ts'
import { recordingFormat } from '../value-checks.ts'

/** The addresses under which a page may play recordings: one for each, which cannot be guessed. */
export class PreviewTokens {
  readonly #bySession = new Map<string, { url: string; path: string }>()

  /** An earlier address of the recording ends here. */
  previewUrl(recording: RecordingIndexEntry, path: string): string {
    const url = `meeting-media://${randomUUID()}/${playbackName(recordingFormat(recording))}`
    this.#bySession.set(recording.sessionId, { url, path })
    return url
  }

  revoke(sessionId: string): void {
    this.#bySession.delete(sessionId)
  }

  /** Only for an address exactly as it was given out. */
  resolve(url: string): string | null {
    return [...this.#bySession.values()].find((preview) => preview.url === url)?.path ?? null
  }
}
