import { getSession } from '../../core/session/stored-session.ts'
import { withinLimit } from '../../core/within-limit.ts'
import { fileSystem } from './file-system.ts'
import { getRecording, isRefusal } from './meeting-recordings-api.ts'
import { StoredUpload } from './stored-upload.ts'

const PATIENCE_MS = 3000

/**
 * Whether the video in this folder plays in Kiroa, too. What is uploaded may still be processed there, have failed to be, or have
 * been deleted since. Without an answer the last one holds.
 */
export async function hasSecondCopy(root: string): Promise<boolean> {
  const stored = new StoredUpload(fileSystem, root)
  const upload = await stored.read()
  const session = getSession()
  if (!upload.uploaded || !upload.recordingId || !session) return false
  const isReady = await withinLimit(PATIENCE_MS, getRecording(session, upload.recordingId)).then(
    ({ status }) => status === 'READY',
    (error: unknown) => upload.isReady === true && !isRefusal(error, 404)
  )
  if (isReady !== (upload.isReady === true)) await stored.note({ ...upload, isReady })
  return isReady
}
