import type { SearchSchemaInput } from '@tanstack/react-router'

const MEETING_TABS = ['summary', 'notes', 'meeting-prep'] as const
export type MeetingTab = (typeof MEETING_TABS)[number]

export function isMeetingTab(value: unknown): value is MeetingTab {
  return MEETING_TABS.some((tab) => tab === value)
}

const MAX_DRAFT_ID_LENGTH = 200

/** What the address of a meeting's page says beside the meeting. */
export interface MeetingSearch {
  /** The app has just created the meeting, and the backend may not list it yet. */
  freshlyCreated: boolean
  /** The page was opened to follow the meeting's analysis. */
  processing: boolean
  tab?: MeetingTab
  /** The local note draft that the meeting began as. */
  draft?: string
}

/** Takes what is valid in an address, which may come from outside, and drops the rest. */
export function validateMeetingSearch(raw: { [Key in keyof MeetingSearch]?: unknown } & SearchSchemaInput): MeetingSearch {
  const tab = isMeetingTab(raw.tab) ? raw.tab : undefined
  const draft = typeof raw.draft === 'string' && raw.draft.length <= MAX_DRAFT_ID_LENGTH ? raw.draft : undefined
  return {
    freshlyCreated: isTrue(raw.freshlyCreated),
    processing: isTrue(raw.processing),
    ...(tab && { tab }),
    ...(draft !== undefined && { draft })
  }
}

function isTrue(value: unknown): boolean {
  return value === true || value === 'true'
}
