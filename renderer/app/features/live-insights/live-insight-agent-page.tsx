/** @unbuilt Only holds the place of live insights. */

import type { MeetingAssist } from './use-meeting-assist.ts'

/** The live insights of a meeting, or their loading view while there is no model yet. It fills its column and scrolls by itself. */
export function LiveInsightAgentPage(_props: { model: MeetingAssist | null }) {
  return null
}
