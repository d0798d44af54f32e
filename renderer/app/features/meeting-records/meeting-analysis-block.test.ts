/*
 * Checks that a blocked analysis is recognised from a list entry and from the bare meeting alike,
 * and that a status without a reason of its own still gets a general message.
 */
import { expect, it } from 'vitest'
import type { Meeting, MeetingEntry } from '#packages/openapi-client/operations/index.ts'
import { getQuotaBlockingMessages, isMeetingAnalysisBlocked } from './meeting-analysis-block.ts'

const entry = (data: Partial<Meeting>): MeetingEntry => ({ data: { id: 'm', ...data } })

it('knows a meeting whose analysis the quota blocks, and says why', () => {
  const processing_status = 'ANALYSIS_SKIPPED_QUOTA_EXCEEDED_AI_CREDITS'
  const blocked = entry({ is_recorded: true, processing_status })
  // The quota status counts only together with a recording; either of them alone blocks nothing.
  expect([blocked, blocked.data, entry({ processing_status }), entry({ is_recorded: true })].map(isMeetingAnalysisBlocked)).toEqual([
    true,
    true,
    false,
    false
  ])
  expect([processing_status, 'OTHER'].map((status) => getQuotaBlockingMessages(status).subStatus)).toEqual([
    'Waiting for AI credits',
    'Quota limit reached'
  ])
})
