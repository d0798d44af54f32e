/*
 * Checks on real files in a temporary folder that the state text follows the sources and ignores
 * tests.
 */
import { mkdirSync, mkdtempSync, renameSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { stateOfFiles } from './file-state.mjs'

it('changes with every source, however deep, and not with tests', () => {
  const folder = mkdtempSync(join(tmpdir(), 'kiroa-state-'))
  const write = (name: string, text: string) => writeFileSync(join(folder, name), text)
  mkdirSync(join(folder, 'below'))
  write('below/a.ts', 'a')
  const first = stateOfFiles([folder])

  write('below/a.test.ts', 'test')
  expect(stateOfFiles([folder])).toBe(first)
  // Another length, so the state differs even if both writes get the same time.
  write('below/a.ts', 'longer')
  const changed = stateOfFiles([folder])
  // Renaming keeps time and size; only the path can change the state here.
  renameSync(join(folder, 'below/a.ts'), join(folder, 'below/b.ts'))
  expect(new Set([first, changed, stateOfFiles([folder])]).size).toBe(3)
})
