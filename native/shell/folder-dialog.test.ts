/*
 * Puts a shell script named `zenity` first on the PATH, so that each case decides what the dialog
 * prints and how it exits.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { showFolderDialog } from './folder-dialog.ts'

it('answers with the chosen folder, which may still have to be made, in any letters', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'folder-dialog-'))
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
  vi.stubEnv('LC_ALL', 'C')
  const choose = (script: string) => {
    writeFileSync(join(folder, 'zenity'), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
    return showFolderDialog({ title: 'Choose' })
  }
  // With LC_ALL set to C, the path is printed only if `showFolderDialog` gives its child a UTF-8
  // locale.
  expect(await choose(`[ "$(locale charmap)" = UTF-8 ] && echo '${folder}/Küche'`)).toBe(join(folder, 'Küche'))
  expect(await choose('exit 1')).toBeUndefined()
  await expect(choose(`echo '(null)'`)).rejects.toThrow('(null)')
})
