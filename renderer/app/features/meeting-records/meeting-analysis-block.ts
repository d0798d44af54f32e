/*
 * Tells from a meeting's processing status whether a quota stopped its analysis, and gives the
 * words to show for it. Both functions look into the same table, so a status added there is
 * recognised as blocked and has its own reason at once.
 */
import { translate } from '#packages/i18n/index.ts'
import type { Meeting, MeetingEntry } from '#packages/openapi-client/operations/index.ts'

/**
 * The texts are functions so that translate runs when a message is asked for, not when the module
 * loads.
 */
const BLOCKED_BY: Record<string, () => string> = {
  ANALYSIS_SKIPPED_QUOTA_EXCEEDED_AI_CREDITS: () => translate('desktop:meetings.quota.aiCredits', 'Waiting for AI credits'),
  ANALYSIS_SKIPPED_QUOTA_EXCEEDED_MEETING_RECORDING_SECONDS: () =>
    translate('desktop:meetings.quota.recordingSeconds', 'Recording limit reached')
}

/** Whether a recorded meeting goes without its summary because the organisation's quota is used up. */
export function isMeetingAnalysisBlocked(meeting: MeetingEntry | Meeting): boolean {
  const { is_recorded, processing_status } = 'data' in meeting ? meeting.data : meeting
  // hasOwn keeps names that every object inherits, such as 'toString', from counting as a status.
  return Boolean(is_recorded && processing_status && Object.hasOwn(BLOCKED_BY, processing_status))
}

/** What to say about such a meeting. */
export function getQuotaBlockingMessages(processingStatus: string | null | undefined): { shortStatus: string; subStatus: string } {
  const reason = BLOCKED_BY[processingStatus ?? '']?.() ?? translate('desktop:meetings.quota.other', 'Quota limit reached')
  return { shortStatus: translate('desktop:meetings.quota.blocked', 'Analysis blocked'), subStatus: reason }
}
