/*
 * Names the steps that make the renderer forget a user, from flags in browser storage to stores,
 * cached queries, note drafts and the analytics identity, with a last one that reports the reset.
 * Nothing runs when the table is built; whoever receives it decides when and in which order to
 * call the steps. Functions that fit as they are go in directly, the others are wrapped to get
 * their arguments.
 */
import { queryClient, reportEvent } from '#packages/openapi-client/index.ts'
import { resetPostHog } from '../../base/analytics/analytics.ts'
import { clearFastMeetingQAChatState } from '../../features/chat-state/clear-fast-meeting-qa-chat-state.ts'
import { clearLiveInsightsState } from '../../features/live-insights/clear-live-insights-state.ts'
import { clearDatadogRumUser } from '../../base/monitoring/monitoring.ts'
import { evictAllCollaborativeDocumentSessions } from '../../features/notes/documents/document-sessions.ts'
import { evictAllLocalNoteDrafts } from '../../features/notes/drafts/draft-registry.ts'
import { forgetWhatIsTypedAhead } from '../../features/notes/editing/type-ahead.ts'
import { FORCE_ONBOARDING_KEY, ONBOARDING_COMPLETED_KEY, PERMISSIONS_SKIPPED_KEY } from '../../features/onboarding/onboarding-flags.ts'
import { NOTIFICATION_PREFERENCES_QUERY_KEY } from '../../base/preferences/notification-preferences-query-key.ts'
import { useRecentlyViewedMeetingsStore } from '../../features/meeting-records/recently-viewed/recently-viewed-meetings-store.ts'
import { clearImessageRendererState } from '../../features/texts/clear-imessage-renderer-state.ts'
import type { FeatureResetSteps } from '../../base/session/auth-reset.ts'

/** What each feature does to forget the user. */
export const featureResetSteps: FeatureResetSteps = {
  removeOnboardingCompletedFlag: () => localStorage.removeItem(ONBOARDING_COMPLETED_KEY),
  removePermissionsSkippedFlag: () => localStorage.removeItem(PERMISSIONS_SKIPPED_KEY),
  // This flag is kept in sessionStorage, unlike the two above, so it has to be removed there.
  removeForceOnboardingFlag: () => sessionStorage.removeItem(FORCE_ONBOARDING_KEY),
  // getState reads the store at the time of the call and outside React, so no component needs to
  // be mounted.
  unloadRecentlyViewedMeetings: () => useRecentlyViewedMeetingsStore.getState().unloadIdentity(),
  clearFastMeetingQAChatState,
  evictCollaborativeDocumentSessions: evictAllCollaborativeDocumentSessions,
  evictLocalNoteDrafts() {
    evictAllLocalNoteDrafts()
    forgetWhatIsTypedAhead()
  },
  clearLiveInsightsState: () => clearLiveInsightsState(queryClient),
  clearImessageRendererState: () => clearImessageRendererState(queryClient, localStorage),
  // Removing the query drops the cached answer itself; merely marking it stale could still show it
  // to the next user while a new one loads.
  clearNotificationPreferences: () => queryClient.removeQueries({ queryKey: NOTIFICATION_PREFERENCES_QUERY_KEY }),
  resetPostHog,
  clearDatadogRumUser,
  trackSessionResetCompleted: ({ reason }) => reportEvent('session_reset', 'completed', { reason })
}
