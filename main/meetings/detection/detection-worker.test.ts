import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { forkUtilityProcess, type UtilityProcess } from '#native/utility-process/utility-process.ts'
import { DetectionWorker } from './detection-worker.ts'

vi.mock('#native/utility-process/utility-process.ts')

const update = { pollAt: 1, processes: [], activeInputCount: 0, isApiSupported: true }

let processes: (EventEmitter & { kill: ReturnType<typeof vi.fn> })[]
const onUpdate = vi.fn()
const onGivenUp = vi.fn()
let worker: DetectionWorker
const exit = () => processes.at(-1)!.emit('exit', 1)

beforeEach(() => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  processes = []
  vi.mocked(forkUtilityProcess).mockImplementation(() => {
    processes.push(Object.assign(new EventEmitter(), { kill: vi.fn() }))
    return processes.at(-1) as unknown as UtilityProcess
  })
  worker = new DetectionWorker({ onUpdate, onGivenUp })
  worker.spawnWorker()
})
afterEach(() => vi.useRealTimers())

it('is restarted three times, each time later, and gets all restarts back once it has run for a while', () => {
  for (const _ of [1, 2]) {
    vi.advanceTimersByTime(30_000)
    for (const delay of [1000, 2000, 4000]) {
      const before = processes.length
      exit()
      vi.advanceTimersByTime(delay - 1)
      expect(processes).toHaveLength(before)
      vi.advanceTimersByTime(1)
      expect(processes).toHaveLength(before + 1)
    }
  }
  expect(onGivenUp).not.toHaveBeenCalled()
  exit()
  expect(onGivenUp).toHaveBeenCalledOnce()
  vi.advanceTimersByTime(60_000)
  expect(processes).toHaveLength(7)
})

it('passes on updates and nothing else', () => {
  for (const message of [null, 'ready', { ...update, pollAt: '1' }, { ...update, processes: undefined }, update])
    processes[0]!.emit('message', message)
  expect(onUpdate.mock.calls).toEqual([[update]])
})

it('is asked to end twice, and then neither heard nor restarted', () => {
  worker.killWorker()
  vi.advanceTimersByTime(2000)
  expect(processes[0]!.kill).toHaveBeenCalledTimes(2)
  processes[0]!.emit('message', update)
  exit()
  vi.advanceTimersByTime(60_000)
  expect(onUpdate).not.toHaveBeenCalled()
  expect(processes).toHaveLength(1)
})

it('stays off when it is stopped while it waits for a restart', () => {
  exit()
  worker.killWorker()
  vi.advanceTimersByTime(60_000)
  expect(processes).toHaveLength(1)
})
