import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from 'vitest'
import { provideSound } from '#native/audio/test-support/provide-sound.ts'
import type { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { app } from '#native/shell/app.ts'
import { wasapiFollowArgs } from '../../capture/followed-app.ts'
import { Calls } from '../call/calls.ts'
import type { DetectionUpdate } from './detection-update.ts'
import { MeetingDetectionService } from './meeting-detection-service.ts'
import { detectActiveCapture, type CaptureDetection } from './windows-capture.ts'

vi.mock('./windows-capture.ts', { spy: true })
app.setPath('userData', mkdtempSync(join(tmpdir(), 'detection-')))

const POLL_MS = 5000

let service: MeetingDetectionService
let updates: DetectionUpdate[]
beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  vi.mocked(detectActiveCapture).mockReset()
  updates = []
  service = new MeetingDetectionService()
  service.on('update', (update) => updates.push(update))
})
afterEach(() => {
  service.stop()
  vi.useRealTimers()
})

describe('with a real sound server', () => {
  let sound: VirtualSound
  provideSound((started) => (sound = started))

  it('notices that a meeting app takes the microphone, and that it lets go', async () => {
    const apps = () => updates.at(-1)?.processes
    const pollUntil = (check: () => void) =>
      vi.waitFor(() => {
        vi.advanceTimersByTime(POLL_MS)
        check()
      }, 20_000)
    onTestFinished(new Calls(service, async () => true).follow(() => {}))
    await pollUntil(() => expect(apps()).toEqual([]))

    const leaveCall = await sound.runApp('zoom', 'records', 'microphone')
    await pollUntil(() => expect(apps()).toEqual([{ bundleId: 'us.zoom.xos', pid: 0, deviceUID: '', deviceName: 'zoom.exe' }]))
    expect(updates.at(-1)).toMatchObject({ activeInputCount: 1, isApiSupported: true })
    expect(updates.at(-1)).not.toHaveProperty('otherProcesses')
    expect(wasapiFollowArgs()).toEqual(['--follow-process', 'zoom.exe'])

    leaveCall()
    await pollUntil(() => expect(apps()).toEqual([]))
  }, 60_000)
})

it('polls as long as anybody needs it', async () => {
  vi.mocked(detectActiveCapture).mockResolvedValue({ apps: [], activeCaptureCount: 0 })
  service.start()
  service.start()
  service.stop()
  await vi.waitFor(() => expect(updates).toHaveLength(1))
  vi.advanceTimersByTime(POLL_MS)
  await vi.waitFor(() => expect(updates).toHaveLength(2))
  service.stop()
  vi.advanceTimersByTime(10 * POLL_MS)
  expect(detectActiveCapture).toHaveBeenCalledTimes(2)
})

it('changes nothing by a poll that fails or comes late, and lets none overtake another', async () => {
  const answers: { resolve: (detection: CaptureDetection) => void; reject: (error: Error) => void }[] = []
  vi.mocked(detectActiveCapture).mockImplementation(() => new Promise((resolve, reject) => answers.push({ resolve, reject })))
  service.start()
  vi.advanceTimersByTime(3 * POLL_MS)
  expect(answers).toHaveLength(1)
  answers[0]!.reject(new Error('no sound server'))
  await vi.waitFor(() => {
    vi.advanceTimersByTime(POLL_MS)
    expect(answers).toHaveLength(2)
  })

  service.stop()
  answers[1]!.resolve({ apps: [], activeCaptureCount: 0 })
  await new Promise(setImmediate)
  expect(updates).toEqual([])
})
