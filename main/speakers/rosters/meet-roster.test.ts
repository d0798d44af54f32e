/*
 * Checks how Meet tiles become a roster: merging of names, counting of unnamed tiles, and the
 * memory of who the user is. Trees are built by hand and go through the real parser with the
 * built-in selectors, changed where a case needs it.
 */
import { expect, it } from 'vitest'
import type { AxNode } from '#native/meeting-ax/meeting-ax-module.ts'
import { MEET_AX_BUILT_IN_SELECTORS, MeetSelfLatch } from '#shared/speakers/meet-tiles.ts'
import { meetTile, node, text } from '../test-support/meeting-trees.ts'
import { parseMeetAxRoster } from './meet-roster.ts'

/**
 * The latch is made once for each reader, so calls to the same returned function act as successive
 * polls of one call.
 */
function reader(changes = {}) {
  const settings = {
    selectors: { ...MEET_AX_BUILT_IN_SELECTORS, ...changes },
    latch: new MeetSelfLatch(),
    truncated: false,
    appVersion: null
  }
  return (...tiles: AxNode[]) => parseMeetAxRoster({ root: node('AXWebArea', {}, ...tiles), observedAtMs: 1, ...settings })
}

it('counts a person in two tiles once, and leaves the user’s preview out of the unnamed', () => {
  const preview = node('AXGroup', { classes: ['aGWPv'] }, text(' '))
  expect(reader()(meetTile('Bo'), meetTile('bo', true), meetTile(''), preview)).toMatchObject({
    participants: [{ name: 'Bo', active: true, isSelf: false }],
    unnamedTiles: 1,
    selfConfirmed: false,
    countRequired: true
  })
  // With this setting off the speaking class means the opposite: Bo has it and Cy doesn't, so Cy
  // is the one named.
  expect(reader({ speakingMeansActive: false })(meetTile('Bo', true), meetTile('Cy')).participantName).toBe('Cy')
  expect(reader()()).toMatchObject({ layoutRegime: 'unknown', blindReason: 'empty-roster' })
})

it.each([meetTile('Ann Lee (You)'), meetTile('Ann Lee', false, node('AXPopUpButton', { title: 'Backgrounds and effects' }))])(
  'remembers the user by a mark that is gone again (%#)',
  (marked) => {
    const [latching, forgetting] = [reader(), reader({ latchSelfByName: false })]
    for (const read of [latching, forgetting]) expect(read(marked)).toMatchObject({ selfDisplayName: 'Ann Lee', selfConfirmed: true })
    // Differs from the marked name in case and in spacing, and must still be taken for the same
    // person.
    const unmarked = meetTile('ann  lee', true)
    expect(latching(unmarked)).toMatchObject({ selfDisplayName: 'Ann Lee', selfActive: true, participantName: null })
    // Without the latch the name is lost with the mark, but that the user was once found stays
    // known.
    expect(forgetting(unmarked)).toMatchObject({ selfDisplayName: null, selfActive: false, selfConfirmed: true })
  }
)
