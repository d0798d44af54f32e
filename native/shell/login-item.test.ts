/*
 * Takes a login item through absent, registered, forbidden and removed in a temporary home folder.
 * The steps build on each other, since the state lies in the property list on disk and in what
 * launchctl prints.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { app } from './app.ts'
import { LoginItem } from './login-item.ts'

const home = mkdtempSync(join(tmpdir(), 'login-item-'))
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true })
})

it('registers and forgets the program, and knows when the user has forbidden it', async () => {
  app.setPath('home', home)
  const item = new LoginItem('com.example.app', ['/Applications/A & B.app/Contents/MacOS/app', 'main.js'])
  expect(await item.getStatus()).toBe('not-registered')

  await item.setEnabled(true)
  expect(await item.getStatus()).toBe('enabled')
  const entry = readFileSync(join(home, 'Library/LaunchAgents/com.example.app.plist'), 'utf8')
  expect(entry).toContain('<string>/Applications/A &amp; B.app/Contents/MacOS/app</string>\n    <string>main.js</string>')

  // This script, found first through PATH, prints the label as disabled in the very form that the
  // status looks for.
  const launchctl = join(home, 'launchctl')
  writeFileSync(launchctl, `#!/bin/sh\necho 'disabled services = {\n\t"com.example.app" => disabled\n}'`)
  chmodSync(launchctl, 0o755)
  vi.stubEnv('PATH', `${home}${delimiter}${process.env.PATH}`)
  expect(await item.getStatus()).toBe('requires-approval')

  // The script still reports the label as disabled, but the missing file decides the status first.
  await item.setEnabled(false)
  expect(await item.getStatus()).toBe('not-registered')
})
