/*
 * Checks how Teams trees become a roster: names taken from descriptions, the choice of who has the
 * floor, and the small window. Each reading gets a new floor unless one is passed in, so only the
 * test of the stuck tile has a memory between polls.
 */
import { expect, it } from 'vitest'
import type { AxNode } from '#native/meeting-ax/meeting-ax-module.ts'
import { node, snapshotOf, teamsTile } from '../test-support/meeting-trees.ts'
import { TeamsFloor } from './teams-floor.ts'
import { parseTeamsRoster } from './teams-roster.ts'

const read = (nodes: AxNode[], floor = new TeamsFloor(), observedAtMs = 0) =>
  parseTeamsRoster({ snapshot: snapshotOf(...nodes), observedAtMs, floor })
const described = (role: string, description: string) => node(role, { description, classes: ['vdi-frame-occlusion'] })
const small = (value: string) => node('AXWindow', { subrole: 'AXSystemDialog' }, node('AXDocumentNote', { value }))

it('names a tile without a label from its description', () => {
  const roster = read([
    described('AXImage', 'Myself video, Ana Ruiz, Has context menu'),
    described('AXMenuItem', 'Context menu is available'),
    described('AXImage', 'Cy, a picture'),
    described('AXMenuItem', 'Bo Lee, Context menu is available'),
    node('AXMenuItem', { description: 'Leave' })
  ])
  // The image of Cy isn't the user's own and the second item has no name in it, which makes two
  // unnamed tiles. "Leave" has no tile class and isn't counted.
  expect(roster.participants.map(({ name }) => name)).toEqual(['Ana Ruiz', 'Bo Lee'])
  expect(roster).toMatchObject({ selfDisplayName: 'Ana Ruiz', selfActive: true, participantName: 'Bo Lee', unnamedTiles: 2 })
})

it('gives the floor to a raised hand only when nobody else is lit', () => {
  const raised = teamsTile('Ana', true, node('AXGroup', { classes: ['raisehand-icon'] }))
  expect([true, false].map((boSpeaks) => read([raised, teamsTile('Bo', boSpeaks)]).participantName)).toEqual(['Bo', 'Ana'])
})

it('stops believing a tile that is always lit, until it has been dark', () => {
  const floor = new TeamsFloor()
  let polls = 0
  const poll = (isLit: boolean) => read([teamsTile('Noise', isLit), teamsTile('Bo', polls > 80)], floor, polls++ * 500).participantName
  const speakers = Array.from({ length: 120 }, () => poll(true))
  // Polls are 500 ms apart, so each weighs 500 / 20,000 = 0.025. After n lit polls the duty is 1 -
  // 0.975^n, which first reaches 0.9 at the 91st, index 90. Bo has been lit since index 81 but
  // comes second until then.
  expect(speakers.indexOf('Bo')).toBe(90)
  for (let dark = 0; dark < 5; dark++) poll(false)
  // Five dark polls bring the duty from about 0.95 to 0.84, and one lit poll leaves it below 0.9.
  expect(poll(true)).toBe('Noise')
})

it('reads the small window only where there are no tiles', () => {
  expect(read([small(' Ana ')])).toMatchObject({ layoutRegime: 'compact', participantName: 'Ana', meetingWindowPresent: true })
  expect(read([small('You are speaking')])).toMatchObject({ selfActive: true, participantName: null })
  expect(read([small('Ana'), teamsTile('Bo')]).participantName).toBeNull()
  // Blank text counts as no small window.
  expect(read([small(' ')]).meetingWindowPresent).toBe(false)
})
