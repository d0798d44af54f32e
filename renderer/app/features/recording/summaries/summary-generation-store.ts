import { create } from 'zustand'
import { membersOf, readStoredJson, storeText } from '../../../base/storage/page-storage.ts'
import { omitKeys } from '../../../base/lists/omit-keys.ts'

const STORAGE_KEY = 'kiroa-desktop.summary-generation-requests'
const SUMMARY_GENERATION_REQUEST_TTL_MS = 24 * 60 * 60_000

/** The history id of a meeting's summary; null while it has none. */
type SummaryRevision = string | null

export interface SummaryGenerationRequest {
  /** Milliseconds since the epoch. */
  requestedAt: number
  /** The summary that was there before, when a page had seen it. */
  baselineRevision?: SummaryRevision
}

interface StoredRequests {
  requestedAtByMeetingId: Record<string, number>
  baselineRevisionByMeetingId: Record<string, SummaryRevision>
}

interface SummaryGenerations extends StoredRequests {
  observedRevisionByMeetingId: Record<string, SummaryRevision>
  /** Answers with the request's time. */
  markRequested(meetingId: string): number
  /** With a time, only the request of that time: a flow never clears a newer one. */
  clearRequested(meetingId: string, expectedRequestedAt?: number): void
  /** A meeting's page says which summary it shows. */
  observeRevision(meetingId: string, revision: SummaryRevision): void
}

/** The meetings that wait for a summary, also through a restart of the app. */
export const useSummaryGenerationStore = create<SummaryGenerations>((set, get) => {
  function keep(requests: StoredRequests): void {
    set(requests)
    storeText(localStorage, STORAGE_KEY, JSON.stringify(requests))
  }

  return {
    ...readRequests(),
    observedRevisionByMeetingId: {},

    markRequested(meetingId) {
      const now = Date.now()
      const requests = { ...sanitizeSummaryGenerationRequests(get().requestedAtByMeetingId, now), [meetingId]: now }
      const baselines = { ...get().baselineRevisionByMeetingId, [meetingId]: get().observedRevisionByMeetingId[meetingId] }
      keep({ requestedAtByMeetingId: requests, baselineRevisionByMeetingId: sanitizeBaselineRevisions(baselines, requests) })
      return now
    },

    clearRequested(meetingId, expectedRequestedAt) {
      const { requestedAtByMeetingId, baselineRevisionByMeetingId } = get()
      const requestedAt = requestedAtByMeetingId[meetingId]
      if (requestedAt === undefined || requestedAt !== (expectedRequestedAt ?? requestedAt)) return
      keep({
        requestedAtByMeetingId: omitKeys(requestedAtByMeetingId, [meetingId]),
        baselineRevisionByMeetingId: omitKeys(baselineRevisionByMeetingId, [meetingId])
      })
    },

    observeRevision(meetingId, revision) {
      const observed = get().observedRevisionByMeetingId
      if (observed[meetingId] !== revision) set({ observedRevisionByMeetingId: { ...observed, [meetingId]: revision } })
    }
  }
})

export function isSummaryGenerationRequested(state: StoredRequests, meetingId: string, now = Date.now()): boolean {
  return isCurrent(state.requestedAtByMeetingId[meetingId], now)
}

/** The request that counts, if there is one. It is a new object each time: select it with `useShallow`. */
export function getSummaryGenerationRequest(
  state: StoredRequests,
  meetingId: string,
  now = Date.now()
): SummaryGenerationRequest | undefined {
  const requestedAt = state.requestedAtByMeetingId[meetingId]
  return isCurrent(requestedAt, now) ? { requestedAt, baselineRevision: state.baselineRevisionByMeetingId[meetingId] } : undefined
}

/** What is stored and still counts. Earlier versions stored the bare table of times. */
export function readRequests(): StoredRequests {
  const stored = membersOf(readStoredJson(localStorage, STORAGE_KEY))
  const isCurrentForm = 'requestedAtByMeetingId' in stored
  const requestedAtByMeetingId = sanitizeSummaryGenerationRequests(isCurrentForm ? stored.requestedAtByMeetingId : stored)
  const baselines = isCurrentForm ? stored.baselineRevisionByMeetingId : {}
  return { requestedAtByMeetingId, baselineRevisionByMeetingId: sanitizeBaselineRevisions(baselines, requestedAtByMeetingId) }
}

function isCurrent(requestedAt: unknown, now: number): requestedAt is number {
  return typeof requestedAt === 'number' && requestedAt <= now && now - requestedAt < SUMMARY_GENERATION_REQUEST_TTL_MS
}

function sanitizeSummaryGenerationRequests(value: unknown, now = Date.now()): Record<string, number> {
  const entries = Object.entries(membersOf(value))
  return Object.fromEntries(entries.filter((entry): entry is [string, number] => entry[0] !== '' && isCurrent(entry[1], now)))
}

function sanitizeBaselineRevisions(value: unknown, requests: Record<string, number>): Record<string, SummaryRevision> {
  const entries = Object.entries(membersOf(value)).filter(([meetingId]) => meetingId in requests)
  return Object.fromEntries(
    entries.filter((entry): entry is [string, SummaryRevision] => entry[1] === null || typeof entry[1] === 'string')
  )
}
