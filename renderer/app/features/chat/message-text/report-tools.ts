import { isUuid } from '../is-uuid.ts'

export const isValidReportId = isUuid

/** What a call of `edit_report` changes. */
export function getEditKind(input: Record<string, unknown> | undefined): 'preview' | 'description' | 'rename' {
  if (!input || input.layout_config || input.query_config) return 'preview'
  if (input.description !== undefined) return 'description'
  return input.name === undefined ? 'preview' : 'rename'
}

/** The report's path in the web app. */
export function buildEditReportUrl(reportId: unknown): string | undefined {
  return isValidReportId(reportId) ? `/reporting/reports/${reportId}/view` : undefined
}
