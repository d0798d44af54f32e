/*
 * Checks which values from an address are kept and which are dropped.
 */
import { expect, it } from 'vitest'
import { validateMeetingSearch } from './meeting-search.ts'

// The last case fails narrowly: wrong capitals, 1 for true, and a draft of 201 characters where
// 200 are allowed.
it.each([
  [{}, {}],
  [
    { freshlyCreated: 'true', processing: true, tab: 'notes', draft: 'd', other: 1 },
    { freshlyCreated: true, processing: true, tab: 'notes', draft: 'd' }
  ],
  [{ freshlyCreated: 'TRUE', processing: 1, tab: 'Notes', draft: 'd'.repeat(201) }, {}]
])('takes %j as %j', (raw, search) => {
  expect(validateMeetingSearch(raw as Parameters<typeof validateMeetingSearch>[0])).toEqual({
    freshlyCreated: false,
    processing: false,
    ...search
  })
})
