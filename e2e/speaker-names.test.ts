/*
 * Follows one recorded Zoom call and checks the name under which each far-side sentence is saved.
 * The app gets the path of a tree file at its start, and the test rewrites that file to change who
 * is marked as speaking. The one test is a single sequence: two speakers, a killed reader that has
 * to come back, and then no window at all until the name gives way to a numbered one.
 */
import { spawnSync } from 'node:child_process'
import { join } from 'node:path'
import { afterAll, expect, it } from 'vitest'
import { playTrees, zoomTile, zoomWindow } from '#main/speakers/test-support/meeting-trees.ts'
import { OPEN_INTERVAL_CAP_MS } from '#shared/speakers/speaker-timeline.ts'
import { FarSideCall } from './support/far-side-call.ts'
import { eventually } from './support/running-app.ts'

const call = await FarSideCall.prepare()
afterAll(() => call.end())

const trees = join(call.home, 'trees.json')

function zoomMarks(speaker: string): void {
  const tiles = ['Ana Pérez', 'Bo Lee'].map((name) => zoomTile(name, name === speaker))
  playTrees(trees, { 'us.zoom.xos': { windows: [zoomWindow(...tiles)] } })
}

function crashReader(): void {
  // `-P` keeps the search to the app's own children. Without a match the output is empty and
  // becomes 0, which must not reach `kill`, where 0 means the whole process group of the test.
  const pid = Number(spawnSync('pgrep', ['-P', String(call.app.pid), '-f', 'kiroa-meeting-ax']).stdout)
  if (pid) process.kill(pid, 'SIGKILL')
}

it('saves each sentence of the far side under the name that Zoom marks, and under none when it shows nobody', async () => {
  zoomMarks('Ana Pérez')
  await call.startApp({ KIROA_AX_TREES: trees })
  await call.record()
  await call.sound.runApp('zoom', 'records', 'microphone')
  await call.app.says('[meeting-ax] zoom roster')
  expect(await call.speakerOf('We would like to see the price.', 'rms')).toBe('Ana Pérez')
  zoomMarks('Bo Lee')
  expect(await call.speakerOf('Security is very important to all of us.', 'kal16')).toBe('Bo Lee')

  crashReader()
  zoomMarks('Ana Pérez')
  // Splitting gives one piece more than there are matches, so more than 2 pieces means a second
  // roster, from after the crash.
  await eventually(() => call.app.output.split('[meeting-ax] zoom roster').length > 2)
  expect(await call.speakerOf('Please call me on Monday morning.', 'rms')).toBe('Ana Pérez')

  playTrees(trees, { 'us.zoom.xos': { windows: [] } })
  await call.app.says('[meeting-ax] zoom blind no-meeting-window')
  const blindAt = Date.now()
  // `crashReader` returns nothing, so the polling goes on and kills each new reader until the app
  // gives up.
  await eventually(() => call.app.output.includes('zoom reader gave up') || crashReader())
  // For so long, who was last seen speaking is taken to go on.
  await eventually(() => Date.now() > blindAt + OPEN_INTERVAL_CAP_MS + 1000)
  expect(await call.speakerOf('That is a very good question.', 'kal16')).toBe('Speaker 2')

  await call.page.getByRole('button', { name: 'Expand recording widget' }).click()
  await call.page.getByRole('group', { name: 'Transcript' }).getByText('Bo Lee').click()
  await call.page.getByRole('button', { name: 'Stop', exact: true }).click()
  await call.app.says('speaker-attribution-summary')
  expect(await call.everythingTold()).not.toMatch(/Pérez|Bo Lee/i)
})
