/*
 * Collects, as a table of functions, the steps that clear one user's traces from storage, stores,
 * the query cache and analytics. Loading the module runs none of them; whoever holds the table
 * decides when and in what order. The two session setters are left out of the type, so they have
 * to be added before the table is a full `AuthResetSteps`.
 */
import { queryClient, reportEvent } from '#packages/openapi-client/index.ts'
import { resetPostHog } from '../analytics/analytics.ts'
import { clearFastMeetingQAChatState } from '../chat/clear-fast-meeting-qa-chat-state.ts'
import { clearLiveInsightsState } from '../live-insights/clear-live-insights-state.ts'
import { clearDatadogRumUser } from '../monitoring/monitoring.ts'
import { evictAllCollaborativeDocumentSessions } from '../notes/collaborative-documents.ts'
import { evictAllLocalNoteDrafts } from '../notes/local-note-drafts.ts'
import { FORCE_ONBOARDING_KEY, ONBOARDING_COMPLETED_KEY, PERMISSIONS_SKIPPED_KEY } from '../onboarding/onboarding-flags.ts'
import { NOTIFICATION_PREFERENCES_QUERY_KEY } from '../settings/notification-preferences-query-key.ts'
import { useRecentlyViewedMeetingsStore } from '../sidebar/recently-viewed-meetings-store.ts'
import { clearImessageRendererState } from '../texts/clear-imessage-renderer-state.ts'
import type { AuthResetSteps } from './auth-reset.ts'

/** What each feature does to forget the user. */
export const featureResetSteps: Omit<AuthResetSteps, 'setIsAuthenticated' | 'setSession'> = {
  removeOnboardingCompletedFlag: () => localStorage.removeItem(ONBOARDING_COMPLETED_KEY),
  removePermissionsSkippedFlag: () => localStorage.removeItem(PERMISSIONS_SKIPPED_KEY),
  // This flag lives in sessionStorage, unlike the two above, so removing it from localStorage
  // would leave it set.
  removeForceOnboardingFlag: () => sessionStorage.removeItem(FORCE_ONBOARDING_KEY),
  // `getState()` reads the store when the step runs, which also works outside a component.
  unloadRecentlyViewedMeetings: () => useRecentlyViewedMeetingsStore.getState().unloadIdentity(),
  clearFastMeetingQAChatState,
  evictCollaborativeDocumentSessions: evictAllCollaborativeDocumentSessions,
  evictLocalNoteDrafts: evictAllLocalNoteDrafts,
  clearLiveInsightsState: () => clearLiveInsightsState(queryClient),
  clearImessageRendererState: () => clearImessageRendererState(queryClient, localStorage),
  // Removes the cached answer instead of marking it stale, since a stale one could still be shown
  // to the next user while it loads anew.
  clearNotificationPreferences: () => queryClient.removeQueries({ queryKey: NOTIFICATION_PREFERENCES_QUERY_KEY }),
  resetPostHog,
  clearDatadogRumUser,
  trackSessionResetCompleted: ({ reason }) => reportEvent('session_reset', 'completed', { reason })
}
