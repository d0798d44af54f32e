/*
 * Sends parts with `putPart` to a real HTTP server on a free port of this computer. Each test
 * starts the transfer, picks up the arriving request with `nextRequest`, and decides whether it is
 * answered.
 */
import { once } from 'node:events'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, afterEach, expect, it, vi } from 'vitest'
import { putPart } from './put-part.ts'
import { stateAfter } from './upload-failures.ts'

const server = createServer()
await once(server.listen(0, '127.0.0.1'), 'listening')
const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/part?signature=s`
const nextRequest = async () => (await once(server, 'request')) as [IncomingMessage, ServerResponse]
afterEach(() => vi.useRealTimers())
afterAll(() => void server.close())

it('sends the body with the given headers and none of its own, and follows no redirect', async () => {
  const status = putPart(url, { 'x-checksum': 'c' }, Buffer.from('bytes'), new AbortController().signal)
  const [request, response] = await nextRequest()
  expect(Object.keys(request.headers).sort()).toEqual(['connection', 'content-length', 'host', 'x-checksum'])
  expect([request.method, request.url, (await request.toArray()).join('')]).toEqual(['PUT', '/part?signature=s', 'bytes'])
  response.writeHead(307, { location: '/elsewhere' }).end('Moved')
  expect(await status).toBe(307)
})

it('sends nothing unencrypted over a network', async () => {
  // This address is not accepted as this computer, so `putPart` picks the HTTPS client, which
  // refuses an `http:` address before it connects.
  const elsewhere = url.replace('127.0.0.1', '127.0.0.2')
  const request = vi.fn()
  server.once('request', request)
  await expect(putPart(elsewhere, {}, Buffer.from('bytes'), new AbortController().signal)).rejects.toThrow('Protocol "http:" not supported')
  server.off('request', request)
  expect(request).not.toHaveBeenCalled()
})

it.each(['a pause', 'five minutes'])('gives a stalled transfer up after %s', async (cause) => {
  // Faking just these two functions lets the five minutes pass at once while the sockets work as
  // usual.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const cancellation = new AbortController()
  const outcome = putPart(url, {}, Buffer.from('bytes'), cancellation.signal).catch(stateAfter)
  // The transfer must have reached the server, which then leaves it unanswered.
  await nextRequest()
  if (cause === 'a pause') cancellation.abort()
  else vi.advanceTimersByTime(5 * 60_000)
  // `putPart` rejects with the same error for both causes, so a pause looks like a network failure
  // here.
  expect(await outcome).toEqual({ status: 'failed', reason: 'network' })
})
