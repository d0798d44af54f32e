import { create } from 'zustand'
import type { RegularFilterValue } from '../../filters/model/regular-filter.ts'

interface PastMeetingsFilter {
  filter: RegularFilterValue
  /** Whether the row of what is filtered by shows. */
  isRowVisible: boolean
}

/** The user's filter of the past meetings, which is still there after a look at one of them. */
export const usePastMeetingsFilterStore = create<PastMeetingsFilter>(() => ({
  filter: { type: 'root', operator: 'AND', elements: [] },
  isRowVisible: false
}))
