import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import * as reporting from './error-reporting.ts'
import { installIpcErrorReporting, type reportHandlerErrors } from './handler-errors.ts'

interface Report {
  message?: string
  exception?: { values: { type: string; value: string }[] }
  level?: string
  tags: Record<string, string>
  user?: { id?: string }
  breadcrumbs?: { message: string; category: string }[]
}

/** A reporting service: takes envelopes of lines of JSON, the last of which is the report. */
const reports: Report[] = []
const server = createServer((request, response) => {
  let envelope = ''
  request.on('data', (chunk: Buffer) => (envelope += chunk.toString()))
  request.on('end', () => {
    reports.push(JSON.parse(envelope.trim().split('\n').at(-1) ?? '') as Report)
    response.end('{}')
  })
})
let address: string
beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  address = `http://0123456789abcdef0123456789abcdef@127.0.0.1:${(server.address() as AddressInfo).port}/7`
})
afterAll(() => {
  server.closeAllConnections()
  server.close()
})

it('reports errors with what led to them, from the first one on', { timeout: 60_000 }, async () => {
  reporting.captureMessage('before the start')
  reporting.initErrorReporting(address)
  reporting.setErrorReportUser({ userId: 'u1', userEmail: 'ann@acme.com', orgId: 'o1' })
  reporting.setRecordingTags({ recordingMode: 'mic-only', headphonesConnected: false })
  for (let step = 1; step <= 120; step++) reporting.addRecordingBreadcrumb({ message: `step ${step}` })
  reporting.captureException(new RangeError('out of range'), { tags: { recording_phase: 'start' } })
  reporting.captureMessage('API 401')

  await vi.waitFor(() => expect(reports).toHaveLength(1), 30_000)
  const tags = { app: 'desktop', process: 'main', org_id: 'o1', recording_mode: 'mic-only', headphones_connected: 'false' }
  expect(reports[0]).toMatchObject({
    environment: 'production',
    exception: { values: [{ type: 'RangeError', value: 'out of range' }] },
    tags: { ...tags, recording_phase: 'start' },
    user: { id: 'u1', email: 'ann@acme.com' }
  })
  expect(reports[0]?.breadcrumbs).toHaveLength(100)
  expect(reports[0]?.breadcrumbs?.at(-1)).toMatchObject({ category: 'recording', message: 'step 120' })

  reporting.clearRecordingTags()
  reporting.clearErrorReportUser()
  reporting.captureMessage('API 500', { level: 'error' })
  await vi.waitFor(() => expect(reports).toHaveLength(2), 30_000)
  expect(reports[1]).toMatchObject({ message: 'API 500', level: 'error', tags: { app: 'desktop', process: 'main' } })
  expect(reports[1]?.tags).not.toHaveProperty('org_id')
  expect(reports[1]?.user?.id).toBeUndefined()
})

it('reports what a channel handler throws and still lets the page know', async () => {
  let wrap: typeof reportHandlerErrors | undefined
  installIpcErrorReporting({ wrapHandlers: (wrapper) => (wrap = wrapper) })
  const failure = new Error('no such note')
  const failing = wrap?.('note-draft:get', () => Promise.reject(failure))
  await expect(failing?.()).rejects.toBe(failure)
  await vi.waitFor(() => expect(reports).toHaveLength(3), 30_000)
  expect(reports[2]?.tags).toMatchObject({ ipc_channel: 'note-draft:get' })

  const sum = wrap?.('sum', (a: number, b: number) => a + b)
  await expect(sum?.(1, 2)).resolves.toBe(3)
})
