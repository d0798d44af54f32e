/*
 * Runs `openMainLogFile` on real files in a temporary folder made anew for each test. Limits of a
 * few bytes force the moves, and the whole folder is compared, so a copy too many fails as well as
 * a lost line.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { openMainLogFile } from './rotating-log-file.ts'

let folder: string
beforeEach(() => (folder = mkdtempSync(join(tmpdir(), 'kiroa-log-'))))
afterEach(() => {
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true, force: true })
})

const contents = () => Object.fromEntries(readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'utf8')]))

it('moves the file aside before it grows past its limit and keeps two copies', () => {
  writeFileSync(join(folder, 'main.log'), 'old 1\n')
  const log = openMainLogFile(folder, { maxBytes: 12 })
  // The file starts with 6 bytes, and `é` takes two, so the first line makes 11 and stays. Each of
  // the next three would pass 12 and moves the file aside; the third move drops the copy with `old
  // 1`. The last line makes 7 + 4 = 11 and stays.
  for (const line of ['é 2\n', 'line 3\n', 'a line longer than the limit\n', 'line 5\n', 'l 6\n']) log?.write(line)
  log?.close()
  log?.write('too late\n')
  expect(contents()).toEqual({ 'main.2.log': 'line 3\n', 'main.1.log': 'a line longer than the limit\n', 'main.log': 'line 5\nl 6\n' })
})

it('starts over in the same file when it may keep no copy', () => {
  const log = openMainLogFile(folder, { maxBytes: 8, maxFiles: 1 })
  log?.write('line 1\n')
  log?.write('line 2\n')
  expect(contents()).toEqual({ 'main.log': 'line 2\n' })
})

it('says on the terminal, once, that there is no log file', () => {
  const terminal = vi.spyOn(process.stderr, 'write').mockReturnValue(true)
  const blocked = join(folder, 'a-file')
  writeFileSync(blocked, '')
  expect(openMainLogFile(join(blocked, 'logs'))).toBeUndefined()
  expect(terminal).toHaveBeenCalledOnce()
  expect(terminal.mock.lastCall?.[0]).toContain(join(blocked, 'logs', 'main.log'))

  const log = openMainLogFile(folder, { maxBytes: 8 })
  log?.write('line 1\n')
  rmSync(folder, { recursive: true })
  // 7 + 7 bytes pass the limit of 8, so this write has to open a new file, which fails without the
  // folder. The log then holds no file, and the third line is dropped without another warning.
  log?.write('line 2\n')
  log?.write('line 3\n')
  expect(terminal).toHaveBeenCalledTimes(2)
})
