/*
 * Registers the same scheme twice, with the configuration and data folders pointed at a temporary
 * folder, then reads the association file back. Because the file starts with choices of the user's
 * own, the comparison shows both what was added and what was kept.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, it, vi } from 'vitest'
import { registerLinkScheme } from './link-scheme.ts'

const home = mkdtempSync(join(tmpdir(), 'link-scheme-'))
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true })
})

it('is both the default program for its links and listed as able to open them, beside what the user has chosen', async () => {
  vi.stubEnv('XDG_CONFIG_HOME', home)
  vi.stubEnv('XDG_DATA_HOME', home)
  const list = join(home, 'mimeapps.list')
  writeFileSync(list, '[Added Associations]\ntext/plain=editor.desktop;\n\n[Default Applications]\ntext/plain=editor.desktop\n')
  const handler = { scheme: 'acme', appName: 'Acme', executable: '/usr/bin/acme', args: [], environment: {} }
  await registerLinkScheme(handler)
  // The second call finds its line in the list already; a second copy of it would fail the
  // comparison.
  await registerLinkScheme(handler)
  const sections = readFileSync(list, 'utf8').split('\n\n')
  expect(sections.map((section) => section.trim().split('\n'))).toEqual([
    ['[Added Associations]', 'x-scheme-handler/acme=acme-links.desktop;', 'text/plain=editor.desktop;'],
    ['[Default Applications]', 'text/plain=editor.desktop', 'x-scheme-handler/acme=acme-links.desktop']
  ])
})
