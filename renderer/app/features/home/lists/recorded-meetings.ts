import { fieldFilter } from '#packages/list-filter/index.ts'

/** A meeting in one of these states is over. */
export const TERMINAL_MEETING_STATUSES = ['completed', 'analyzing', 'ended', 'canceled']

/** Keep the meetings that were recorded and are over. */
export const RECORDED_MEETING_FILTERS = [
  fieldFilter('meeting_status', 'IN', TERMINAL_MEETING_STATUSES),
  fieldFilter('is_recorded', 'EQ', true)
]
