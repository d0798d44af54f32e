import { request as plainRequest } from 'node:http'
import { request as secureRequest } from 'node:https'
import { isThisComputer } from '../../core/shell/url-allow-lists.ts'

const PART_PUT_TIMEOUT_MS = 5 * 60_000

/**
 * Sends a part to the object storage and answers with the status. It does without `fetch`, which adds headers of its own and keeps
 * copies of the body. An unencrypted address is refused, but for one on this computer.
 */
export function putPart(url: string, headers: Record<string, string>, body: Uint8Array, signal: AbortSignal): Promise<number> {
  return new Promise((resolve, reject) => {
    const { protocol, hostname } = new URL(url)
    const send = protocol === 'http:' && isThisComputer(hostname) ? plainRequest : secureRequest
    const request = send(url, { method: 'PUT', headers, signal }, (reply) => resolve(reply.resume().statusCode ?? 0))
    const timer = setTimeout(() => request.destroy(new Error('The part took too long')), PART_PUT_TIMEOUT_MS)
    request.on('close', () => clearTimeout(timer))
    // A socket fails with the same codes as a file, and must not be taken for one.
    request.on('error', (cause) => reject(new Error('part transfer failed', { cause })))
    request.end(body)
  })
}
