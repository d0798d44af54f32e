import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { buildIntakeUrl, LogIntake } from './log-intake.ts'

const options = { token: 'pub1', source: 'main' }
const QUERY = '/api/v2/logs?dd-api-key=pub1&ddsource=main&service=kiroa-desktop'

it.each([
  ['datadoghq.eu', 'https://browser-intake-datadoghq.eu'],
  ['logs.example.com', 'https://browser-intake-logs.example.com'],
  ['http://localhost:4810', 'http://localhost:4810']
])('finds the intake of %s', (site, origin) => {
  expect(buildIntakeUrl({ site, ...options })).toBe(origin + QUERY)
})

describe('batches', () => {
  const post = vi.fn<(url: string, request: { body: string }) => Promise<Response>>()
  const sizes = () => post.mock.calls.map(([, { body }]) => (JSON.parse(body) as unknown[]).length)
  beforeEach(() => {
    vi.useFakeTimers()
    vi.stubGlobal('fetch', post.mockReset().mockResolvedValue(new Response()))
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  it('leave at once when full, else five seconds after their first entry', async () => {
    const intake = new LogIntake('http://intake.test')
    for (let entry = 0; entry < 150; entry++) intake.add({ entry })
    expect(sizes()).toEqual([100])
    await vi.advanceTimersByTimeAsync(4999)
    intake.add({ entry: 150 })
    expect(sizes()).toEqual([100])
    await vi.advanceTimersByTimeAsync(1)
    expect(sizes()).toEqual([100, 51])
    await vi.advanceTimersByTimeAsync(60_000)
    expect(sizes()).toEqual([100, 51])
  })

  it('lose only the entry that has no JSON form', async () => {
    const intake = new LogIntake('http://intake.test')
    intake.add({ message: 'fine' })
    intake.add({ big: 1n })
    await intake.flush()
    expect(post.mock.lastCall?.[1].body).toBe('[{"message":"fine"}]')
  })

  it('hold a quit up for two seconds at most, and not at all when there is nothing to send', async () => {
    const intake = new LogIntake('http://intake.test')
    await intake.flush()
    expect(post).not.toHaveBeenCalled()

    post.mockReturnValue(new Promise(() => {}))
    intake.add({})
    const flushed = vi.fn<() => void>()
    const flush = intake.flush().then(flushed)
    await vi.advanceTimersByTimeAsync(1999)
    expect(flushed).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1)
    await flush
  })
})

it('posts a redacted JSON array and shrugs off a missing intake', async () => {
  const received: string[] = []
  const server = createServer((request, response) => {
    received.push(`${request.method} ${request.url} ${request.headers['content-type']}`)
    request.on('data', (chunk: Buffer) => received.push(chunk.toString())).on('end', () => response.writeHead(202).end('{}'))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const site = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const intake = new LogIntake(buildIntakeUrl({ site, ...options }))
  intake.add({ message: 'Hello\nann@acme.com', token: 'abc' })
  await intake.flush()
  expect(received).toEqual([`POST ${QUERY} application/json`, '[{"message":"Hello\\n[email]","token":"[redacted]"}]'])

  server.closeAllConnections()
  await new Promise((resolve) => server.close(resolve))
  intake.add({ message: 'nobody there' })
  await intake.flush()
})
