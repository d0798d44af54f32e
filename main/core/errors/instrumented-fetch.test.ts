import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { network } from '../network/network.ts'
import * as reporting from './error-reporting.ts'
import { instrumentedFetch } from './instrumented-fetch.ts'
import * as suppressed from './suppressed-reports.ts'

vi.mock('./error-reporting.ts')
vi.mock('./suppressed-reports.ts')

const server = createServer((request, response) => {
  response.writeHead(Number(/\d+/.exec(request.url ?? '')?.[0])).end('body')
})
let origin: string
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => void server.close())
beforeEach(() => void vi.clearAllMocks())

/** Everything that a request left behind. */
const traces = () => ({
  breadcrumbs: vi.mocked(reporting.addBreadcrumb).mock.calls,
  messages: vi.mocked(reporting.captureMessage).mock.calls,
  exceptions: vi.mocked(reporting.captureException).mock.calls,
  counts: vi.mocked(suppressed.recordSuppressedErrorReport).mock.calls
})
const none = { breadcrumbs: [], messages: [], exceptions: [], counts: [] }

it('returns every reply unread and notes it by its status', async () => {
  const send = async (status: number) => {
    vi.clearAllMocks()
    const reply = await instrumentedFetch(`${origin}/status/${status}?token=x`, { category: 'calendar', method: 'POST' })
    expect([reply.status, await reply.text()]).toEqual([status, 'body'])
    return traces()
  }
  const request = (status: number) => ({
    url: `${origin}/status/<redacted>?token=`,
    method: 'POST',
    status,
    duration_ms: expect.any(Number) as number
  })
  expect(await send(201)).toEqual({ ...none, breadcrumbs: [['calendar', { data: request(201) }]] })
  expect(await send(401)).toEqual(none)
  expect(await send(404)).toEqual({
    ...none,
    breadcrumbs: [['calendar', { level: 'warning', data: request(404) }]],
    counts: [['http_404']]
  })
  expect(await send(503)).toEqual({
    ...none,
    messages: [['API 503', { level: 'error', tags: { api_category: 'calendar' }, contexts: { request: request(503) } }]]
  })
})

it('notices that the network is back with the first answer after a while without any, and no more often', async () => {
  let now = 100_000
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now)
  const isBack = vi.fn()
  network.on('back', isBack)
  const send = async (...answers: boolean[]) => {
    for (const isAnswered of answers)
      await instrumentedFetch(isAnswered ? `${origin}/503` : 'http://127.0.0.1:9', { category: 'api' }).catch(() => {})
    return isBack.mock.calls.length
  }
  expect(await send(true, false, true)).toBe(0)
  now += 60_000
  expect(await send(true)).toBe(0)
  now += 60_000
  expect(await send(false, false)).toBe(0)
  // Every other request of a busy backend fails.
  expect(await send(true, false, true, false, true)).toBe(1)
  network.off('back', isBack)
  clock.mockRestore()
})

it('passes a failure on, counted when it will pass and reported when not', async () => {
  const closed = createServer().listen(0, '127.0.0.1')
  await once(closed, 'listening')
  const url = `http://127.0.0.1:${(closed.address() as AddressInfo).port}/x`
  await new Promise((resolve) => closed.close(resolve))
  const refused = await instrumentedFetch(url, { category: 'api' }).catch((error: unknown) => error)
  expect(refused).toBeInstanceOf(TypeError)
  expect(traces()).toMatchObject({
    breadcrumbs: [['api', { level: 'warning', data: { url, method: 'GET', network_error: 'connection' } }]],
    counts: [['network_connection', refused]],
    exceptions: []
  })

  vi.clearAllMocks()
  const wrong = await instrumentedFetch('no address', { category: 'api' }).catch((error: unknown) => error)
  expect(traces()).toMatchObject({
    ...none,
    exceptions: [[wrong, { tags: { network: 'failed', api_category: 'api' }, contexts: { request: { url: 'no address' } } }]]
  })
})
