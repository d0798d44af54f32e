import { execFileSync, spawn } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buildSync } from 'esbuild'
import { expect, it, onTestFinished, vi } from 'vitest'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { app } from '#native/shell/app.ts'
import type { DetectionUpdate } from '../meetings/detection/detection-update.ts'
import { MeetingDetectionService } from '../meetings/detection/meeting-detection-service.ts'

vi.mock('#native/host/host-platform.ts', () => ({ hostPlatform: () => 'darwin' }))

it('tells the macOS edition who holds the microphone, and comes back after a crash', async () => {
  const resources = mkdtempSync(join(tmpdir(), 'detection-worker-'))
  app.setPath('userData', resources)
  app.setPath('resources', resources)
  const [name, options] = ['main/workers/meeting-detection-worker', { bundle: true, platform: 'node', format: 'esm' } as const]
  buildSync({ ...options, entryPoints: [`${name}.ts`], outfile: join(resources, `${name}.js`) })
  const sound = await VirtualSound.start()
  onTestFinished(() => sound.stop())
  Object.assign(process.env, sound.environment)

  const service = new MeetingDetectionService()
  onTestFinished(() => service.stop())
  let last: DetectionUpdate | undefined
  service.on('update', (update) => (last = update))
  service.start()

  // Its own recorder is a child of the app.
  const own = spawn('parec', ['--device=microphone'], { stdio: 'ignore' })
  onTestFinished(() => void own.kill())
  await sound.runApp('zoom', 'records', 'microphone')
  const leave = await sound.runApp('dictation', 'records', 'microphone')
  const holders = (list: DetectionUpdate['otherProcesses']) => list?.map(({ bundleId }) => bundleId)
  await vi.waitFor(() => {
    expect(last).toMatchObject({ activeInputCount: 3, isApiSupported: true })
    expect([holders(last?.processes), holders(last?.otherProcesses)]).toEqual([['us.zoom.xos'], ['dictation']])
  }, 20_000)

  const worker = execFileSync('pgrep', ['-P', String(process.pid), '-f', 'kiroa-meeting-detection'], { encoding: 'utf8' })
  process.kill(Number(worker), 'SIGKILL')
  leave()
  await vi.waitFor(() => expect(last).toMatchObject({ activeInputCount: 2, otherProcesses: [] }), 20_000)
}, 60_000)
