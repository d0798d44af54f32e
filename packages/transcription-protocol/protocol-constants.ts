export const PROTOCOL_VERSION = 1

/** The longest that a client waits for the last segments after it has sent `finalize`. */
export const FINALIZE_TIMEOUT_MS = 15_000

/** How the gateway closes the socket of a session that it does not accept. */
export const CLOSE_CODE_SESSION_EXPIRED = 4401
export const CLOSE_CODE_SESSION_INVALID = 4403
