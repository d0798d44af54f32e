import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import { StandInMeetingAx, type PlayedApps } from '#native/meeting-ax/stand-in-meeting-ax.ts'
import type { MeetingAxWorkerMessage } from '#shared/speakers/meeting-ax-messages.ts'
import type { MeetingApp } from '#shared/speakers/speaker-identification.ts'
import { meetTile, meetWindow, node, playTrees, teamsTile, text, zoomTile, zoomWindow } from '../test-support/meeting-trees.ts'
import { createMeetingAxPoller, type PollerDependencies } from './meeting-ax-poller.ts'

const file = join(mkdtempSync(join(tmpdir(), 'ax-poller-')), 'trees.json')

function pollerOf(app: MeetingApp | undefined, more: Partial<PollerDependencies> = {}) {
  const [lines, messages] = [[] as string[], [] as MeetingAxWorkerMessage[]]
  const native = new StandInMeetingAx(file)
  // `more` comes last, so a test can replace `native`, even with undefined.
  const poll = createMeetingAxPoller({ native, app, post: (message) => messages.push(message), log: (line) => lines.push(line), ...more })
  const look = (apps?: PlayedApps) => {
    if (apps) playTrees(file, apps)
    poll()
    return messages.splice(0)
  }
  return { look, lines }
}

it('logs only changes, dumps once a second, and outlasts a poll and a dump that fail', () => {
  let now = 0
  const dump = vi.fn((_line: string) => writeFileSync('/nowhere/dump', ''))
  // The clock moves 500 ms per reading and is read only after a successful snapshot: the empty
  // window gets 500, the two looks at Ana get 1000 and 1500. The dump at 500 throws yet still
  // starts the interval, so 1000 is skipped and 1500 is dumped.
  const { look, lines } = pollerOf('zoom', { dump, now: () => (now += 500) })
  expect(look({})).toEqual([{ type: 'blind', reason: 'not-running' }])
  expect(look({ 'us.zoom.xos': { windows: [] } })).toEqual([{ type: 'blind', reason: 'no-meeting-window' }])
  // This is not valid JSON, so the look fails with a SyntaxError and has to surface as a blind
  // reading.
  writeFileSync(file, 'Ana')
  expect(look()).toEqual([{ type: 'blind', reason: 'error' }])
  look({ 'us.zoom.xos': { windows: [zoomWindow(zoomTile('Ana', true))] } })
  expect(look()).toMatchObject([{ roster: { participantName: 'Ana', observedAtMs: 1500, truncated: false } }])
  const states = ['zoom blind not-running', 'zoom blind no-meeting-window', 'poll failed: SyntaxError', 'zoom blind error', 'zoom roster']
  expect(lines).toEqual(states.map((state) => `[meeting-ax] ${state}`))
  expect(dump.mock.calls.map(([line]) => JSON.parse(line) as object)).toMatchObject([
    { at: 500, app: 'zoom' },
    { at: 1500, windows: [{}] }
  ])
})

it('says when a budget has cut Teams short', () => {
  const { look, lines } = pollerOf('teams')
  // The window has 252 children against a limit of 250: Ana comes first and is read, Bo comes last
  // and is cut.
  const window = node('AXWindow', {}, teamsTile('Ana', true), ...Array.from({ length: 250 }, () => text('chat')), teamsTile('Bo'))
  const roster = { participants: [{ name: 'Ana', active: true }], truncated: true }
  expect(look({ 'com.microsoft.teams2': { windows: [window] } })).toMatchObject([{ roster }])
  expect(lines[0]).toBe('[meeting-ax] teams-ax-armed')
})

it('arms a browser only for a window that may be Meet, and says so once', () => {
  const { look } = pollerOf('meet')
  const chrome = (title: string, url?: string) => ({
    'com.google.Chrome': { browserWindows: [meetWindow([meetTile('Ana', true)], { title, url })] }
  })
  expect(look(chrome('Inbox'))).toMatchObject([{ reason: 'no-meet-window', meet: { host: null, selectors: 'built-in' } }])
  // 'Meeting notes' contains 'meet', so Chrome is armed before its page turns out not to be Meet;
  // the look after this one posts no second 'armed'.
  expect(look(chrome('Meeting notes', 'https://example.com'))).toMatchObject([
    { type: 'armed', bundleId: 'com.google.Chrome' },
    { reason: 'no-meet-root' }
  ])
  expect(look(chrome('Meet - abc', 'about:blank'))).toMatchObject([
    { roster: { participantName: 'Ana' }, meet: { host: 'com.google.Chrome', page: 'picture-in-picture' } }
  ])
})

it('is unavailable without an app, a module, or the means to read a browser', () => {
  // Without `snapshotWebAreas` Meet cannot be read at all, while Zoom needs only `snapshotApp` and
  // reports a blind reading.
  const native = { isSupported: () => true, snapshotApp: () => ({ ok: false }) as const }
  const pollers = [pollerOf(undefined), pollerOf('zoom', { native: undefined }), pollerOf('meet', { native }), pollerOf('zoom', { native })]
  expect(pollers.map(({ look }) => look()[0]!.type)).toEqual(['unavailable', 'unavailable', 'unavailable', 'blind'])
})
