/*
 * Checks the recently viewed meetings at two levels: the functions that add to a list and repair a
 * stored one, and the store that keeps a list for each identity in localStorage.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { useRecentlyViewedMeetingsStore } from './recently-viewed-meetings-store.ts'
import { addMeetingToRecentlyViewed, readMeetings, sanitizeRecentlyViewedMeetings } from './recently-viewed-meetings.ts'

const KEY = 'kiroa-desktop.recently-viewed-meetings'
const meeting = (id: string, viewedAt = 0) => ({ id, title: `Meeting ${id}`, viewedAt })
const store = () => useRecentlyViewedMeetingsStore.getState()
const stored = (key: string) => JSON.parse(localStorage.getItem(key) ?? 'null') as unknown

// The store outlives a single test, so its identity and list must go along with the stored data.
beforeEach(() => {
  localStorage.clear()
  store().unloadIdentity()
})

describe('the list', () => {
  it('takes a new meeting first, and lets the oldest go', () => {
    const full = Array.from({ length: 20 }, (_, index) => meeting(String(index)))
    const ids = addMeetingToRecentlyViewed(full, { id: 'new', title: 'New' }, 5).map(({ id }) => id)
    // The full list runs from '0' to '19'. With 'new' in front it has 21, and the cut to 20 drops
    // '19'.
    expect([ids.length, ids[0], ids[1], ids.at(-1)]).toEqual([20, 'new', '0', '18'])
  })

  it('only renames a meeting that it has already', () => {
    const list = [meeting('a', 2), { ...meeting('b', 1), source: 'phone' as const }]
    // The new data names no source, so 'phone' stays, and the 9 is not used because the meeting
    // keeps its viewedAt.
    expect(addMeetingToRecentlyViewed(list, { id: 'b', title: 'Renamed' }, 9)).toEqual([
      list[0],
      { id: 'b', title: 'Renamed', source: 'phone', viewedAt: 1 }
    ])
  })

  it('makes the best of damaged data', () => {
    // None of these passes the check: two are no objects, and the others have a numeric id, an
    // unknown source and a viewedAt that is no number.
    const damaged = [
      null,
      'text',
      { id: 1, title: 'A', viewedAt: 1 },
      { ...meeting('x'), source: 'fax' },
      { ...meeting('y'), viewedAt: null }
    ]
    const newer = { ...meeting('a', 3), title: 'Newer' }
    // Of the two meetings 'a' the one viewed at 3 wins, which also puts it before 'b' at 2.
    expect(sanitizeRecentlyViewedMeetings([meeting('a', 1), ...damaged, meeting('b', 2), newer])).toEqual([newer, meeting('b', 2)])
    expect(sanitizeRecentlyViewedMeetings({ 0: meeting('a') })).toEqual([])
    localStorage.setItem(KEY, '{')
    expect(readMeetings()).toEqual([])
  })
})

describe('the store', () => {
  it('keeps a list for each identity, and none for nobody', () => {
    store().addMeeting(meeting('lost'))
    store().initializeIdentity('acme:ann')
    store().addMeeting(meeting('a'))
    store().initializeIdentity('acme:bob')
    expect(store().meetings).toEqual([])
    store().unloadIdentity()
    // With nobody signed in this must not reach Ann's stored list, which is read back next.
    store().removeMeeting('a')
    store().initializeIdentity('acme:ann')
    expect(store().meetings.map(({ id }) => id)).toEqual(['a'])
  })

  it('gives the list of earlier versions to the first identity that has none', () => {
    localStorage.setItem(KEY, JSON.stringify([meeting('old')]))
    // Even an empty stored list is a list of his own, so Bob does not take over the old one.
    localStorage.setItem(`${KEY}:acme:bob`, '[]')
    store().initializeIdentity('acme:bob')
    expect(store().meetings).toEqual([])
    store().initializeIdentity('acme:ann')
    expect([store().meetings, stored(KEY)]).toEqual([[meeting('old')], null])
  })

  it('writes only when a meeting goes', () => {
    store().initializeIdentity('acme:ann')
    for (const id of ['a', 'b']) store().addMeeting(meeting(id))
    // The spy still calls through, so the later write can be read back from the storage.
    const write = vi.spyOn(Storage.prototype, 'setItem')
    // 'c' is not listed, and an unlisted id is no reason to write.
    store().retainMeetings(['a', 'b', 'c'])
    expect(write).not.toHaveBeenCalled()
    store().retainMeetings(['a'])
    expect(stored(`${KEY}:acme:ann`)).toMatchObject([{ id: 'a' }])
    write.mockRestore()
  })
})
