import { expect, it, onTestFinished, vi } from 'vitest'
import { MeetingDetectionService } from '../detection/meeting-detection-service.ts'
import { Calls } from './calls.ts'
import { RecordedCall } from './recorded-call.ts'

vi.mock('../../core/log/logger.ts', () => ({ logger: { child: () => ({ info() {} }) } }))

const APPS = {
  zoom: 'us.zoom.xos',
  teams: 'com.microsoft.teams2',
  slack: 'com.tinyspeck.slackmacgap',
  chrome: 'com.google.Chrome',
  firefox: 'org.mozilla.firefox'
}
type App = keyof typeof APPS

/** A customer's call, or a talk at a table. All times are in seconds since the morning. */
interface Talk {
  from: number
  to: number
  /** When the user begins its notes, if ever. */
  pressAt: number
  isAtTable: boolean
}
type Hold = [app: App, from: number, to: number]

/** A salesperson's day, made up from its number. */
function makeDay(number: number) {
  let seed = number * 7919 + 17
  const random = () => (seed = (seed * 48_271) % 0x7fff_ffff) / 0x7fff_ffff
  for (let i = 0; i < 5; i++) random()
  const pick = <T>(...all: T[]) => all[Math.floor(random() * all.length)]!
  const chance = (share: number) => random() < share

  const talks: Talk[] = []
  const holds: Hold[] = []
  /** The headset is changed, and nobody has a microphone meanwhile. */
  const gaps: [from: number, to: number][] = []
  let [lastApp, lastEnd] = [undefined as App | undefined, 900]
  for (let i = 0; i < 4; i++) {
    const isAtTable = chance(0.05)
    const app = chance(0.08) ? 'slack' : pick<App>('zoom', 'zoom', 'teams', 'chrome', 'chrome', 'chrome', 'firefox')
    const length = 60 * (app === 'slack' ? pick(0.9, 2, 6, 15) : pick(0.7, 2, 4, 6, 8, 12, 15, 20, 25, 30))
    const isBackToBack = lastApp !== undefined && chance(0.55)
    // The last call runs over while the next is joined. An app can be in one call only, a browser in several.
    const canOverlap = isBackToBack && !isAtTable && (lastApp !== app || app === 'chrome')
    const pause = canOverlap && chance(0.45) ? -pick(5, 15, 30, 60, 120, 240) : isBackToBack ? pick(6, 10, 20, 60) : pick(180, 400, 900)
    const last = talks.at(-1) ?? { from: 0, pressAt: 0 }
    const from = Math.max(lastEnd + pause, last.from + 30)
    const to = Math.max(from, lastEnd) + length
    const isJoined = !isAtTable && app !== 'slack' && chance(0.25)
    // Whoever joins from a reminder may still be in the last call, minutes before its end.
    const early = isBackToBack && pause > 0 && chance(0.5) ? lastEnd - from - pick(10, 30, 60, 130, 200) : -pick(3, 8, 15, 40)
    const late = Math.max(from + pick(-60, -10, 4, 4, 8, 8, 15, 15, 40, 90, 400), lastEnd + 3)
    const pressAt = Math.max(Math.min(isJoined ? from + early : late, to - 20), last.from + 10)
    talks.push({ from, to, pressAt: chance(0.2) ? Infinity : pressAt, isAtTable })

    const [lobby, between] = [pick(5, 15, 30, 60), pick(-5, -5, 1, 4, 8, 20)]
    // The line is bad, and the call is made once more.
    if (chance(0.05) && length > 100 && !isAtTable) holds.push([app, from, from + pick(5, 8, 20)], [app, from + 20 + pick(8, 15, 30), to])
    else if ((app === 'zoom' || app === 'teams') && chance(0.3) && lobby + between < length - 20 && !isAtTable)
      holds.push([pick('chrome', 'chrome', 'firefox'), from, from + lobby], [app, from + lobby + between, to])
    else if (!isAtTable) holds.push([app, from, to])
    // A talk with colleagues before it, one who calls, a voice message around the press, and something dictated into a web page.
    if (pause >= 400 && chance(0.35)) holds.push(['slack', from - pick(60, 120, 180, 280, 360), from + pick(-10, 5, 25, 60)])
    if (chance(0.05) && length > 400) holds.push(['slack', from + 100, from + 100 + pick(40, 70, 120)])
    if (chance(0.12)) holds.push(['slack', pressAt - 5, pressAt + pick(3, 15)])
    const isUsed = chance(0.1) && length > 100
    if (isUsed) holds.push([app === 'chrome' ? 'firefox' : 'chrome', from + 30, from + 30 + pick(3, 5, 8, 30)])
    if (chance(0.15) && length > 200) gaps.push([from + 100, from + 100 + pick(2, 3, 4)])
    ;[lastApp, lastEnd] = [app, to]
  }
  const end = lastEnd + 120
  // A telephone waits in a tab, which was opened in the morning or shortly before the first call.
  if (chance(0.15)) holds.push([pick('chrome', 'firefox'), chance(0.5) ? 0 : talks[0]!.from - pick(20, 60, 120, 200, 300), end])
  return { talks, holds, gaps, end }
}

class SilentDetection extends MeetingDetectionService {
  override start(): void {}
  override stop(): void {}
}

/** Answers for how many seconds each call is recorded as it should be, and how many of later ones stand in its notes. */
async function play(number: number, lookInterval: number): Promise<{ wanted: number; own: number; foreign: number }[]> {
  const { talks, holds, gaps, end } = makeDay(number)
  const detection = new SilentDetection()
  const calls = new Calls(detection, async () => true)
  let now = 0
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now * 1000)
  onTestFinished(() => clock.mockRestore())
  // As the offers to take notes do.
  const stopOffers = calls.follow(() => {}, { isLast: true })
  const result = talks.map(() => ({ wanted: 0, own: 0, foreign: 0 }))
  let [pressed, stop] = [-1, undefined as (() => void) | undefined]
  const endRecording = () => {
    stop?.()
    stop = undefined
  }

  for (; now < end; now++) {
    if (now % lookInterval === 0) {
      const isIn = ([from, to]: [from: number, to: number]) => from <= now && now < to
      const apps = gaps.some(isIn) ? [] : new Set(holds.flatMap(([app, ...time]) => (isIn(time) ? [app] : [])))
      const processes = [...apps].map((app) => ({ bundleId: APPS[app], pid: process.pid, deviceUID: '', deviceName: '' }))
      detection.emit('update', { pollAt: Date.now(), processes, activeInputCount: 1, isApiSupported: true })
      // The calls ask for the microphone.
      for (let i = 0; i < 4; i++) await Promise.resolve()
    }
    const next = talks.findIndex(({ pressAt }, index) => index > pressed && now >= pressAt)
    if (next !== -1) {
      pressed = next
      endRecording()
      const recorded = new RecordedCall(calls)
      stop = calls.follow(() => {
        if (recorded.look()) endRecording()
      })
    }
    const wanted = talks[pressed]
    if (wanted?.isAtTable && now === wanted.to) endRecording()
    const on = talks.findIndex(({ from, to }) => from <= now && now < to)
    if (on === -1 || pressed === -1) continue
    if (on === pressed) result[on]!.wanted++
    if (on === pressed && stop) result[on]!.own++
    if (on > pressed && stop) result[pressed]!.foreign++
  }
  endRecording()
  stopOffers()
  return result
}

it.each([1, 5])('loses hardly a call, and keeps the next customer out, when it looks every %d s', async (lookInterval) => {
  const played = []
  for (let day = 1; day <= 100; day++) played.push(...(await play(day, lookInterval)))
  const lost = played.filter(({ wanted, own }) => wanted >= 60 && own < wanted / 2)
  const mixed = played.filter(({ foreign }) => foreign >= 60)
  expect(lost.length / played.length).toBeLessThanOrEqual(0.01)
  expect(mixed.length / played.length).toBeLessThanOrEqual(0.015)
})
