/*
 * Checks that the listener which hearSoundEvents starts does not outlive an app that is killed. A
 * small program is bundled in memory and run in a Node process of its own, on a virtual sound
 * server, while ps looks for its child.
 */
import { execFile, spawn } from 'node:child_process'
import { promisify } from 'node:util'
import { buildSync } from 'esbuild'
import { expect, it, onTestFinished } from 'vitest'
import { eventually } from './test-support/eventually.ts'
import { VirtualSound } from './test-support/virtual-sound.ts'

it('leaves no listener at the sound server when the app is killed', async () => {
  const sound = await VirtualSound.start()
  onTestFinished(sound.stop)
  const contents = `import { hearSoundEvents } from './sound-events.ts'; hearSoundEvents(['server'], () => {})`
  const { outputFiles } = buildSync({ stdin: { contents, resolveDir: import.meta.dirname }, bundle: true, platform: 'node', write: false })
  const app = spawn(process.execPath, ['-e', outputFiles[0]!.text], { env: { ...process.env, ...sound.environment } })
  // The sound server is not asked: that would be news, at which the listener notices that nobody reads them.
  const ps = async (...question: string[]) => (await promisify(execFile)('ps', question).catch(() => undefined))?.stdout ?? ''
  await eventually(async () => expect(await ps('-o', 'args=', '--ppid', String(app.pid))).toMatch(/^pactl subscribe/))
  // Taken before the kill: an orphan gets another parent and would no longer be found by this one.
  const listener = (await ps('-o', 'pid=', '--ppid', String(app.pid))).trim()
  app.kill('SIGKILL')
  // Once the process is gone, ps fails and the answer is empty, which passes.
  await eventually(async () => expect(await ps('-o', 'args=', '-p', listener)).not.toContain('subscribe'))
})
