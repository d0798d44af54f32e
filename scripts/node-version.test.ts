/*
 * Runs the version check in a child process, because it may end the process it runs in.
 */
import { spawnSync } from 'node:child_process'
import { expect, it } from 'vitest'

it.each([
  ['12.22.9', 1, /^This is Node 12\.22\.9, but Kiroa needs 20\..*\n$/],
  ['20.9.0', 1, /^This is Node 20\.9\.0, but .*\n$/],
  ['20.19.0', 0, /^$/],
  ['22.1.0', 0, /^$/]
])('Node %s ends with %i and says %s', (version, status, answer) => {
  // Pretends another version before the check reads it. 20.9.0 must count as older than 20.19.0,
  // which plain text order would reverse.
  const play = `Object.defineProperty(process, 'versions', { value: { node: '${version}' } }); require('./scripts/node-version.cjs')`
  const ended = spawnSync(process.execPath, ['--eval', play], { encoding: 'utf8' })
  expect(ended).toMatchObject({ status, stderr: expect.stringMatching(answer) })
})
