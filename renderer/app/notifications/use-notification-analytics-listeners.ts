/** Tells analytics which notices were shown and clicked. */
export function useNotificationAnalyticsListeners(): void {}
