/*
 * Checks the banner's state and words at the edges where they change. The times name no zone and
 * are read as local ones, so the table needs no fixed time zone.
 */
import { expect, it } from 'vitest'
import { resolveUpcomingBannerState } from './upcoming-banner-state.ts'

/** Local times of Tuesday, January 5, or of the given day. */
const at = (time: string, day = '05') => `2027-01-${day}T${time}`

// Minutes are cut, not rounded: 10:49:01 leaves ten whole minutes and is imminent, 10:49:00 leaves
// eleven and is not. Likewise 11:45:59 is 15 minutes past an end at 11:30 and still live, while
// 11:46:00 is 16 and hidden.
it.each([
  ['10:49:00', at('11:00'), null, 'upcoming-far', 'In 11 min'],
  ['10:49:01', at('11:00'), null, 'upcoming-imminent', 'In 10 min'],
  ['10:59:30', at('11:00'), null, 'upcoming-imminent', 'In <1 min'],
  ['09:00:00', at('11:00'), null, 'upcoming-far', 'In 2 h'],
  ['09:00:00', at('12:59'), null, 'upcoming-far', 'In 3 h 59 min'],
  ['11:00:00', at('15:30'), null, 'upcoming-far', 'In 4 h'],
  ['23:50:00', at('00:30', '06'), null, 'upcoming-far', 'Wed 12:30 AM'],
  ['23:50:00', at('15:05', '11'), null, 'upcoming-far', 'Mon 3:05 PM'],
  ['23:50:00', at('00:10', '12'), null, 'upcoming-far', 'Tue, Jan 12'],
  ['11:00:00', at('11:00'), null, 'live', 'Live now'],
  ['11:45:59', at('11:00'), at('11:30'), 'live', 'Started 45 min ago'],
  ['11:46:00', at('11:00'), at('11:30'), 'hidden', undefined],
  ['11:16:00', at('11:00'), null, 'hidden', undefined],
  ['13:00:00', at('11:00'), 'soon', 'live', 'Started 120 min ago'],
  ['11:00:00', 'soon', null, 'hidden', undefined],
  ['11:00:00', undefined, null, 'hidden', undefined]
])('at %s a meeting from %s to %s is %s: %s', (now, startsAtIso, endsAtIso, kind, timeLabel) => {
  // toEqual ignores undefined keys, so the hidden rows match a state without a timeLabel.
  expect(resolveUpcomingBannerState({ nowMs: Date.parse(at(now)), startsAtIso, endsAtIso })).toEqual({ kind, timeLabel })
})
