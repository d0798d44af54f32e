import { expect, it, vi } from 'vitest'
import type { MicrophoneProcess } from '#native/audio/microphone-monitor.ts'
import { MicrophoneWatch } from './microphone-watch.ts'

const MAIN = 100
const holder = (bundleId: string, pid: number): MicrophoneProcess => ({ bundleId, pid, deviceUID: 'built-in', deviceName: 'Microphone' })

it('sorts the holders of a microphone, and asks for the parent of each once', () => {
  const zoom = holder('us.zoom.ZoomHybridConf', 7)
  const dictation = holder('com.acme.dictation', 8)
  const holders = [dictation, zoom, holder('sox', 9), holder('com.kiroa', MAIN), holder('worker', process.pid)]
  const parentOf = vi.fn((pid: number) => (pid === 9 ? MAIN : 1))
  const watch = new MicrophoneWatch({ isSupported: true, getActiveInputProcesses: () => holders }, MAIN, parentOf)
  for (const _ of [1, 2])
    expect(watch.poll()).toMatchObject({ processes: [zoom], otherProcesses: [dictation], activeInputCount: 5, isApiSupported: true })
  expect(parentOf).toHaveBeenCalledTimes(2)

  // The number may soon be another program's.
  const [first] = holders.splice(0, 1)
  watch.poll()
  holders.push(first!)
  watch.poll()
  expect(parentOf).toHaveBeenCalledTimes(3)
})

it('takes a process whose parent is unknown for its own until it learns better', () => {
  const dictation = holder('com.acme.dictation', 8)
  const parentOf = vi
    .fn(() => 1)
    .mockImplementationOnce(() => {
      throw new Error('ps: no such process')
    })
  const watch = new MicrophoneWatch({ isSupported: true, getActiveInputProcesses: () => [dictation] }, MAIN, parentOf)
  expect([watch.poll().otherProcesses, watch.poll().otherProcesses]).toEqual([[], [dictation]])
})
