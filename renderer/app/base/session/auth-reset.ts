export type AuthResetReason = 'logout' | 'session_expired'

/** What the page forgets when a user leaves; each feature owns its step. */
export interface AuthResetSteps {
  removeOnboardingCompletedFlag(): void
  removePermissionsSkippedFlag(): void
  removeForceOnboardingFlag(): void
  unloadRecentlyViewedMeetings(): void
  clearFastMeetingQAChatState(): void
  evictCollaborativeDocumentSessions(): void
  evictLocalNoteDrafts(): void
  clearLiveInsightsState(): void
  clearImessageRendererState(): void
  clearNotificationPreferences(): void
  resetPostHog(): void
  clearDatadogRumUser(): void
  setIsAuthenticated(isAuthenticated: false): void
  setSession(session: null): void
  trackSessionResetCompleted(event: { reason: AuthResetReason }): void
}

export type FeatureResetSteps = Omit<AuthResetSteps, 'setIsAuthenticated' | 'setSession'>

/** Forgets the user, in this order. A step that fails holds up none of the others: the next user would find what they had to clear. */
export function performAuthReset(reason: AuthResetReason, steps: AuthResetSteps): void {
  const order = [
    steps.removeOnboardingCompletedFlag,
    steps.removePermissionsSkippedFlag,
    steps.removeForceOnboardingFlag,
    steps.unloadRecentlyViewedMeetings,
    steps.clearFastMeetingQAChatState,
    steps.evictCollaborativeDocumentSessions,
    steps.evictLocalNoteDrafts,
    steps.clearLiveInsightsState,
    steps.clearImessageRendererState,
    steps.clearNotificationPreferences,
    steps.resetPostHog,
    steps.clearDatadogRumUser,
    () => steps.setIsAuthenticated(false),
    () => steps.setSession(null),
    // After the analytics reset, so it counts for nobody.
    () => steps.trackSessionResetCompleted({ reason })
  ]
  for (const step of order) {
    try {
      step()
    } catch (error) {
      console.error('A step of signing out failed:', error)
    }
  }
}
