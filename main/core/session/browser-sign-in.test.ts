/*
 * Takes the browser sign-in through its whole course, against a real HTTP server on this machine
 * that plays the backend. A test begins a sign-in, reads the state from the address that would
 * have been opened, and hands back a link with that state and a sealed token. The outcome is read
 * from the stored session, the messages to the page and the settings. Only the opening of the
 * browser and the sending to the page are mocked. The sealed answers outlive a test, while
 * session, pending state and recorded calls are cleared before each one.
 */
import { once } from 'node:events'
import { mkdtempSync, readFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import { openUrl } from '#native/shell/open-url.ts'
import { buildSettings } from '../build-settings.ts'
import { sendToPage } from '../channels/send-to-page.ts'
import { secureStorage, settings } from '../storage.ts'
import { AUTH_EVENTS, authEmitter } from './auth-events.ts'
import { handleAuthCallback, openLoginInBrowser } from './browser-sign-in.ts'
import { endBeforeSignOut, logout } from './sign-out.ts'
import { clearStoredSession, getSession, storeSession } from './stored-session.ts'

vi.mock('#native/shell/open-url.ts')
vi.mock('../channels/send-to-page.ts')

const ann = { token: 'ann’s token', user_id: 'ann', organization_id: 'acme', user_email: 'ann@acme.test' }
/**
 * The same session as above, under the names it has once it is stored.
 */
const annSession = { token: 'ann’s token', userId: 'ann', orgId: 'acme', userEmail: 'ann@acme.test' }

/** The backend's exchange: it answers each sealed token with what the test has sealed in it, or waits for the test to answer. */
const sealed = new Map<string, { status?: number; body: unknown }>()
/**
 * Replies held open, by sealed token, until a test ends them itself.
 */
const waiting = new Map<string, ServerResponse>()
const server = createServer((request, response) => void answerExchange(request, response))
async function answerExchange(request: IncomingMessage, response: ServerResponse): Promise<void> {
  const body = JSON.parse((await request.toArray()).join('')) as { sealed: string }
  const answer = sealed.get(body.sealed)
  // A token with status 0 has its connection cut without a reply, one without a status gets 200,
  // and one that no test has sealed is left waiting.
  if (request.url !== '/api/auth/desktop-token-unseal') response.writeHead(404).end()
  else if (answer?.status === 0) response.destroy()
  else if (answer) response.writeHead(answer.status ?? 200).end(toText(answer.body))
  else waiting.set(body.sealed, response)
}
/**
 * Text is sent as it stands, so that a test can reply with something that is not JSON.
 */
const toText = (body: unknown) => (typeof body === 'string' ? body : JSON.stringify(body))

beforeAll(async () => {
  app.setPath('userData', mkdtempSync(join(tmpdir(), 'sign-in-')))
  // Port 0 lets the system choose a free port, which is known only once the server is listening.
  await once(server.listen(0, '127.0.0.1'), 'listening')
  buildSettings.webappUrl = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})
afterAll(() => void server.close())
beforeEach(() => {
  clearStoredSession()
  settings().delete('auth.pending_state')
  // Forgets the recorded calls, so that `lastCall` and `toldPage` speak of the present test alone.
  vi.clearAllMocks()
})

async function beginSignIn(): Promise<string> {
  await openLoginInBrowser()
  const url = new URL(vi.mocked(openUrl).mock.lastCall![0])
  // Checked here, so every test that begins a sign-in also checks the address it opens.
  expect([url.origin, url.pathname, url.searchParams.get('client')]).toEqual([buildSettings.webappUrl, '/desktop-auth', 'DESKTOP'])
  return url.searchParams.get('state')!
}

const link = (query: Record<string, string>) => `kiroa-desktop://auth-callback?${new URLSearchParams(query).toString()}`
/**
 * Leaves out the first argument of each call and keeps the channel with what was sent on it.
 */
const toldPage = () => vi.mocked(sendToPage).mock.calls.map(([, ...message]) => message)

it('tells the page of a browser that fails after it was taken for opened', async () => {
  await openLoginInBrowser()
  // The second argument is the callback for a browser that fails later; the mock never calls it,
  // so the test does.
  vi.mocked(openUrl).mock.lastCall![1]!()
  expect(toldPage()).toEqual([['auth:error', { error: 'No browser opened.' }]])
})

it('signs in with the link that answers the browser’s sign-in page, once', async () => {
  sealed.set('ann', { body: ann })
  const signedIn = vi.fn()
  const stop = authEmitter.on(AUTH_EVENTS.LOGIN_SUCCESS, signedIn)
  const state = await beginSignIn()

  expect(await handleAuthCallback(link({ sealed: 'ann', state }))).toBe(true)
  expect(getSession()).toEqual(annSession)
  // The message names the user but leaves out the token.
  expect(toldPage()).toEqual([['auth:success', { userId: 'ann', orgId: 'acme', userEmail: 'ann@acme.test' }]])

  // The first use has spent the state, so the very same link now fails the check.
  expect(await handleAuthCallback(link({ sealed: 'ann', state }))).toBe(false)
  expect(toldPage().at(-1)).toEqual(['auth:error', { error: 'Authentication security validation failed' }])
  expect(signedIn).toHaveBeenCalledOnce()
  // The emitter is shared by all tests in this file, so the listener has to be taken off again.
  stop()

  // The file is written after the change in memory, so it may be read only once the saving is
  // done.
  await settings().whenSaved()
  const file = readFileSync(join(app.getPath('userData'), 'settings.json'), 'utf8')
  expect(file).toContain('ann@acme.test')
  // The address is stored legibly, the token is not.
  expect(file).not.toContain('ann’s token')
})

// The last column tells whether the sign-in can still be completed afterwards. A link that is not
// an answer, or cannot be parsed, leaves it pending; a wrong state or a missing token uses it up.
it.each<[what: string, link: (state: string) => string, error: string | undefined, isStillPending: boolean]>([
  ['another link', () => 'kiroa-desktop://meeting?id=1', undefined, true],
  ['no address', () => 'kiroa-desktop://[', 'Invalid URL', true],
  ['another state', () => link({ sealed: 'ann', state: 'guess' }), 'Authentication security validation failed', false],
  ['neither state nor token', () => link({}), 'Authentication security validation failed', false],
  ['no token', (state) => link({ state }), 'Invalid authentication response', false]
])('refuses a link with %s', async (_what, linkWith, error, isStillPending) => {
  sealed.set('ann', { body: ann })
  const state = await beginSignIn()
  expect(await handleAuthCallback(linkWith(state))).toBe(false)
  expect(toldPage()).toEqual(error ? [['auth:error', { error }]] : [])
  expect(settings().has('auth.pending_state')).toBe(isStillPending)
  expect(getSession()).toBeUndefined()
})

it('lets only the sign-in begun last be completed', async () => {
  sealed.set('ann', { body: ann })
  // The two run one after the other, and the second state replaces the first, which is the one
  // kept here.
  const [first] = [await beginSignIn(), await beginSignIn()]
  expect(await handleAuthCallback(link({ sealed: 'ann', state: first }))).toBe(false)
  expect(getSession()).toBeUndefined()
})

it.each([
  ['the backend’s own words', { status: 410, body: { error: 'expired' } }, 'expired'],
  ['a refusal without words', { status: 500, body: {} }, 'Failed to unseal token'],
  ['a backend that is out of reach', { status: 0, body: '' }, expect.stringContaining('could not be reached')],
  ['a reply that is no JSON', { status: 502, body: '<html>' }, expect.stringContaining('JSON')],
  ['a session without a user', { body: { ...ann, user_id: undefined } }, 'Failed to unseal token'],
  ['a session with an empty token', { body: { ...ann, token: '' } }, 'Failed to unseal token']
])('reports %s and stores nothing', async (_what, answer, error) => {
  sealed.set('bad', answer)
  // True although the sign-in fails: it says that the link was accepted as the answer to this
  // sign-in, and the failure reaches the page as a message.
  expect(await handleAuthCallback(link({ sealed: 'bad', state: await beginSignIn() }))).toBe(true)
  expect(toldPage()).toEqual([['auth:error', { error }]])
  // The pending state lies under the same key, so the empty object shows both that it is spent and
  // that no part of a session was written.
  expect(settings().get('auth')).toEqual({})
})

it('does not keep a token that it cannot encrypt', async () => {
  sealed.set('ann', { body: ann })
  const isAvailable = vi.spyOn(secureStorage(), 'isEncryptionAvailable').mockReturnValue(false)
  await handleAuthCallback(link({ sealed: 'ann', state: await beginSignIn() }))
  // Clearing the mocks before each test keeps their replaced behaviour, so without this the later
  // tests could not store a token either.
  isAvailable.mockRestore()
  expect(toldPage()).toEqual([
    ['auth:error', { error: 'Secure storage is not available on this system. Cannot store authentication tokens safely.' }]
  ])
  expect(settings().get('auth')).toEqual({})
})

it('drops an answer that comes after a later sign-in', async () => {
  const slow = handleAuthCallback(link({ sealed: 'slow', state: await beginSignIn() }))
  // Waits until the first request has reached the server, so that the second sign-in really
  // overtakes it.
  await vi.waitFor(() => expect(waiting.has('slow')).toBe(true))
  sealed.set('ann', { body: ann })
  await handleAuthCallback(link({ sealed: 'ann', state: await beginSignIn() }))

  // A valid answer for another user, refused only because it comes too late.
  waiting.get('slow')!.end(JSON.stringify({ ...ann, user_id: 'bob' }))
  await slow
  expect(getSession()).toEqual(annSession)
  // The one message is Ann's success; the page hears nothing of the dropped answer.
  expect(toldPage()).toHaveLength(1)
})

it('waits for a sign-out under way, which would otherwise end the new session', async () => {
  storeSession({ ...annSession, userId: 'bob' })
  let finish = (): void => undefined
  // Keeps the sign-out open: the promise settles only when the test calls `finish`, which is set
  // once the sign-out runs this step.
  endBeforeSignOut('end the test', () => new Promise<void>((resolve) => (finish = resolve)))
  const signedOut = logout()
  sealed.set('ann', { body: ann })
  const signedIn = handleAuthCallback(link({ sealed: 'ann', state: await beginSignIn() }))
  // Gives the sign-in time to go wrong. Bob's session must still be there, since the new one may
  // be stored only after the sign-out has ended.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(getSession()?.userId).toBe('bob')
  finish()
  await Promise.all([signedOut, signedIn])
  expect(getSession()).toEqual(annSession)
})
