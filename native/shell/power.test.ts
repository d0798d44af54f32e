/*
 * Runs `Power` against a fake `gdbus`, a shell script found first on the PATH that prints fixed
 * lines, so the outcome does not hang on a real login manager.
 */
import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { app } from './app.ts'
import { Power } from './power.ts'

const folder = mkdtempSync(join(tmpdir(), 'power-'))
afterEach(async () => {
  vi.unstubAllEnvs()
  await app.release()
  rmSync(folder, { recursive: true })
})

it.runIf(process.platform === 'linux')('tells when the login manager says that the computer sleeps, wakes and is locked', async () => {
  const tool = join(folder, 'gdbus')
  writeFileSync(
    tool,
    `#!/bin/sh
echo 'The name org.freedesktop.login1 is owned by :1.3'
echo "/org/freedesktop/login1: org.freedesktop.login1.Manager.PrepareForSleep (true,)"
echo "/org/freedesktop/login1: org.freedesktop.login1.Manager.SessionNew ('true', objectpath '/org/freedesktop/login1/session/_32')"
echo "/org/freedesktop/login1: org.freedesktop.login1.Manager.PrepareForSleep (false,)"
echo "/org/freedesktop/login1/session/_32: org.freedesktop.DBus.Properties.PropertiesChanged ('org.freedesktop.login1.Session', {'LockedHint': <true>}, @as [])"
exec sleep 60`
  )
  chmodSync(tool, 0o755)
  // Has to come before the first `on`, which is what starts `gdbus`. The old PATH stays behind the
  // folder because the script finds `sleep` there.
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`)
  const heard: string[] = []
  const power = new Power()
  power.on('suspend', () => heard.push('suspend'))
  power.on('resume', () => heard.push('resume'))
  power.on('lock-screen', () => heard.push('lock-screen'))
  // The lines come from another process, so the check repeats until it holds. The SessionNew line
  // has a 'true' as well but fits neither pattern, so it adds no event.
  await vi.waitFor(() => expect(heard).toEqual(['suspend', 'resume', 'lock-screen']))
})
