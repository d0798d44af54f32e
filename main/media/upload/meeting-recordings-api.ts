/*
 * Makes the backend calls for meeting recordings in the name of a session that the caller passes
 * in. The exported functions build a path and hand it to `call`, which picks the method, applies
 * the time limit and turns a refused reply into a `MeetingRecordingApiError`. Callers then branch
 * on the status with `isRefusal`, as the check for enabled uploads does itself.
 */
import { randomUUID } from 'node:crypto'
import type {
  MeetingRecording,
  MeetingRecordingCreateRequest,
  PartDeclaration,
  PartUploadTarget
} from '#packages/openapi-client/operations/index.ts'
import { fetchDesktopApi } from '../../core/session/fetch-desktop-api.ts'
import type { ApiSession } from '../../core/session/identity-headers.ts'

const TIMEOUT_MS = 30_000

type Operation = 'create' | 'read' | 'presign' | 'complete'
type RecordingAnswer = { recording: MeetingRecording }

/** The backend has refused a call. A call that never reached it fails as `fetch` does. */
export class MeetingRecordingApiError extends Error {
  override readonly name = 'MeetingRecordingApiError'
  readonly operation: Operation
  readonly status: number
  readonly errorCode: string | undefined

  constructor(operation: Operation, status: number, errorCode?: string) {
    super(`Meeting recording ${operation} failed: ${status}${errorCode ? ` ${errorCode}` : ''}`)
    this.operation = operation
    this.status = status
    this.errorCode = errorCode
  }
}

/**
 * False for a network failure or time-out, since those carry no status from the backend.
 */
export function isRefusal(error: unknown, status: number): error is MeetingRecordingApiError {
  return error instanceof MeetingRecordingApiError && error.status === status
}

export async function createRecording(session: ApiSession, request: MeetingRecordingCreateRequest): Promise<MeetingRecording> {
  return (await call<RecordingAnswer>(session, 'create', '', request)).recording
}

export async function getRecording(session: ApiSession, recordingId: string): Promise<MeetingRecording> {
  return (await call<RecordingAnswer>(session, 'read', pathOf(recordingId))).recording
}

export function createPartUploadUrl(
  session: ApiSession,
  recordingId: string,
  partNumber: number,
  part: PartDeclaration
): Promise<PartUploadTarget> {
  // The target is the whole answer here, not wrapped in `recording` as in the other calls.
  return call(session, 'presign', `${pathOf(recordingId)}/parts/${partNumber}/_presign`, part)
}

export async function completeRecording(session: ApiSession, recordingId: string): Promise<MeetingRecording> {
  return (await call<RecordingAnswer>(session, 'complete', `${pathOf(recordingId)}/_complete`)).recording
}

/** Asks for a recording that does not exist: an account that may not upload is not even told so. */
export async function isRecordingUploadEnabled(session: ApiSession): Promise<boolean> {
  try {
    await getRecording(session, randomUUID())
    return true
  } catch (error) {
    // A 404 shows that the account got past the permission check, which would have answered 403.
    if (isRefusal(error, 404)) return true
    if (isRefusal(error, 403)) return false
    throw error
  }
}

function pathOf(recordingId: string): string {
  // Encoding keeps the id one path segment: `a/b c` becomes `/a%2Fb%20c`.
  return `/${encodeURIComponent(recordingId)}`
}

async function call<Answer>(session: ApiSession, operation: Operation, path: string, body?: object): Promise<Answer> {
  const method = operation === 'read' ? 'GET' : 'POST'
  const reply = await fetchDesktopApi(`meeting_recordings${path}`, { category: 'api', method, body, session, timeoutMs: TIMEOUT_MS })
  if (!reply.ok) throw new MeetingRecordingApiError(operation, reply.status, await errorCodeOf(reply))
  // The cast checks nothing at run time, so a reply of another shape shows up later, in the
  // caller.
  return (await reply.json()) as Answer
}

async function errorCodeOf(reply: Response): Promise<string | undefined> {
  // A refusal may carry HTML or nothing. Without the catch, the parse error would replace the API
  // error and its status would be lost.
  const body = (await reply.json().catch(() => undefined)) as { details?: { error_code?: unknown } } | undefined
  const code = body?.details?.error_code
  return typeof code === 'string' && code !== '' ? code : undefined
}
