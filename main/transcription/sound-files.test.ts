import { appendFileSync, mkdtempSync, readdirSync, statfsSync, statSync, truncateSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { SoundFiles } from './sound-files.ts'
import type { SoundLog } from './sound-log.ts'

vi.mock('node:fs', { spy: true })
vi.mock('node:os', async (original) => ({ ...(await original<typeof import('node:os')>()), uptime: () => Date.now() / 1000 }))

const SECOND = 1000
const BEGINNING = 1_800_000_000_000

let folder: string
let log: SoundLog
/** The number of the next second that is heard. */
let second: number

beforeEach(() => {
  vi.useFakeTimers({ now: BEGINNING })
  folder = join(mkdtempSync(join(tmpdir(), 'sound-files-')), 'unsaved-sound')
  second = 0
  log = begin('first')
})
afterEach(() => void vi.useRealTimers())

function begin(name: string): SoundLog {
  const begun = new SoundFiles(() => folder).begin({ name })
  begun.beginTake('mic-and-speaker')
  return begun
}

/** Each second of sound comes in ten pieces and consists of its number. */
function hear(seconds: number, into = log): void {
  for (const end = second + seconds; second < end; second++) {
    for (let piece = 0; piece < 10; piece++) {
      vi.advanceTimersByTime(SECOND / 10)
      into.add({ chunk: Buffer.alloc(6400, second), wallMs: Date.now(), speakerBacklogMs: 0 })
    }
  }
}

/** So many pieces go out and arrive. Answers with their sound, and with the seconds in which that was heard. */
function write(from: SoundLog, count = Infinity): [number, number][] {
  const written: [number, number][] = []
  for (; from.next && written.length < count; from.takeSent()) {
    const [first] = from.next
    written.push([first!, Math.floor((from.nextHeardAt - BEGINNING) / SECOND)])
    from.noteSent()
  }
  return written
}

/** What the next run of the app finds. */
const left = () => new SoundFiles(() => folder).left()
const files = () => readdirSync(folder).map((name) => join(folder, name))
const seconds = (from: number, to: number) => Array.from({ length: to - from }, (_, index) => [from + index, from + index])

it('writes nothing for as long as what is heard arrives', () => {
  for (let count = 0; count < 20; count++) {
    hear(1)
    write(log)
  }
  expect(() => readdirSync(folder)).toThrow('ENOENT')
})

it('brings back all but the last seconds after a crash, and after a quit all', () => {
  hear(20)
  expect([folder, ...files()].map((path) => statSync(path).mode & 0o777)).toEqual([0o700, 0o600])
  const [found] = left()
  expect([found?.about, found?.log.take.mode, found?.log.lengthMs]).toEqual([{ name: 'first' }, 'mic-and-speaker', 18 * SECOND])
  log.about = { name: 'renamed' }
  log.keep()
  const [kept] = left()
  expect(kept?.about).toEqual({ name: 'renamed' })
  expect(write(kept!.log)).toEqual(seconds(0, 20))
  expect(files()).toEqual([])
})

it('brings nothing back that has arrived, and goes on with what is heard later', () => {
  hear(10)
  expect(write(log, 4)).toEqual(seconds(0, 4))
  // The rest was on its way.
  log.noteSent()
  const [found] = left()
  expect(found?.log.lengthMs).toBe(5 * SECOND)
  vi.advanceTimersByTime(60 * SECOND)
  found!.log.beginTake('mic-and-speaker')
  second = 70
  hear(6, found!.log)
  const [again] = left()
  expect(write(again!.log)).toEqual([...seconds(4, 9), ...seconds(70, 76)])
})

it('gives the oldest first, and one that goes before another with the name of that', () => {
  hear(6)
  const later = begin('later')
  hear(6, later)
  expect(left().map(({ about }) => about)).toEqual([{ name: 'first' }, { name: 'later' }])
  later.putBefore(log)
  hear(3, later)
  expect([log.isEmpty, later.lengthMs]).toEqual([true, 15 * SECOND])
  const found = left()
  expect(found.map(({ about }) => about)).toEqual([{ name: 'later' }, { name: 'later' }])
  expect(found.flatMap((one) => write(one.log))).toEqual(seconds(0, 15))
  hear(3, later)
  later.clear()
  expect(files()).toEqual([])
})

it('reads a damaged file as far as it is whole, and goes on behind that', () => {
  hear(12)
  const [path] = files() as [string]
  truncateSync(path, statSync(path).size - 100)
  appendFileSync(path, '{"byteLength":')
  const [found] = left()
  expect(found?.log.lengthMs).toBe(11 * SECOND)
  found!.log.beginTake('mic-and-speaker')
  hear(3, found!.log)
  expect(write(left()[0]!.log)).toEqual([...seconds(0, 11), ...seconds(12, 15)])
})

it('leaves a file of unknown kind alone, and removes what is empty or older than 30 days', () => {
  hear(12)
  const [old] = files() as [string]
  const [now, before] = [Date.now() / SECOND, Date.now() / SECOND - 31 * 24 * 60 * 60]
  utimesSync(old, before, before)
  const [unknown, empty] = ['2-unknown', '3-empty'].map((name) => join(folder, name)) as [string, string]
  writeFileSync(unknown, 'Hello')
  writeFileSync(empty, ' {"byteLength":2}'.padEnd(160) + '{}')
  for (const path of [unknown, empty]) utimesSync(path, now, now)
  expect([left(), files()]).toEqual([[], [unknown]])
})

it('keeps what is heard in memory while the disk is almost full', () => {
  const statfs = vi.mocked(statfsSync).mockReturnValue({ bavail: 1024 ** 3 - 1, bsize: 1 } as never)
  hear(20)
  expect([log.lengthMs, files()]).toEqual([20 * SECOND, []])
  statfs.mockReset()
  hear(60)
  expect(files()).toHaveLength(1)
  expect(write(log)).toEqual(seconds(0, 80))
})
