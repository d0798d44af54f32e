import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { SoundFiles } from './sound-files.ts'
import type { SoundLog } from './sound-log.ts'

const SECOND = 1000
const MINUTE = 60 * SECOND

const clock = vi.hoisted(() => ({ setByMs: 0 }))
vi.mock('node:os', async (original) => ({
  ...(await original<typeof import('node:os')>()),
  uptime: () => (Date.now() - clock.setByMs) / 1000
}))

const folder = mkdtempSync(join(tmpdir(), 'sound-log-'))
let log: SoundLog
let beginning: number

beforeEach(() => {
  vi.useFakeTimers()
  beginning = Date.now()
  log = new SoundFiles(() => folder).begin({})
  log.beginTake('mic-and-speaker')
})
afterEach(() => void vi.useRealTimers())

/** Hands over a piece of sound that lasts so long. */
const add = (ms: number) => log.add({ chunk: Buffer.alloc(ms * 64), wallMs: Date.now(), speakerBacklogMs: 0 })
/** Hears for so long. */
function hear(ms: number): void {
  for (let heardMs = 0; heardMs < ms; heardMs += SECOND) {
    vi.advanceTimersByTime(SECOND)
    add(SECOND)
  }
}
function send(count: number): void {
  for (let index = 0; index < count; index++) log.noteSent()
}
const nextAt = () => log.nextHeardAt - beginning

it('keeps what was sent until it has arrived, and sends it again when the connection is lost', () => {
  hear(5 * SECOND)
  send(5)
  expect([log.next, log.sentMs, nextAt()]).toEqual([undefined, 5 * SECOND, 5 * SECOND])
  log.takeSent()
  log.takeSent()
  log.sendAgain()
  expect([log.sentMs, nextAt(), log.isEmpty]).toEqual([0, 2 * SECOND, false])
})

it('knows when sound was heard that a busy computer hands over late', () => {
  hear(SECOND)
  const { take } = log
  vi.advanceTimersByTime(3 * SECOND)
  for (let piece = 0; piece < 3; piece++) add(SECOND)
  hear(SECOND)
  send(4)
  expect([log.take === take, nextAt()]).toEqual([true, 4 * SECOND])
})

it('begins another take after a gap, at its own time', () => {
  hear(2 * SECOND)
  const { take } = log
  vi.advanceTimersByTime(10 * MINUTE)
  hear(2 * SECOND)
  send(2)
  expect([log.take === take, log.take.mode, nextAt()]).toEqual([false, 'mic-and-speaker', 10 * MINUTE + 2 * SECOND])
})

it.each([10 * MINUTE, -10 * MINUTE])('takes a clock that is set by %d ms for no gap, and keeps to its time', (setByMs) => {
  hear(2 * SECOND)
  const { take } = log
  clock.setByMs += setByMs
  vi.setSystemTime(Date.now() + setByMs)
  hear(2 * SECOND)
  send(3)
  expect([log.take === take, nextAt()]).toEqual([true, 3 * SECOND])
  log.beginTake('mic-and-speaker')
  hear(2 * SECOND)
  send(1)
  expect([log.take === take, nextAt()]).toEqual([false, 4 * SECOND])
})
