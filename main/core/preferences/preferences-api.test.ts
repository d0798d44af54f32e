/*
 * Runs the preferences calls against a small local HTTP server that records each request and
 * answers with whatever `status` and `reply` hold at that moment. The tests share these variables
 * and the stored session, so they depend on running in order: the first begins signed out, and the
 * second turns the server to refusals.
 */
import { once } from 'node:events'
import { mkdtempSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { app } from '#native/shell/app.ts'
import { buildSettings } from '../build-settings.ts'
import { clearStoredSession, getSession, storeSession } from '../session/stored-session.ts'
import { readServerPreferences, writeServerPreferences } from './preferences-api.ts'

// Set before any session is stored, so that the test's data goes to a folder of its own.
app.setPath('userData', mkdtempSync(join(tmpdir(), 'preferences-api-')))

const received: object[] = []
let status = 200
let reply: unknown
const server = createServer((request, response) => void answer(request, response))
async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const { method, url, headers } = request
  // The body is collected as text, which lets the test compare the exact JSON that was sent.
  received.push({ method, url, headers, body: (await request.toArray()).join('') })
  response.writeHead(status).end(JSON.stringify(reply))
}
// Port 0 lets the system pick a free one, which is known only once the server listens; the address
// is therefore built afterwards.
await once(server.listen(0, '127.0.0.1'), 'listening')
buildSettings.webappUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
afterAll(() => void server.close())

const path = '/api/desktop-bff/api/v1/users/user_preference'

it('speaks the backend’s language in both directions', async () => {
  // Without a session the call must fail before anything is sent; `received` below holds just the
  // two later requests.
  await expect(readServerPreferences()).rejects.toThrow('No auth session')
  storeSession({ token: 't1', userId: 'ann', orgId: 'acme', userEmail: 'ann@acme.test' })

  // One case each: false is taken over, null becomes the default (false for reminders), 'yes' is
  // dropped as no boolean, and a field without a switch is ignored.
  reply = { desktop: { meeting: { detect_meetings: false, meeting_reminders: null, prefer_bot_recording: 'yes', unknown: true } } }
  expect(await readServerPreferences()).toEqual({ meetingDetection: false, scheduledMeetings: false })
  await writeServerPreferences({ meetingVideoRecording: false })
  const headers = { authorization: 'Bearer t1', 'x-client-type': 'desktop', 'x-kiroa-user-id': 'ann', 'x-kiroa-org-id': 'acme' }
  expect(received).toMatchObject([
    { method: 'GET', url: `${path}/desktop`, headers },
    { method: 'PATCH', url: path, headers, body: '{"desktop":{"meeting":{"record_meeting_video":false}}}' }
  ])
  // With no desktop part at all the result is empty and not filled with defaults, unlike a field
  // that is null.
  reply = {}
  expect(await readServerPreferences()).toEqual({})
})

it('fails with the status of a refusal, which ends no session', async () => {
  storeSession({ token: 't1', userId: 'ann', orgId: 'acme', userEmail: '' })
  status = 401
  await expect(readServerPreferences()).rejects.toMatchObject({ message: 'Preferences read failed: 401', status: 401 })
  await expect(writeServerPreferences({})).rejects.toThrow('Preferences write failed: 401')
  // The session must outlive the 401, so a refused preference call does not sign the user out.
  expect(getSession()).toBeDefined()
  clearStoredSession()
})
