/*
 * Checks what follows from an app id: the product name, the data folder and the update channel,
 * and how a stored channel is weighed against the built one. The first tables run pure functions;
 * the later tests change the shared app object, the process title or the environment.
 */
import { existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { app, DesktopApp } from '#native/shell/app.ts'
import { applyAppIdentity, PROMOTED_APP_ID, resolveIsolatedUserDataDirName, resolveProductName } from './app-identity.ts'
import { resolveBuiltUpdateChannel, resolveEffectiveUpdateChannel, resolveUpdaterFeedChannel } from './update-channel.ts'

// Segments of an id count only as a whole, so "developer" is not "dev". A pull-request number must
// follow "pr" and not begin with zero: 042 gives the plain name, yet the channel is still preview,
// since "pr" alone decides that.
it.each([
  [PROMOTED_APP_ID, 'Kiroa', 'latest'],
  ['com.kiroa.desktop.pr.42', 'Kiroa Desktop PR 42', 'preview'],
  ['com.kiroa.desktop.pr.042', 'Kiroa Desktop', 'preview'],
  ['com.kiroa.desktop.dev.pr', 'Kiroa Desktop Dev', 'preview'],
  ['com.kiroa.canary.dev', 'Kiroa Desktop Dev Canary', 'canary'],
  ['com.kiroa.developer', 'Kiroa Desktop', 'latest']
])('%s is "%s" on the %s channel', (appId, name, channel) => {
  expect([resolveProductName(appId), resolveBuiltUpdateChannel(appId)]).toEqual([name, channel])
  expect(resolveIsolatedUserDataDirName(appId)).toBe(appId === PROMOTED_APP_ID ? undefined : name)
})

it.each([
  ['preview', 'latest', true, 'preview'],
  ['canary', 'latest', false, 'canary'],
  ['canary', 'latest', true, 'latest'],
  ['latest', 'canary', false, 'canary']
] as const)('a %s build with %s stored (overridden: %s) follows %s', (builtChannel, storedChannel, overridden, effective) => {
  expect(resolveEffectiveUpdateChannel({ builtChannel, storedChannel, overridden })).toBe(effective)
})

it('reads the latest feed for every channel but canary', () => {
  expect((['latest', 'canary', 'preview'] as const).map(resolveUpdaterFeedChannel)).toEqual(['latest', 'canary', 'latest'])
})

it('keeps the data of other builds apart from the released one', () => {
  // The title is kept because applyAppIdentity renames a process that runs from its sources.
  const [title, appData] = [process.title, mkdtempSync(join(tmpdir(), 'kiroa-identity-'))]
  app.setPath('appData', appData)
  applyAppIdentity(PROMOTED_APP_ID, 'Kiroa')
  expect(app.getPath('userData')).toBe(join(appData, 'Kiroa'))
  // The name of the isolated folder is joined to appData, not to the userData set by the call
  // before, so the two folders lie side by side.
  applyAppIdentity('com.kiroa.desktop.pr.42', 'Kiroa Desktop PR 42')
  expect([app.name, app.getPath('userData')]).toEqual(['Kiroa Desktop PR 42', join(appData, 'Kiroa Desktop PR 42')])
  expect(existsSync(app.getPath('userData'))).toBe(true)
  process.title = title
  rmSync(appData, { recursive: true })
})

it('keeps no data in the current folder where the one for settings is set to nothing', () => {
  // A new DesktopApp is asked, since the test above has already set userData on the shared one.
  vi.stubEnv('XDG_CONFIG_HOME', '')
  expect(isAbsolute(new DesktopApp().getPath('userData'))).toBe(true)
  vi.unstubAllEnvs()
})
