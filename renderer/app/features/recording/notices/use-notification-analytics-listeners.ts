/** @unbuilt Only holds the place of the recording. */

/** Tells analytics which notices were shown and clicked. */
export function useNotificationAnalyticsListeners(): void {}
