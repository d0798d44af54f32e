/*
 * Drives the reader through a recording service with fake worker processes and fake timers.
 * `begin` starts a recording in which the user is Dana, `show` sends a roster from the newest
 * worker, and the results are read from the name given to the next sentence, from the log and from
 * the calls on the workers. `workers` keeps those spawned in order, so a test can also speak for
 * one that has been replaced.
 */
import { EventEmitter } from 'node:events'
import { beforeEach, describe, expect, it, vi } from 'vitest'
import type { UtilityProcess } from '#native/utility-process/utility-process.ts'
import type { MeetingAxRoster } from '#shared/speakers/meeting-ax-roster.ts'
import { parseZoomRoster } from '../rosters/zoom-roster.ts'
import { snapshotOf, zoomWindow } from '../test-support/meeting-trees.ts'
import { beginNamedRecording, logged, loggedEvents } from '../test-support/named-recording.ts'
import { createMeetingAxReaderFactory } from './meeting-ax-reader.ts'

vi.mock('../../core/log/main-log.ts')

class Worker extends EventEmitter {
  kill = vi.fn()
  postMessage = vi.fn()
}

const BUNDLE_IDS = { zoom: 'us.zoom.xos', meet: 'com.google.Chrome' }
let workers: Worker[]
/**
 * `push` returns the new length, so the index one below it is the worker just added: the first
 * push gives 1 and the spawn returns `workers[0]`.
 */
const spawn = vi.fn(() => workers[workers.push(new Worker()) - 1] as unknown as UtilityProcess)
const worker = () => workers.at(-1)!
const person = (name: string, active = false, isSelf = false) => ({ name, active, isSelf })
/**
 * The default wait equals the restart delay, so the successor is already there when this returns.
 */
const crash = (thenWaitMs = 1000) => void (worker().emit('exit', 1), vi.advanceTimersByTime(thenWaitMs))

function begin(app: 'zoom' | 'meet') {
  const { service, nameOfNextSentence } = beginNamedRecording({ selfDisplayName: 'Dana' })
  service.setMeetingAppReaderFactory(createMeetingAxReaderFactory({ isAccessibilityTrusted: () => true, spawn }))
  service.noteMeetingAppOnMic({ bundleId: BUNDLE_IDS[app] })
  const show = (fields: object) => {
    // A parsed empty window supplies the fields that a case leaves out; `fields` is spread last
    // and can override even the time.
    const empty = parseZoomRoster({ snapshot: snapshotOf(zoomWindow()), observedAtMs: Date.now() })
    worker().emit('message', { type: 'roster', roster: { ...empty, blindReason: null, app, ...fields } })
  }
  const end = () => (service.endRecording(), loggedEvents('speaker-attribution-summary')[0])
  return { show, nameOfNextSentence, end }
}

beforeEach(() => {
  vi.useFakeTimers().clearAllTimers().clearAllMocks()
  workers = []
})

// In Zoom the app names the speaker, so Ana counts even while the user talks; in Meet, a tile lit
// together with the user's own names nobody. A lone lit tile in Meet is taken only once the user's
// own tile is known, here through `selfConfirmed`. With nobody lit, Ana is named as the only other
// participant, unless the list is cut short or a count is required.
it.each<['zoom' | 'meet', Partial<MeetingAxRoster>, string | undefined]>([
  ['zoom', { participantName: 'Ana', selfActive: true }, 'Ana'],
  ['zoom', { participantName: 'D. W.', selfDisplayName: 'd. w.' }, undefined],
  ['zoom', { participants: [person('Dana'), person('Ana')] }, 'Ana'],
  ['zoom', { participants: [person('Dana'), person('Ana')], truncated: true }, undefined],
  ['meet', { participants: [person('Dana'), person('Ana')], countRequired: true }, undefined],
  ['meet', { participants: [person('Dana'), person('Ana', true)] }, 'Ana'],
  ['meet', { participants: [person('Dana', true), person('Ana', true)] }, undefined],
  ['meet', { participants: [person('Ana', true)] }, undefined],
  ['meet', { participants: [person('Ana', true)], selfConfirmed: true }, 'Ana']
])('in %s, takes %j for %s', (app, roster, name) => {
  const { show, nameOfNextSentence } = begin(app)
  show(roster)
  expect(nameOfNextSentence()).toBe(name)
})

it('outlasts malformed messages, and tells the log how it fared', () => {
  const { show, nameOfNextSentence, end } = begin('zoom')
  for (const message of [null, 7, { type: 'roster', roster: null }, { type: 'roster', roster: {} }, { type: 'blind' }])
    worker().emit('message', message)
  // The null participant and the time 'now' make `applyRoster` throw; the reader still has to take
  // Ana's roster afterwards, with a single warning for the whole lot.
  for (const fields of [{ participants: [null] }, { participantName: 7 }, { participantName: 'Bo', observedAtMs: 'now' }]) show(fields)
  worker().emit('message', { type: 'blind', reason: 'not-running' })
  show({ participantName: 'Ana' })
  expect(nameOfNextSentence()).toBe('Ana')
  expect(logged('malformed')).toHaveLength(1)
  vi.advanceTimersByTime(28_000)
  const health = { source: 'zoom', events: 1, passes: 7, unique_speakers: 1, blind: true, blind_polls: { 'not-running': 1, error: 0 } }
  expect(loggedEvents('speaker-source-health')).toMatchObject([health])
  expect(end()).toMatchObject({ reader_status: { zoom: 'stopped' } })
  expect([worker().kill.mock.calls.length, worker().postMessage.mock.calls.length]).toEqual([1, 0])
})

describe('a worker that fails', () => {
  it('is restarted without end when that is rare, and five times when it is not', () => {
    const { end } = begin('zoom')
    // Exits 31 s apart fall outside the 30 s window, so earlier restarts no longer count: one
    // start and eight restarts make 9.
    for (let times = 0; times < 8; times++) crash(31_000)
    expect(spawn).toHaveBeenCalledTimes(9)
    spawn.mockImplementationOnce(() => {
      throw new Error('no memory')
    })
    // The spawn that throws uses up one of the five restarts, just as an exit does. Four more
    // follow, 9 + 5 = 14, and the next exit makes the reader give up.
    for (let times = 0; times < 8; times++) crash(2000)
    expect(spawn).toHaveBeenCalledTimes(14)
    expect(end()).toMatchObject({ reader_status: { zoom: 'restart_exhausted' } })
    expect(vi.getTimerCount()).toBe(0)
  })

  it.each([
    ['exit', 1, 'exited'],
    ['message', { type: 'unavailable' }, 'unavailable']
  ])('is not restarted after the recording, or in vain (%s)', (event, payload, status) => {
    const { end } = begin('zoom')
    worker().emit(event, payload)
    expect(end()).toMatchObject({ reader_status: { zoom: status } })
    expect(vi.getTimerCount()).toBe(0)
  })

  it('leaves what it armed to its successor, which gets two seconds to restore it', () => {
    const { end } = begin('meet')
    const armed = { bundleId: 'com.google.Chrome', attribute: 'AXEnhancedUserInterface' }
    worker().emit('message', { type: 'armed', ...armed })
    crash()
    // A late message from the replaced worker, which must not stop the reader.
    workers[0]!.emit('message', { type: 'unavailable' })
    end()
    expect(worker().postMessage.mock.calls).toEqual([[{ type: 'stop', restore: [armed] }]])
    vi.advanceTimersByTime(1999)
    expect(worker().kill).not.toHaveBeenCalled()
    vi.advanceTimersByTime(1)
    expect(worker().kill).toHaveBeenCalledOnce()
  })
})
