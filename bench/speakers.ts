import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { RecordingClock } from '#main/speakers/attribution/recording-clock.ts'
import { RosterSolver } from '#main/speakers/attribution/roster-solver.ts'
import { SpeakerAttribution } from '#main/speakers/attribution/speaker-attribution.ts'
import { createMeetingAxPoller } from '#main/speakers/poller/meeting-ax-poller.ts'
import { meetTile, meetWindow, node, playTrees, teamsTile, text, zoomTile, zoomWindow } from '#main/speakers/test-support/meeting-trees.ts'
import type { AxNode, MeetingAxModule } from '#native/meeting-ax/meeting-ax-module.ts'
import { StandInMeetingAx, type PlayedApps } from '#native/meeting-ax/stand-in-meeting-ax.ts'
import type { MeetingApp } from '#shared/speakers/speaker-identification.ts'
import { SpeakerTimeline } from '#shared/speakers/speaker-timeline.ts'

// One poll of a large call in each meeting app, and naming a sentence early and late in a long one.

const NODES = 12_000
const PEOPLE = Array.from({ length: 49 }, (_, index) => `Renée Person-${index}`)
/**
 * The last tile, so that a search in the order of the tiles passes the 48 others first.
 */
const SPEAKER = PEOPLE.at(-1)

function medianMs(work: () => void, rounds = 41): number {
  const times = Array.from({ length: rounds }, () => {
    const start = performance.now()
    work()
    return performance.now() - start
  })
  // With 41 rounds this is index 20, the middle one; an even number would give the upper of the
  // two in the middle.
  return times.sort((one, other) => one - other)[rounds >> 1]!
}

const sizeOf = (nodes: AxNode[]): number => nodes.reduce((sum, { children }) => sum + 1 + sizeOf(children), 0)

/** Everybody's tile, and as much chat as fills the window's tree. */
function callOf(tile: (name: string, speaks: boolean) => AxNode): AxNode[] {
  const nodes = PEOPLE.map((name) => tile(name, name === SPEAKER))
  // The 1 leaves room for the window itself. A full group has 99 lines and so takes 100 nodes; if
  // 40 are left, the last group gets 39 lines.
  for (let left = NODES - 1 - sizeOf(nodes); left > 0; left -= 100) {
    const lines = Array.from({ length: Math.min(100, left) - 1 }, () => ({ ...text('A line of chat'), classes: ['line', 'small'] }))
    nodes.push(node('AXGroup', { classes: ['chat'] }, ...lines))
  }
  return nodes
}

function measurePoll(app: MeetingApp, apps: PlayedApps): void {
  const folder = mkdtempSync(join(tmpdir(), 'bench-speakers-'))
  playTrees(join(folder, 'trees.json'), apps)
  const standIn = new StandInMeetingAx(join(folder, 'trees.json'))
  // Hands the trees over whole and at no cost, also those of Zoom, of which the app asks for a third.
  const inMemory: MeetingAxModule = {
    isSupported: () => true,
    armAccessibility: () => ({ wrote: false }),
    // Looks the trees up by bundle id, so the ids given to measurePoll have to be those that the
    // poller asks for.
    snapshotApp: (bundleId) => ({ ok: true, windows: apps[bundleId]!.windows!, truncated: false }),
    snapshotWebAreas: ([bundleId = '']) => {
      return { ok: true, hosts: [{ bundleId, pid: 1, windows: apps[bundleId]!.browserWindows! }], truncated: false, windowIdUnavailable: 0 }
    }
  }
  const [own, played] = [inMemory, standIn].map((native) => {
    let speaker: string | null | undefined
    const poll = createMeetingAxPoller({
      native,
      app,
      log() {},
      // Keeps the latest message's name, and null for a message without a roster, so that the
      // check below sees what the last poll found.
      post: (message) => (speaker = 'roster' in message ? message.roster.participantName : null)
    })
    const ms = medianMs(poll)
    if (speaker !== SPEAKER) throw new Error(`The poll of ${app} found ${speaker}`)
    return ms.toFixed(1)
  })
  rmSync(folder, { recursive: true })
  console.log(`A poll of ${NODES} nodes in ${app}: ${own} ms; with the stand-in reading its file ${played} ms (aim: under 20 ms)`)
}

/** Answers with what names the last sentence of a call of this length, whose speaker changes every second. */
function callLasting(seconds: number): () => void {
  const [timeline, clock] = [new SpeakerTimeline(() => seconds * 1000), new RecordingClock()]
  // Ten anchors and one observation for every second: four hours make 144,000 anchors and 14,400
  // observations, spread over three people in turn.
  for (let ms = 0; ms < seconds * 1000; ms += 100) {
    clock.anchor({ wallMs: ms, recordingMs: ms })
    if (ms % 1000 === 0)
      timeline.observe({ participantName: PEOPLE[(ms / 1000) % 3], eventTimeMs: ms, detectionLagMs: 500, source: 'zoom' })
  }
  const attribution = new SpeakerAttribution({ timeline, clock, solver: new RosterSolver() })
  // Five seconds near the end: from 54,000 to 59,000 ms in a call of one minute.
  const segment = { track: 1, isFinal: true, startMs: (seconds - 6) * 1000, endMs: (seconds - 1) * 1000 } as const
  return () => {
    // A thousand namings in a round, so that its milliseconds read as microseconds for one.
    for (let times = 0; times < 1000; times++) if (!attribution.nameFor(segment)) throw new Error('A sentence got no name')
  }
}

measurePoll('zoom', { 'us.zoom.xos': { windows: [zoomWindow(...callOf(zoomTile))] } })
measurePoll('teams', { 'com.microsoft.teams2': { windows: [node('AXWindow', {}, ...callOf(teamsTile))] } })
measurePoll('meet', { 'com.google.Chrome': { browserWindows: [meetWindow(callOf(meetTile))] } })

/**
 * Both are filled before any timing. medianMs is called through an arrow function below, since map
 * would otherwise pass the index as the number of rounds.
 */
const calls = [callLasting(60), callLasting(4 * 60 * 60)]
// The first round only warms up.
const [, , early = 0, late = 0] = [...calls, ...calls].map((name) => medianMs(name))
console.log(
  `Naming a sentence: ${early.toFixed(1)} µs in the first minute, ${late.toFixed(1)} µs in the fourth hour, ${(late / early).toFixed(2)} times (aim: at most 1.5)`
)
