import { expect, it } from 'vitest'
import type { AxNode } from '#native/meeting-ax/meeting-ax-module.ts'
import { node, snapshotOf, text, zoomTile, zoomWindow } from '../test-support/meeting-trees.ts'
import { ZOOM_LOCALES } from './zoom-locales.ts'
import { parseZoomRoster } from './zoom-roster.ts'
import { isZoomMeetingWindowTitle } from './zoom-windows.ts'

const read = (...windows: AxNode[]) => parseZoomRoster({ snapshot: snapshotOf(...windows), observedAtMs: 1 })
const tile = (description: string) => node('AXTabGroup', { description })
const button = (description: string, identifier?: string) => node('AXButton', { description, identifier })
const panel = (row: string, description = 'Participants list') => node('AXOutline', { description }, text(row))
const compact = (line: string, control = 'Hide thumbnail video') => node('AXWindow', {}, button(control), text(line))

it.each(ZOOM_LOCALES)('reads $language', (locale) => {
  const [unmuted, muted] = locale.computerAudioPhrases
  const title = locale.meetingWindowContains[0] ?? `${locale.meetingWindowPrefixes[0]}Ana`
  const me = panel(`Dana (Host, ${locale.selfMarkerWord}${locale.selfMarkerClose}`, locale.participantsList)
  const tiles = [tile(`Dana, ${muted}`), tile(`Pérez, Ａna 김，${unmuted}, ${locale.activeSpeaker}`)]
  expect(read(node('AXWindow', { title }, me, ...tiles))).toMatchObject({
    layoutRegime: 'gallery',
    participants: [
      { name: 'Dana', active: false, isSelf: true },
      { name: 'Pérez, Ａna 김', active: true, isSelf: false }
    ],
    participantName: 'Pérez, Ａna 김'
  })
  const small = compact(locale.talkingFormat.replace('%@', 'Zoë'), locale.compactVideoControls[1])
  expect(read(small)).toMatchObject({ layoutRegime: 'compact', participantName: 'Zoë' })
})

it('knows a meeting window by its title', () => {
  const titles = ['Zoom Webinar', 'REUNION ZOOM', 'Zoom-Meeting von Ana', 'Zoom-Meeting von', 'Zoom Workplace', '']
  expect(titles.map(isZoomMeetingWindowTitle)).toEqual([true, true, true, false, false, false])
})

it.each([
  ['Bo, Computer audio unmuted', 'bo', 'Bo'],
  ['Bo, Computer audio muted', 'Bo', null],
  ['Bo, Computer audio unmuted, Pinned', 'Bo', null],
  ['Bo, Computer audio unmuted', 'Cy', null]
])('takes the stage "%s" beside %s for %s', (stage, inStrip, speaker) => {
  expect(read(zoomWindow(tile(stage), zoomTile('Ana'), zoomTile(inStrip))).participantName).toBe(speaker)
})

it('counts each person once, finds tiles in other groups, and tells the user from a name that ends alike', () => {
  const group = node('AXTabGroup', { description: 'Gallery' }, zoomTile('Ana'), zoomTile('ana', true), tile('Computer audio muted'))
  const roster = read(zoomWindow(group, panel('Ana (Host, me)')))
  expect(roster).toMatchObject({ participants: [{ name: 'Ana', active: true }], unnamedTiles: 1, selfActive: true, participantName: null })
  expect(read(zoomWindow(panel('Anna (Jerome)'))).selfDisplayName).toBeNull()
})

it('believes only a plain count', () => {
  const counts = ['Participants 12', '12 of 30', '1200'].map((label) => read(zoomWindow(button(label, 'participant'))).participantCount)
  expect(counts).toEqual([12, null, null])
})

it.each([
  [node('AXWindow', {}, zoomTile('Ana')), false, 'floating', null],
  [compact('Talking: Ana', 'Show video render'), false, 'compact', null],
  [compact('Talking: Ana'), true, 'pre-meeting', null],
  [compact('Talking:'), false, 'pre-meeting', null],
  [node('AXWindow', {}, button('Mute', 'audio')), false, 'controls-only', 'controls-only'],
  [node('AXWindow', {}, button('Mute', 'audio')), true, 'controls-only', 'truncated-walk'],
  [zoomWindow(), false, 'unknown', 'empty-roster']
])('tells the view and why it shows nobody (%#)', (window, truncated, layoutRegime, blindReason) => {
  const roster = parseZoomRoster({ snapshot: { ...snapshotOf(window), truncated }, observedAtMs: 1 })
  expect(roster).toMatchObject({ layoutRegime, blindReason, meetingWindowPresent: layoutRegime !== 'pre-meeting' })
})
