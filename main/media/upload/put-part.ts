import { request as plainRequest } from 'node:http'
import { request as secureRequest } from 'node:https'

const PART_PUT_TIMEOUT_MS = 5 * 60_000

/**
 * Sends a part to the object storage and answers with the status. It does without `fetch`, which adds headers of its own and keeps
 * copies of the body.
 */
export function putPart(url: string, headers: Record<string, string>, body: Uint8Array, signal: AbortSignal): Promise<number> {
  return new Promise((resolve, reject) => {
    const send = new URL(url).protocol === 'http:' ? plainRequest : secureRequest
    const request = send(url, { method: 'PUT', headers, signal }, (reply) => resolve(reply.resume().statusCode ?? 0))
    const timer = setTimeout(() => request.destroy(new Error('The part took too long')), PART_PUT_TIMEOUT_MS)
    request.on('close', () => clearTimeout(timer))
    // A socket fails with the same codes as a file, and must not be taken for one.
    request.on('error', (cause) => reject(new Error('part transfer failed', { cause })))
    request.end(body)
  })
}
