/*
 * Clears what the renderer remembers of a leaving user in one synchronous run through a list of
 * steps. Stored flags, stores, notes and cached queries go first, then the identity in analytics
 * and monitoring. Only after that does the window show the signed-out state, and the report of the
 * reset comes last.
 */
import { queryClient, reportEvent } from '#packages/openapi-client/index.ts'
import { resetPostHog } from '../../base/analytics/analytics.ts'
import { clearDatadogRumUser } from '../../base/monitoring/monitoring.ts'
import { NOTIFICATION_PREFERENCES_QUERY_KEY } from '../../base/preferences/notification-preferences-query-key.ts'
import { LAST_SESSION_KEY } from '../../base/session/load-session.ts'
import type { LeavingSteps } from '../../base/session/use-auth.ts'
import { clearFastMeetingQAChatState } from '../../features/chat-state/clear-fast-meeting-qa-chat-state.ts'
import { usePastMeetingsFilterStore } from '../../features/home/past/past-meetings-filter-store.ts'
import { clearLiveInsightsState } from '../../features/live-insights/clear-live-insights-state.ts'
import { useRecentlyViewedMeetingsStore } from '../../features/meeting-records/recently-viewed/recently-viewed-meetings-store.ts'
import { evictAllCollaborativeDocumentSessions } from '../../features/notes/documents/document-sessions.ts'
import { evictAllLocalNoteDrafts } from '../../features/notes/drafts/draft-registry.ts'
import { forgetWhatIsTypedAhead } from '../../features/notes/editing/type-ahead.ts'
import { FORCE_ONBOARDING_KEY, ONBOARDING_COMPLETED_KEY, PERMISSIONS_SKIPPED_KEY } from '../../features/onboarding/onboarding-flags.ts'
import { clearImessageRendererState } from '../../features/texts/clear-imessage-renderer-state.ts'

/** Forgets the user, in this order. A step that fails holds up none of the others: the next user would find what they had to clear. */
export const performAuthReset: LeavingSteps['performAuthReset'] = (reason, showSignedOut) => {
  // The entries are functions, so nothing runs while the list is built. showSignedOut stands
  // behind the clearing steps so that what it draws does not find the old user's data.
  const order = [
    () => localStorage.removeItem(ONBOARDING_COMPLETED_KEY),
    () => localStorage.removeItem(PERMISSIONS_SKIPPED_KEY),
    () => sessionStorage.removeItem(FORCE_ONBOARDING_KEY),
    () => sessionStorage.removeItem(LAST_SESSION_KEY),
    () => useRecentlyViewedMeetingsStore.getState().unloadIdentity(),
    clearFastMeetingQAChatState,
    evictAllCollaborativeDocumentSessions,
    evictAllLocalNoteDrafts,
    forgetWhatIsTypedAhead,
    () => usePastMeetingsFilterStore.setState(usePastMeetingsFilterStore.getInitialState()),
    () => clearLiveInsightsState(queryClient),
    () => clearImessageRendererState(queryClient, localStorage),
    () => queryClient.removeQueries({ queryKey: NOTIFICATION_PREFERENCES_QUERY_KEY }),
    resetPostHog,
    clearDatadogRumUser,
    showSignedOut,
    // After the analytics reset, so it counts for nobody.
    () => reportEvent('session_reset', 'completed', { reason })
  ]
  for (const step of order) {
    // The try is inside the loop so that an error ends one step only. If evicting the document
    // sessions throws, the error is logged and the note drafts are evicted next.
    try {
      // Nothing is awaited, so a step has to do its work synchronously: the catch would not see
      // the rejection of a promise that it returned.
      step()
    } catch (error) {
      console.error('A step of signing out failed:', error)
    }
  }
}
