import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { showFolderDialog } from './folder-dialog.ts'

it('takes nothing for the chosen folder but one that is there', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'folder-dialog-'))
  vi.stubEnv('PATH', folder + delimiter + process.env.PATH)
  const choose = (script: string) => {
    writeFileSync(join(folder, 'zenity'), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
    return showFolderDialog({ title: 'Choose' })
  }
  mkdirSync(join(folder, 'Küche'))
  expect(await choose(`echo '${folder}/Küche'`)).toBe(join(folder, 'Küche'))
  expect(await choose('exit 1')).toBeUndefined()
  // What it prints for a name that is not UTF-8, and for one with an umlaut where the language is "C".
  await expect(choose(`echo '(null)'`)).rejects.toThrow('(null)')
  await expect(choose(`echo '${folder}/K?che'`)).rejects.toThrow('K?che')
})
