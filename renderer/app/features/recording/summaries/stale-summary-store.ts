import { create } from 'zustand'
import { membersOf, readStoredJson, storeText } from '../../../base/storage/page-storage.ts'
import { omitKeys } from '../../../base/lists/omit-keys.ts'

const STORAGE_KEY = 'kiroa-desktop.stale-summaries'
const MAX_MARKS = 500
/** Stands for the time of a summary that may still be to come. */
export const ANY_TIME = 'any'

interface StaleMark {
  /** The time of the summary that a recording has overtaken. A newer summary so ends the mark by itself. */
  summarizedAt: string
  dismissed: boolean
}

interface StaleSummaries {
  /** In the order in which they were written. */
  entryByMeetingId: Record<string, StaleMark>
  markStale(meetingId: string, summarizedAt: string): void
  /** The next summary will have all that was said. */
  expectWhole(meetingId: string): void
  dismiss(meetingId: string): void
}

/** The meetings in which more was said after their summary was written. */
export const useStaleSummaryStore = create<StaleSummaries>((set, get) => {
  function keep(meetingId: string, mark?: StaleMark): void {
    const others = Object.entries(omitKeys(get().entryByMeetingId, [meetingId])).slice(1 - MAX_MARKS)
    const entryByMeetingId = { ...Object.fromEntries(others), ...(mark && { [meetingId]: mark }) }
    set({ entryByMeetingId })
    storeText(localStorage, STORAGE_KEY, JSON.stringify(entryByMeetingId))
  }

  return {
    entryByMeetingId: sanitizeStaleSummaryEntries(readStoredJson(localStorage, STORAGE_KEY)),
    markStale(meetingId, summarizedAt) {
      const mark = get().entryByMeetingId[meetingId]
      const isMarked = mark?.summarizedAt === ANY_TIME ? !mark.dismissed : mark?.summarizedAt === summarizedAt
      if (!isMarked) keep(meetingId, { summarizedAt, dismissed: false })
    },
    expectWhole(meetingId) {
      if (get().entryByMeetingId[meetingId]?.summarizedAt === ANY_TIME) keep(meetingId)
    },
    dismiss(meetingId) {
      const mark = get().entryByMeetingId[meetingId]
      if (mark && !mark.dismissed) keep(meetingId, { ...mark, dismissed: true })
    }
  }
})

/** Whether the summary of this time has been overtaken, and the user has not waved that away. */
export function isSummaryStale(
  state: Pick<StaleSummaries, 'entryByMeetingId'>,
  meetingId: string,
  summarizedAt: string | null | undefined
): boolean {
  const mark = state.entryByMeetingId[meetingId]
  const isOvertaken = mark?.summarizedAt === summarizedAt || (mark?.summarizedAt === ANY_TIME && summarizedAt)
  return Boolean(mark && isOvertaken && !mark.dismissed)
}

export function sanitizeStaleSummaryEntries(value: unknown): Record<string, StaleMark> {
  const marks = Object.entries(membersOf(value)).flatMap(([meetingId, mark]) => {
    const { summarizedAt, dismissed } = membersOf(mark)
    const isValid = meetingId !== '' && typeof summarizedAt === 'string' && summarizedAt !== '' && typeof dismissed === 'boolean'
    return isValid ? [[meetingId, { summarizedAt, dismissed }] as const] : []
  })
  return Object.fromEntries(marks)
}
