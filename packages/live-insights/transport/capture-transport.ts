import { meetingUrl, postOf, type TransportOptions } from './request.ts'

/** Below 500, only these are worth another try. */
const RETRYABLE_STATUSES = [401, 408, 425, 429]

/** How this device's capture of a session stands, and up to which final. */
export interface LiveInsightCaptureRequest {
  recording_session_id: string
  action: 'heartbeat' | 'pause' | 'finish'
  last_seq: number
}

/** Only "failed" is worth another try. */
export type CaptureResult = { kind: 'accepted' | 'unsupported' } | { kind: 'failed'; reason: string } | { kind: 'refused'; status: number }

export interface CaptureTransport {
  /** Never fails. */
  capture(meetingId: string, request: LiveInsightCaptureRequest, options?: { signal?: AbortSignal }): Promise<CaptureResult>
}

export function createCaptureTransport({ baseUrl, fetch = globalThis.fetch }: TransportOptions): CaptureTransport {
  return {
    async capture(meetingId, request, { signal } = {}) {
      try {
        const { ok, status } = await fetch(`${meetingUrl(baseUrl, meetingId)}/capture`, { ...postOf(request), signal })
        if (ok) return { kind: 'accepted' }
        if (status >= 500 || RETRYABLE_STATUSES.includes(status)) return { kind: 'failed', reason: `HTTP ${status}` }
        return { kind: 'refused', status }
      } catch (error) {
        return { kind: 'failed', reason: (error instanceof Error && error.message) || 'Network request failed' }
      }
    }
  }
}
