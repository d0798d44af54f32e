/*
 * Checks how a Meet page is recognised by title and address, and which page wins when browsers
 * show several. The cases share a few built windows and one key of an earlier reading, and each
 * compares only the fields that it names.
 */
import { expect, it } from 'vitest'
import type { BrowserWindow } from '#native/meeting-ax/meeting-ax-module.ts'
import { MEET_AX_BUILT_IN_SELECTORS } from '#shared/speakers/meet-tiles.ts'
import { MEET_URL, meetTile, meetWindow } from '../test-support/meeting-trees.ts'
import { isMeetCallUrl, isMeetWindowTitle, pickMeetRoot, type MeetRootKey } from './meet-root.ts'

it('tells Meet’s titles and addresses from others', () => {
  const titles = [
    'Meet - abc - Google Chrome – Dana',
    'Google Meet',
    'Daily – Meet',
    'Meeting notes - Google Chrome',
    'Where we meet',
    undefined
  ]
  // "Daily – Meet" passes because a dash stands before the last word; "Where we meet" has none and
  // fails.
  expect(titles.map(isMeetWindowTitle)).toEqual([true, true, true, false, false, false])
  const others = [
    'http://meet.google.com/a',
    'https://meet.google.com/landing/',
    'https://meet.google.com.example/a',
    'nonsense',
    undefined
  ]
  expect(['https://meet.google.com', ...others].filter(isMeetCallUrl)).toEqual(['https://meet.google.com'])
})

const call = meetWindow([meetTile('Ana')])
const otherCall = meetWindow([], { url: `${MEET_URL}x` })
const [small, emptySmall] = [[meetTile('Ana')], []].map((tiles) => meetWindow(tiles, { url: 'about:blank' })) as [
  BrowserWindow,
  BrowserWindow
]
/**
 * Has the address of otherCall, so in the case with two calls the second must win over the first,
 * which would be taken without an earlier reading.
 */
const readBefore: MeetRootKey = { bundleId: 'chrome', pid: 1, windowTitle: call.title!, url: `${MEET_URL}x` }

// An empty small window loses to a call but is still chosen when alone. A hidden window without
// web areas is judged by its title, and one with a call's address counts whatever its title. In
// the last case a blank page lacks a Meet title and the other window is a dialog, so neither is
// even a candidate.
it.each([
  [[call, small], { page: 'picture-in-picture' }],
  [[emptySmall, call], { page: 'call' }],
  [[emptySmall], { page: 'picture-in-picture' }],
  [[call, otherCall], { key: readBefore }],
  [[call, { ...otherCall, onScreen: false }], { key: { url: MEET_URL } }],
  [[{ ...call, onScreen: false, webAreas: [] }], { reason: 'window-not-visible' }],
  [[{ ...call, onScreen: false, title: 'Other' }], { reason: 'window-not-visible' }],
  [
    [
      { ...small, title: 'Meeting notes' },
      { ...call, subrole: 'AXDialog' }
    ],
    { reason: 'no-meet-root' }
  ]
])('chooses the page to read (%#)', (windows, choice) => {
  const hosts = [{ bundleId: 'chrome', pid: 1, windows }]
  expect(pickMeetRoot({ ok: true, hosts, truncated: false, windowIdUnavailable: 0 }, readBefore, MEET_AX_BUILT_IN_SELECTORS)).toMatchObject(
    choice
  )
})
