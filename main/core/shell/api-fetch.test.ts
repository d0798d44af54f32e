import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { createServer, type IncomingHttpHeaders, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeEach, expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import { buildSettings } from '../build-settings.ts'
import { sendToPage } from '../channels/send-to-page.ts'
import { getSession, storeSession } from '../session/stored-session.ts'

vi.mock('../channels/send-to-page.ts')
app.setPath('userData', mkdtempSync(join(tmpdir(), 'api-fetch-')))

const session = { token: 't1', userId: 'ann', orgId: 'acme', userEmail: 'ann@acme.test' }
const refusal = { ok: false, headers: {} }

/** The backend: it answers with the status that ends the path, and keeps what it was sent. */
const received: { method?: string; headers: IncomingHttpHeaders; body: string }[] = []
let beforeAnswer = (): void => undefined
const server = createServer((request, response) => void answer(request, response))
async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { method, headers, url = '' } = request
  received.push({ method, headers, body: (await request.toArray()).join('') })
  beforeAnswer()
  if (url === '/silent') return
  if (url === '/broken') response.writeHead(200, { 'content-length': 100 }).write('half', () => response.destroy())
  else if (url.includes('?')) response.writeHead(Number(url.slice(1, 4)), { location: url.slice(5) }).end()
  else response.writeHead(Number(url.slice(1)), { 'X-Page': '2' }).end('{"id":1}')
}
await once(server.listen(0, '127.0.0.1'), 'listening')
const { port } = server.address() as AddressInfo
const origin = `http://127.0.0.1:${port}`
// The address counts from the moment the module loads.
buildSettings.webappUrl = origin
const { apiFetch } = await import('./api-fetch.ts')

afterAll(() => void server.close())
beforeEach(() => {
  received.length = 0
  beforeAnswer = () => undefined
  vi.mocked(sendToPage).mockClear()
  storeSession(session)
})

it('sends a request in the user’s name and gives back the whole reply', async () => {
  const headers = { authorization: 'Bearer forged', 'Content-Type': 'application/json' }
  expect(await apiFetch({ url: `${origin}/201`, method: 'POST', headers, body: '{"a":1}' })).toEqual({
    ok: true,
    status: 201,
    statusText: 'Created',
    headers: expect.objectContaining({ 'x-page': '2' }) as unknown,
    body: '{"id":1}'
  })
  expect(received).toMatchObject([
    {
      method: 'POST',
      body: '{"a":1}',
      headers: {
        authorization: 'Bearer t1',
        'content-type': 'application/json',
        'x-client-type': 'desktop',
        'x-kiroa-user-id': 'ann',
        'x-kiroa-org-id': 'acme',
        'x-kiroa-user-email': 'ann@acme.test'
      }
    }
  ])
})

it.each(['', 'łukasz@acme.test', 'müller@acme.test', 'ann@acme.test\n'])(
  'leaves out the address %j, and a body where none can be',
  async (userEmail) => {
    storeSession({ ...session, userEmail })
    expect(await apiFetch({ url: `${origin}/403`, method: 'GET', headers: {}, body: 'x' })).toMatchObject({ ok: false, status: 403 })
    await apiFetch({ url: `${origin}/200`, method: 'POST', headers: {}, body: '' })
    expect(received.map(({ method, body }) => [method, body])).toEqual([
      ['GET', ''],
      ['POST', '']
    ])
    expect(received[0]!.headers).not.toHaveProperty('x-kiroa-user-email')
    expect(getSession()).toBeDefined()
  }
)

it.each([
  ['/api/v1/meetings', 400, 'Bad Request', 'invalid_url'],
  [`http://ann:secret@127.0.0.1:${port}/200`, 400, 'Bad Request', 'invalid_url'],
  ['https://example.com/', 403, 'Forbidden', 'host_not_allowed'],
  [`http://127.0.0.1:${port + 1}/200`, 403, 'Forbidden', 'host_not_allowed'],
  [`https://127.0.0.1:${port}/200`, 403, 'Forbidden', 'host_not_allowed']
])('sends nothing to %s', async (url, status, statusText, error) => {
  expect(await apiFetch({ url, headers: {} })).toEqual({ ...refusal, status, statusText, body: JSON.stringify({ error }) })
  expect(received).toEqual([])
})

it('follows a redirect within the backend, and none that leads away from it', async () => {
  const post = (path: string) => apiFetch({ url: origin + path, method: 'POST', headers: {}, body: 'x' })
  expect(await post('/307?/303?/200')).toMatchObject({ status: 200 })
  expect(received.splice(0).map(({ method, body }) => method + body)).toEqual(['POSTx', 'POSTx', 'GET'])
  expect(await post(`/307?http://localhost:${port}/200`)).toMatchObject({ ok: false, status: 307 })
  expect(received).toHaveLength(1)
})

it('ends the session when its token is refused, but not a newer one', async () => {
  beforeAnswer = () => storeSession({ ...session, token: 't2' })
  expect(await apiFetch({ url: `${origin}/401`, headers: {} })).toMatchObject({ status: 401 })
  expect(getSession()?.token).toBe('t2')

  beforeAnswer = () => undefined
  await apiFetch({ url: `${origin}/401`, headers: {} })
  expect(getSession()).toBeUndefined()
  expect(sendToPage).toHaveBeenCalledOnce()

  const answer = await apiFetch({ url: `${origin}/200`, headers: {} })
  expect(answer).toEqual({ ...refusal, status: 401, statusText: 'Unauthorized', body: '{"error":"Not authenticated"}' })
  expect(sendToPage).toHaveBeenCalledTimes(2)
  expect(received).toHaveLength(2)
})

it('tells a lost connection from a request that cannot be sent, and from one that was not', async () => {
  const lost = {
    ...refusal,
    status: 0,
    statusText: 'Network Error',
    body: '{"error":"network_error"}',
    isNetworkError: true,
    isUnsent: false
  }
  expect(await apiFetch({ url: `${origin}/broken`, headers: {} })).toEqual(lost)
  expect(await apiFetch({ url: `${origin}/200`, headers: { 'no header': '' } })).toMatchObject({ status: 500, isNetworkError: false })
  expect(await apiFetch({ url: `${origin}/silent`, headers: {}, timeoutMs: 50 })).toEqual(lost)
  server.close()
  server.closeAllConnections()
  expect(await apiFetch({ url: `${origin}/200`, headers: {} })).toEqual({ ...lost, isUnsent: true })
})
