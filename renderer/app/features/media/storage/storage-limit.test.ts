/*
 * Checks the limit setting, the warning levels, the size texts and the choice of videos to delete,
 * all in decimal units.
 */
import { expect, it } from 'vitest'
import { formatStorageBytes } from './format-storage-bytes.ts'
import { getMeetingMediaStorageLimitGb, setMeetingMediaStorageLimitGb, storageLevel } from './storage-limit.ts'
import { suggestRecordingsToFree } from './suggest-recordings-to-free.ts'

it('takes only whole gigabytes from 1 to 1000 for a limit', () => {
  const read = (text: string) => {
    localStorage.setItem('kiroa-desktop-meeting-media-storage-limit-gb', text)
    return getMeetingMediaStorageLimitGb()
  }
  // An empty text becomes the number 0 and is out of range, while '7.0' becomes the whole number
  // 7.
  expect(['0', '1001', '2.5', 'abc', '', '1', '1000', '7.0'].map(read)).toEqual([5, 5, 5, 5, 5, 1, 1000, 7])
  expect(() => setMeetingMediaStorageLimitGb(2.5)).toThrow('Video storage limit is out of range.')
  // The refused 2.5 leaves the 7 from the last read in storage.
  expect(getMeetingMediaStorageLimitGb()).toBe(7)
})

it('warns from four fifths of any limit on', () => {
  // Tries each limit, as the level comes from a floating-point division that has to land exactly
  // on its thresholds.
  for (let limit = 1; limit <= 1000; limit++) {
    const levels = [limit * 8e8 - 1, limit * 8e8, limit * 1e9 - 1, limit * 1e9].map((bytes) => storageLevel(bytes, limit))
    expect(levels).toEqual(['ok', 'warning', 'warning', 'over'])
  }
})

it('writes sizes in decimal units', () => {
  // The unit is chosen before rounding, so one byte less than a gigabyte is written as 1000 MB.
  const texts = [0, 1, 1500, 350e6, 1e9 - 1, 1e9, 1.45e9, 1e10, 12.5e9].map(formatStorageBytes)
  expect(texts).toEqual(['0 KB', '1 KB', '2 KB', '350 MB', '1000 MB', '1.0 GB', '1.5 GB', '10 GB', '13 GB'])
})

it('suggests the oldest videos that can be deleted, no more than it takes, and what exists nowhere else last', () => {
  const suggest = (uploaded: string, usedBytes: number) => {
    const sizes = { a: 1e9, b: 0, c: 1.5e9, d: 1e9, e: 1e9 }
    const recordings = Object.entries(sizes).map(([sessionId, bytes]) => {
      // The order of the list stands for age, since `createdAt` is not read.
      return { sessionId, bytes, createdAt: '', busy: sessionId === 'a', hasCopy: uploaded.includes(sessionId) }
    })
    return suggestRecordingsToFree(recordings, usedBytes, 5).join('')
  }
  // With 5.9 GB used of 5, the rest has to fall below 4 GB. Without copies, a is busy and b is
  // empty, so c leaves 4.4 and d leaves 3.4.
  expect(['', 'abcde', 'de', 'ae'].map((uploaded) => suggest(uploaded, 5.9e9))).toEqual(['cd', 'cd', 'de', 'ec'])
  expect([suggest('', 60e9), suggest('e', 60e9), suggest('e', 3.9e9)]).toEqual(['cde', 'ecd', ''])
})
