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

/** A customer's call. All times are in seconds since the morning. */
interface CustomerCall {
  from: number
  to: number
  /** When the user begins its notes, if ever, and whether that is with "Join meeting". */
  pressAt: number
  isJoin: boolean
}

/** A salesperson's day, made up from its number. */
function makeDay(number: number) {
  let seed = number * 7919 + 17
  const random = () => (seed = (seed * 48_271) % 0x7fff_ffff) / 0x7fff_ffff
  for (let i = 0; i < 5; i++) random()
  const pick = <T>(...all: T[]) => all[Math.floor(random() * all.length)]!
  const chance = (share: number) => random() < share

  const calls: CustomerCall[] = []
  const holds: [app: App, from: number, to: number][] = []
  /** The headset is changed, and nobody has a microphone meanwhile. */
  const gaps: [from: number, to: number][] = []
  let [lastApp, lastEnd] = [undefined as App | undefined, 900]
  for (let i = 0; i < 4; i++) {
    const app = pick<App>('zoom', 'zoom', 'teams', 'chrome', 'chrome', 'firefox')
    // The user joins the next customer's call before the last is left, soon afterwards, or later.
    const pause = lastApp && lastApp !== app && chance(0.25) ? -pick(5, 15, 30, 60, 120) : pick(10, 20, 60, 180, 400, 900)
    const from = lastEnd + pause
    const to = lastEnd + Math.max(pause, 0) + 60 * pick(2, 4, 6, 8, 15, 20, 30)
    const isJoin = chance(0.25)
    const pressAt = isJoin ? from - pick(3, 8, 15, 40) : Math.max(from + pick(-60, -10, 4, 8, 15, 40, 90, 400), lastEnd + 3)
    calls.push({ from, to, pressAt: chance(0.2) ? Infinity : Math.min(pressAt, to - 20), isJoin })

    const hasLobby = (app === 'zoom' || app === 'teams') && chance(0.3)
    const lobbyEnd = from + pick(5, 15, 30, 60)
    if (hasLobby) holds.push(['chrome', from, lobbyEnd])
    holds.push([app, hasLobby ? lobbyEnd + pick(-5, 1, 4, 8) : from, to])
    // A talk with colleagues before it, a voice message around the press, and a colleague who calls.
    if (pause >= 400 && chance(0.35)) holds.push(['slack', from - pick(60, 120, 280), from + pick(-10, 5, 25, 60)])
    if (chance(0.12)) holds.push(['slack', pressAt - 5, pressAt + pick(3, 15)])
    if (chance(0.05)) holds.push(['slack', from + 60, from + 60 + pick(40, 70)])
    if (chance(0.15)) gaps.push([from + 100, from + 100 + pick(2, 3, 4)])
    ;[lastApp, lastEnd] = [app, to]
  }
  const end = lastEnd + 120
  if (chance(0.1)) holds.push([pick('chrome', 'firefox'), 0, end])
  return { calls, holds, gaps, end }
}

class SilentDetection extends MeetingDetectionService {
  override start(): void {}
  override stop(): void {}
}

/** Answers for how many seconds each call is recorded as it should be, and how many of later ones stand in its notes. */
async function play(number: number, lookInterval: number): Promise<{ wanted: number; own: number; foreign: number }[]> {
  const { calls: customers, holds, gaps, end } = makeDay(number)
  const detection = new SilentDetection()
  const calls = new Calls(detection, async () => true)
  let now = 0
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now * 1000)
  onTestFinished(() => clock.mockRestore())
  // As the offers to take notes do.
  const stopOffers = calls.follow(() => {}, { isLast: true })
  const result = customers.map(() => ({ wanted: 0, own: 0, foreign: 0 }))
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
    const next = customers.findIndex(({ pressAt }, index) => index > pressed && now >= pressAt)
    if (next !== -1) {
      pressed = next
      if (customers[next]!.isJoin) calls.leaveAll()
      endRecording()
      const recorded = new RecordedCall(calls)
      stop = calls.follow(() => {
        if (recorded.look()) endRecording()
      })
    }
    const on = customers.findIndex(({ from, to }) => from <= now && now < to)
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
  expect(lost.length / played.length).toBeLessThanOrEqual(0.004)
  expect(mixed.length / played.length).toBeLessThanOrEqual(0.035)
})
