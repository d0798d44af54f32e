import { fork } from 'node:child_process'
import { on } from 'node:events'
import { mkdtempSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { buildSync } from 'esbuild'
import { expect, it } from 'vitest'
import { meetTile, meetWindow, playTrees } from '../speakers/test-support/meeting-trees.ts'

const folder = mkdtempSync(join(tmpdir(), 'ax-worker-'))
const [script, trees, dump] = ['worker.mjs', 'trees.json', 'dump'].map((name) => join(folder, name)) as [string, string, string]
buildSync({ entryPoints: ['main/workers/meeting-ax-worker.ts'], outfile: script, bundle: true, platform: 'node', format: 'esm' })
playTrees(trees, { 'com.google.Chrome': { browserWindows: [meetWindow([meetTile('Ana', true), meetTile('Bo')])] } })

const restore = ['com.google.Chrome.beta', 'com.google.Chrome'].map((bundleId) => ({ bundleId, attribute: 'AXEnhancedUserInterface' }))
const restored = '[meeting-ax] meet-ax-restore com.google.Chrome AXEnhancedUserInterface restored'
const unchanged = '[meeting-ax] meet-ax-restore com.google.Chrome.beta AXEnhancedUserInterface unchanged'

it.each([
  ['stop', '{"speakingMeansActive":false}', 'Bo', [unchanged, restored]],
  ['disconnect', '{broken', 'Ana', [restored]]
])('reads Meet by its configuration, and restores the browser at a %s', async (end, config, participantName, lines) => {
  const env = { ...process.env, KIROA_AX_TREES: trees, KIROA_MEET_AX_CONFIG: config }
  const worker = fork(script, ['native/meeting-ax', 'meet', dump], { env, execArgv: [], silent: true })
  const output = text(worker.stdout!)
  const messages = on(worker, 'message')
  worker.send({ type: 'stop', restore: [{}] })
  const roster = { roster: { participantName } }
  for (const message of [{ type: 'armed' }, roster, roster]) expect(((await messages.next()).value as unknown[])[0]).toMatchObject(message)
  if (end === 'stop') worker.send({ type: 'stop', restore })
  else worker.disconnect()
  expect((await output).split('\n').filter((line) => line.includes('restore'))).toEqual(lines)
  expect(statSync(dump).mode & 0o777).toBe(0o600)
})
