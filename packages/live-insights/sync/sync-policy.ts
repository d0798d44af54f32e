export const DEFAULT_LIVE_VIEW_SYNC_POLICY = {
  fallbackPollMs: 4000,
  /** How often a live room is distrusted and the view read all the same. */
  reconcileMs: 60_000,
  /** Until the room states its own. */
  heartbeatMs: 15_000,
  missedHeartbeats: 2,
  connectTimeoutMs: 15_000,
  backoffBaseMs: 1000,
  backoffMaxMs: 30_000,
  failuresBeforeReconnecting: 3,
  unavailableRecheckMs: 30_000,
  /** The agents still work on the last sentences when a recording stops. */
  holdMinMs: 15_000,
  holdMaxMs: 60_000
}

export type LiveViewSyncPolicy = typeof DEFAULT_LIVE_VIEW_SYNC_POLICY
