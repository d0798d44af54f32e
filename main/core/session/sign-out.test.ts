import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import { sendToPage } from '../channels/send-to-page.ts'
import { secureStorage } from '../storage.ts'
import { AUTH_EVENTS, authEmitter } from './auth-events.ts'
import { endBeforeSignOut, expireSession, logout } from './sign-out.ts'
import { getSession, storeSession } from './stored-session.ts'

vi.mock('../channels/send-to-page.ts')
app.setPath('userData', mkdtempSync(join(tmpdir(), 'sign-out-')))

const session = { token: 't1', userId: 'ann', orgId: 'acme', userEmail: '' }
const steps: string[] = []
const note = (step: string) => steps.push(`${step} ${getSession()?.userId ?? 'nobody'}`)
let endRecording: () => Promise<unknown>
let isRecording = false

endBeforeSignOut('stop the recording', () => endRecording(), { isUnderWay: () => isRecording, afterExpiry: 'Then it goes on.' })
endBeforeSignOut('do what fails', () => {
  throw new Error('no')
})
authEmitter.on(AUTH_EVENTS.LOGOUT, () => {
  throw new Error('no')
})
authEmitter.on(AUTH_EVENTS.LOGOUT, (hasExpired) => note(hasExpired ? 'expiry' : 'logout'))

beforeEach(() => {
  vi.useFakeTimers()
  vi.mocked(sendToPage).mockClear()
  steps.length = 0
  endRecording = async () => {
    note('stop')
    await new Promise((resolve) => setTimeout(resolve, 75_000))
    note('saved')
  }
  storeSession(session)
})
afterEach(() => void vi.useRealTimers())

it('ends what is running, then forgets the session, then tells the listeners, whatever fails on the way', async () => {
  const done = Promise.all([logout(), logout()])
  await vi.advanceTimersByTimeAsync(75_000)
  await done
  expect(steps).toEqual(['stop ann', 'saved ann', 'logout nobody'])

  await logout()
  expect(steps.slice(3)).toEqual(['logout nobody'])
})

it('does not wait for ever', async () => {
  endRecording = () => new Promise(() => undefined)
  const done = logout()
  await vi.advanceTimersByTimeAsync(80_000)
  await done
  expect(steps).toEqual(['logout nobody'])
})

it('expires at once, while the recording still ends', async () => {
  void expireSession('t1')
  expect(steps).toEqual(['stop ann', 'expiry nobody'])
  expect(vi.mocked(sendToPage).mock.calls).toEqual([
    [undefined, 'auth:session-expired', { message: 'Your session has expired. Please log in again.' }]
  ])
  await vi.advanceTimersByTimeAsync(75_000)
  expect(steps.at(-1)).toBe('saved nobody')
})

it('tells of an expiry once, whoever else finds it, and not of one during the user’s own sign-out', async () => {
  endRecording = async () => undefined
  // Two requests are refused, and the page asks for more before it signs out itself.
  for (const refused of ['t1', 't1', undefined]) void expireSession(refused)
  await logout()
  expect(steps).toEqual(['expiry nobody', 'logout nobody', 'logout nobody'])

  storeSession(session)
  const done = logout()
  void expireSession('t1')
  await done
  expect(steps.slice(3)).toEqual(['logout nobody', 'logout nobody'])
})

it('asks the backend once more before it interrupts a recording', async () => {
  vi.useRealTimers()
  endRecording = async () => note('stop')
  isRecording = true
  const fetch = vi.spyOn(globalThis, 'fetch')
  const answerWith = (status: number) => fetch.mockImplementationOnce(async () => new Response('', { status }))
  answerWith(200)
  await expireSession('t1')
  fetch.mockRejectedValueOnce(new TypeError('fetch failed'))
  await expireSession('t1')
  expect(fetch).toHaveBeenCalledTimes(2)
  expect(steps).toEqual([])

  answerWith(401)
  await expireSession('t1')
  expect(steps).toEqual(['stop ann', 'expiry nobody'])
  expect(vi.mocked(sendToPage).mock.lastCall?.[2]).toEqual({ message: 'Your session has expired. Please log in again. Then it goes on.' })
  isRecording = false
  fetch.mockRestore()
})

it('leaves alone a newer sign-in and one that cannot be read at the moment', () => {
  void expireSession('t0')
  const isAvailable = vi.spyOn(secureStorage(), 'isEncryptionAvailable').mockReturnValue(false)
  void expireSession()
  void expireSession('t1')
  isAvailable.mockRestore()
  expect(steps).toEqual([])
  expect(getSession()).toEqual(session)
})
