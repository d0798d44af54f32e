/*
 * Holds the words for states, actions, reviews and notices, so that the components don't translate
 * these themselves. The tables are filled once, as the module loads, and the small functions below
 * them do the lookups. Each table is a `Record` over its whole union, so a new member without a
 * text fails type checking.
 */
import { translate } from '#packages/i18n/index.ts'
import type { ItemAction, NoticeKind, ReviewStatus, SlotState } from '#packages/live-insights/index.ts'

const STATE_LABELS: Record<SlotState, string> = {
  confirmed: translate('desktop:liveAssist.state.confirmed', 'Confirmed'),
  inferred: translate('desktop:liveAssist.state.inferred', 'Inferred'),
  missing: translate('desktop:liveAssist.state.missing', 'Missing'),
  buyer_unknown: translate('desktop:liveAssist.state.buyerUnknown', "Buyer doesn't know"),
  declined: translate('desktop:liveAssist.state.declined', 'Declined')
}

const ACTION_LABELS: Record<ItemAction, string> = {
  resolve: translate('desktop:liveMeetingWorkspace.action.resolve', 'Resolve'),
  reopen: translate('desktop:liveMeetingWorkspace.action.reopen', 'Reopen'),
  dismiss: translate('desktop:liveMeetingWorkspace.action.dismiss', 'Dismiss'),
  restore: translate('desktop:liveMeetingWorkspace.action.restore', 'Restore')
}

/**
 * Null stands for no line at all: an open item needs no remark.
 */
const REVIEW_STATUS_LINES: Record<ReviewStatus, string | null> = {
  open: null,
  resolved: translate('desktop:liveMeetingWorkspace.status.resolved', 'Marked resolved'),
  dismissed: translate('desktop:liveMeetingWorkspace.status.dismissed', 'Dismissed')
}

/**
 * One message for each way in which a review may not go through. Those for `changed` and `failed`
 * invite another try, the other two don't.
 */
const NOTICE_MESSAGES: Record<NoticeKind, string> = {
  changed: translate('desktop:liveInsightAgent.notice.changed', 'This changed while you were looking at it. Review it and try again.'),
  forbidden: translate('desktop:liveInsightAgent.notice.forbidden', 'You can view this meeting but not change it.'),
  not_found: translate('desktop:liveInsightAgent.notice.notFound', 'This is no longer available.'),
  failed: translate('desktop:liveInsightAgent.notice.failed', 'Could not save that change. Try again.')
}

export const agentStateLabel = (state: SlotState) => STATE_LABELS[state]
export const agentActionLabel = (action: ItemAction) => ACTION_LABELS[action]
/**
 * An item without a review status is treated as open and so gets null, not a text.
 */
export const agentReviewStatusLine = (status: ReviewStatus | null) => REVIEW_STATUS_LINES[status ?? 'open']
export const agentNoticeMessage = (kind: NoticeKind) => NOTICE_MESSAGES[kind]

/** The marks of the other two speak for themselves. */
export function agentStateNeedsLabel(state: SlotState): boolean {
  // Leaves `inferred`, `buyer_unknown` and `declined` as the states whose words are shown beside
  // the mark. A state added later would get its words too, unless it is excluded here.
  return state !== 'confirmed' && state !== 'missing'
}
