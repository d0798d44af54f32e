/** @unbuilt Only holds the place of live insights. */

/** Runs the live insights for the meeting that is being recorded. */
export function useLiveInsightsHost(): void {}
