import type { NoteView } from '#packages/openapi-client/operations/index.ts'

export const DEFAULT_SUMMARY_TEMPLATE_ID = 'aaaaaaaa-aaaa-aaaa-aaaa-aaaaaaaaaaaa'

/** The views of a meeting's note, unless they are not loaded. */
export type NoteViews = readonly NoteView[] | null | undefined

/** The document of a meeting's note that holds the summary. */
export function getMeetingSummaryView(noteViews: NoteViews): NoteView | undefined {
  return noteViews?.find((view) => view.template_id === DEFAULT_SUMMARY_TEMPLATE_ID)
}

export function hasGeneratedMeetingSummary(noteViews: NoteViews): boolean {
  return Boolean(getMeetingSummaryView(noteViews)?.content?.trim())
}

/** When the summary was written; null while there is none. */
export function getMeetingSummaryUpdatedAt(noteViews: NoteViews): string | null {
  if (!hasGeneratedMeetingSummary(noteViews)) return null
  const view = getMeetingSummaryView(noteViews)
  return view?.content_updated_at ?? view?.updated_at ?? view?.created_at ?? null
}

export function getMeetingSummaryRevision(noteViews: NoteViews): string | null {
  return getMeetingSummaryView(noteViews)?.current_history_id ?? null
}
