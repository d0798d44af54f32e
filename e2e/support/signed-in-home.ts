import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Backend } from '../../backend/start-backend.ts'
import { newHome, userDataIn } from './running-app.ts'

/**
 * A home whose user, one of the backend's team, is signed in already. The session stands there as an early version of
 * the app kept it; the app encrypts it when it reads it.
 */
export function signedInHome(backend: Backend, userIndex = 0): string {
  const home = newHome()
  const user = backend.records.of('user').all()[userIndex]!
  const { token, organization_id: orgId } = backend.signIns.signIn(user.id)!
  mkdirSync(userDataIn(home), { recursive: true })
  writeFileSync(join(userDataIn(home), 'settings.json'), JSON.stringify({ auth: { token, userId: user.id, orgId, userEmail: user.email } }))
  return home
}
