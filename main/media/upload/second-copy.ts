import { getSession } from '../../core/session/stored-session.ts'
import { withinLimit } from '../../core/within-limit.ts'
import { fileSystem } from './file-system.ts'
import { getRecording } from './meeting-recordings-api.ts'
import { StoredUpload } from './stored-upload.ts'

const PATIENCE_MS = 3000

/** Whether the video in this folder plays in Kiroa, too. What is uploaded may still be processed there, or have failed to be. */
export async function hasSecondCopy(root: string): Promise<boolean> {
  const stored = new StoredUpload(fileSystem, root)
  const upload = await stored.read()
  const session = getSession()
  if (upload.isReady || !upload.uploaded || !upload.recordingId || !session) return upload.isReady === true
  const remote = await withinLimit(PATIENCE_MS, getRecording(session, upload.recordingId)).catch(() => undefined)
  if (remote?.status !== 'READY') return false
  await stored.note({ ...upload, isReady: true })
  return true
}
