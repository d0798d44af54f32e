/*
 * Puts shell scripts first in PATH, opens addresses and compares what the scripts noted in a file.
 * The first table covers which fields of a mail link survive, the second the change to the
 * installed browser when the default one fails. Both share the folder, and the second rewrites the
 * opener.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, it, vi } from 'vitest'
import { openUrl } from './open-url.ts'

/** In place of the program that opens links, one that notes them. */
const folder = mkdtempSync(join(tmpdir(), 'open-url-'))
const write = (name: string, script: string) => writeFileSync(join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
write('xdg-open', `printf %s "$1" > ${folder}/opened`)
vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
afterAll(() => rmSync(folder, { recursive: true }))

// A row with one address expects it unchanged. In the row with No?attach=#5 the part from # on is
// joined to the query before the split at &, so the subject keeps its #5, with the signs encoded
// as %3F and %23, and the last field goes.
it.each([
  ['mailto:ann@acme.test?subject=Price%20%26%20terms&body=Hello+you%3F&cc=ben@acme.test'],
  ['mailto:ann@acme.test?attach=/etc/passwd&subject=Hi&%61ttach=/etc/passwd&attachment=x', 'mailto:ann@acme.test?subject=Hi'],
  ['mailto:ann@acme.test&attach=/etc/passwd', 'mailto:ann@acme.test'],
  ['mailto:ann@acme.test&attach=/etc/passwd?subject=Hi', 'mailto:ann@acme.test?subject=Hi'],
  ['mailto:ann%27,attachment%3D%27/etc/passwd?cc=ben\\nattach\\075/etc/passwd&to=o%27hara@acme.test', 'mailto:?to=o%27hara@acme.test'],
  [
    'mailto:ann@acme.test?subject=Hi,attachment=/etc/passwd\\nattach=x',
    'mailto:ann@acme.test?subject=Hi%2Cattachment=/etc/passwd%5Cnattach=x'
  ],
  ['mailto:ann@acme.test?body=x&amp;attach=/etc/passwd?attach=/etc/passwd', 'mailto:ann@acme.test?body=x'],
  ['mailto:ann@acme.test?subject=No?attach=#5&attach=/etc/passwd', 'mailto:ann@acme.test?subject=No%3Fattach=%235'],
  ['https://acme.test/?attach=1&b=?']
])('opens %s', async (address, opened = address) => {
  await openUrl(address)
  expect(readFileSync(join(folder, 'opened'), 'utf8')).toBe(opened)
})

it.each(['exit 1', 'kill -TRAP $$'])(
  'opens the installed browser when the default one ends by `%s`, though the system answers well',
  async (end) => {
    write('default-browser', end)
    // The words env "$command" make the opener run this script with an env of its own, which exits
    // with the browser's failure before exit 0 is reached.
    write('xdg-open', `command=default-browser\nenv "$command" "$@"\nexit 0`)
    write('installed', `for last; do :; done; printf %s "$last" > ${folder}/opened`)
    vi.stubEnv('KIROA_BROWSER', join(folder, 'installed'))
    await openUrl('https://acme.test/sign-in')
    expect(readFileSync(join(folder, 'opened'), 'utf8')).toBe('https://acme.test/sign-in')
    // The prefix proves that the default browser, and not the installed one, took the address this
    // time.
    write('default-browser', `printf %s "default: $1" > ${folder}/opened`)
    await openUrl('https://acme.test/sign-in')
    expect(readFileSync(join(folder, 'opened'), 'utf8')).toBe('default: https://acme.test/sign-in')
  }
)
