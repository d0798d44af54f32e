import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ScriptedGateway } from './test-support/scripted-gateway.ts'
import { bootstrapTranscriptionSession } from './transcription-session.ts'

const auth = { token: 't1', userId: 'ann', orgId: 'acme', userEmail: '' }
const unavailable = { success: false, code: 'session_unavailable', message: 'Session issuance is temporarily unavailable.' }

let gateway: ScriptedGateway
const ask = (signal = new AbortController().signal) => bootstrapTranscriptionSession({ baseUrl: `http://${gateway.host}//`, auth, signal })

beforeEach(async () => {
  gateway = await ScriptedGateway.open()
})
afterEach(() => {
  vi.useRealTimers()
  gateway.close()
})

it('brings a session, and names no e-mail where there is none', async () => {
  expect(await ask()).toMatchObject({ success: true, session: 'sealed+/=' })
  expect(gateway.sessionRequests[0]?.headers).not.toHaveProperty('x-kiroa-user-email')
})

it.each([
  [500, '<html>', unavailable],
  [200, 'null', unavailable],
  [200, '[]', unavailable],
  [200, '{"success":true,"session":"s"}', unavailable],
  [200, '{"success":true,"session":7,"expiresAt":1}', unavailable],
  [403, '{"success":false,"code":"cross_tenant_mismatch","message":"No"}', { success: false, code: 'cross_tenant_mismatch', message: 'No' }]
])('reads the answer %d %s', async (status, body, reply) => {
  gateway.onSessionRequest = (response) => void response.writeHead(status).end(body)
  expect(await ask()).toEqual(reply)
})

it('gives up after 15 seconds, and at once when it is told to', async () => {
  gateway.onSessionRequest = () => {}
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const late = ask()
  await vi.advanceTimersByTimeAsync(15_000)
  expect(await late).toEqual(unavailable)
  const cancel = new AbortController()
  const cancelled = ask(cancel.signal)
  cancel.abort()
  expect(await cancelled).toEqual(unavailable)
})
