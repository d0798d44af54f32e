/*
 * Checks when the installed packages satisfy the lock file, with plain objects in place of both
 * lists.
 */
import { expect, it } from 'vitest'
import { holdsAll } from './npm-packages.mjs'

/**
 * No row installs the project itself or the optional package, and neither may count as missing.
 */
const locked = {
  '': { version: '0.1.0' },
  'node_modules/a': { version: '1.0.0' },
  'node_modules/a-for-macos': { version: '1.0.0', optional: true }
}

it.each([
  [true, 'all that this system needs', { 'node_modules/a': { version: '1.0.0' } }],
  [true, 'more than is needed', { 'node_modules/a': { version: '1.0.0' }, 'node_modules/b': { version: '1.0.0' } }],
  [false, 'an older version', { 'node_modules/a': { version: '0.9.0' } }],
  [false, 'a package too few', {}]
])('answers %s for %s', (isComplete, _installed, installed) => {
  expect(holdsAll(installed, locked)).toBe(isComplete)
})
