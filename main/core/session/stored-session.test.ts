import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { app } from '#native/shell/app.ts'
import { setLogContextProvider } from '../log/main-log.ts'
import { settings } from '../storage.ts'
import { clearStoredSession, getIdentity, getSession, getToken, nameUserInLog, storeSession } from './stored-session.ts'

vi.mock('../log/main-log.ts', { spy: true })
app.setPath('userData', mkdtempSync(join(tmpdir(), 'session-')))

it('encrypts a token that an earlier version kept in the clear', () => {
  settings().set('auth', { token: 'plain', userId: 'ann', orgId: 'acme', userEmail: '' })
  const session = { token: 'plain', userId: 'ann', orgId: 'acme', userEmail: '' }
  expect([getSession(), getSession()]).toEqual([session, session])
  expect(settings().get('auth')).toMatchObject({ encrypted: true, token: expect.not.stringContaining('plain') as string })
})

it('gives no session without its user, and no token that it cannot decrypt', () => {
  storeSession({ token: 'secret', userId: 'ann', orgId: 'acme', userEmail: '' })
  settings().delete('auth.userId')
  expect([getToken(), getIdentity(), getSession()]).toEqual(['secret', undefined, undefined])

  storeSession({ token: 'secret', userId: 'ann', orgId: 'acme', userEmail: '' })
  settings().set('auth.token', 'bm90IG91cnM=')
  expect([getToken(), getIdentity(), getSession()]).toEqual([undefined, { userId: 'ann', orgId: 'acme' }, undefined])
})

it('lets the log know who is signed in at each moment', () => {
  nameUserInLog()
  const context = vi.mocked(setLogContextProvider).mock.lastCall![0]
  storeSession({ token: 'secret', userId: 'ann', orgId: 'acme', userEmail: '' })
  expect(context()).toEqual({ usr: { id: 'ann' }, org_id: 'acme' })
  clearStoredSession()
  expect(context()).toEqual({})
})
