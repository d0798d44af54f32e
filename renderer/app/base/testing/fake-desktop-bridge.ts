/*
 * Stands in for the main process, so that page code can run in tests without one. Replies are
 * mocks and events are signals; the page reaches both through the global `desktopBridge`, while
 * the test holds the same objects and can change a reply or send an event at any time. The signals
 * keep their listeners in sets, whose sizes tell a test whether the page has unsubscribed.
 */
import { vi } from 'vitest'
import type { ApiFetchResponse } from '#packages/openapi-client/operations/index.ts'
import type { AuthSession, SignedInUser } from '#shared/session/auth-session.ts'
import type { UpdateChannel, UpdateStatus } from '#shared/updates/update-status.ts'

/** A signal of the main process that a test can give. */
export function signal<Values extends unknown[]>() {
  // A set, so a listener that subscribes twice is called once per event, and one unsubscribe
  // removes it.
  const listeners = new Set<(...values: Values) => void>()
  return {
    subscribe: (listener: (...values: Values) => void) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
    send: (...values: Values) => listeners.forEach((listener) => listener(...values)),
    listeners
  }
}

export const ann: AuthSession = { token: 'ann’s token', userId: 'ann', orgId: 'acme', userEmail: 'ann@acme.test' }

/** Puts a main process behind the page's bridge. Tests change its answers and send its events. */
export function fakeDesktopBridge() {
  const authSuccess = signal<[SignedInUser]>()
  const sessionExpired = signal<[{ message: string }]>()
  const authError = signal<[{ error: string }]>()
  const auth = {
    isAuthenticated: vi.fn(async () => false),
    getSession: vi.fn(async (): Promise<AuthSession | null> => null),
    login: vi.fn(async () => {}),
    logout: vi.fn(async () => {}),
    onAuthSuccess: authSuccess.subscribe,
    onSessionExpired: sessionExpired.subscribe,
    onAuthError: authError.subscribe
  }
  // Answers every request alike, with the user and organization that `ann` has, until a test
  // changes the mock.
  const apiFetch = vi.fn(async () => answer(200, { user: { id: 'ann' }, organization_id: 'acme' }))
  const recording = { getState: vi.fn(async () => ({ isRecording: false })) }
  const openExternal = vi.fn(async () => ({ success: true }))
  const update = fakeUpdater()
  vi.stubGlobal('desktopBridge', { platform: 'darwin', auth, apiFetch, recording, openExternal, update: update.bridge })
  return {
    auth,
    apiFetch,
    recording,
    openExternal,
    update,
    /** Somebody's sign-in in the browser is completed. */
    signIn(session: AuthSession) {
      // The session must be in place before the event goes out: a listener that asks for it at
      // once would otherwise still get null. `isAuthenticated` is left alone and goes on answering
      // false unless the test changes it.
      auth.getSession.mockResolvedValue(session)
      authSuccess.send(session)
    },
    failSignIn: (error: string) => authError.send({ error }),
    expireSession: () => sessionExpired.send({ message: '' }),
    // Covers the three auth signals only; the updater's listeners are counted through its own
    // signals.
    listenerCount: () => authSuccess.listeners.size + sessionExpired.listeners.size + authError.listeners.size
  }
}

function fakeUpdater() {
  const [checking, available, notAvailable, downloaded, error] = [
    signal<[]>(),
    signal<[{ version: string }]>(),
    signal<[]>(),
    signal<[{ version: string }]>(),
    signal<[{ message: string }]>()
  ]
  const bridge = {
    getStatus: vi.fn(async (): Promise<UpdateStatus> => 'idle'),
    getAvailableVersion: vi.fn(async (): Promise<string | null> => null),
    getChannel: vi.fn(async (): Promise<UpdateChannel> => 'latest'),
    install: vi.fn(async () => {}),
    onChecking: checking.subscribe,
    onAvailable: available.subscribe,
    onNotAvailable: notAvailable.subscribe,
    onDownloaded: downloaded.subscribe,
    onError: error.subscribe
  }
  // Page code sees only `bridge`; the signals beside it are for the test to send.
  return { bridge, checking, available, notAvailable, downloaded, error }
}

/** What the backend answers, as the main process hands it on. */
export function answer(status: number, body: unknown, isNetworkError?: boolean): ApiFetchResponse {
  // A string goes out as it is, so a test can send a body that is not JSON; other values are
  // serialized. `answer(404, {})` gives ok false and the body "{}". The network flag is a member
  // only when it was passed.
  return {
    ok: status >= 200 && status < 300,
    status,
    statusText: 'Text',
    headers: {},
    body: typeof body === 'string' ? body : JSON.stringify(body),
    ...(isNetworkError !== undefined && { isNetworkError })
  }
}
