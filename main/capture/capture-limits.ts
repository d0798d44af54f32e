/** Most bytes held back of either source; of more, only the newest are kept. */
export const HIGH_WATER_MARK = 512 * 1024
/** After this long without the computer's own sound, its absence is logged. */
export const SPEAKER_TIMEOUT_MS = 5000
/** Least time between two readings for the level meter. */
export const AUDIO_LEVEL_INTERVAL_MS = 80
/** One change of device is announced several times; the engine acts when it has been quiet for this long. */
export const AUDIO_ROUTE_SETTLE_MS = 750

/** Within this time a process tap or the echo-cancelled capture has to say that it runs. */
export const PROCESS_TAP_START_TIMEOUT_MS = 10_000
export const PROCESS_TAP_RETRY_DELAYS_MS = [500, 1500]
export const PROCESS_TAP_BACKGROUND_RETRY_DELAYS_MS = [2000, 5000, 10_000, 20_000, 30_000]
/** The delay of every background retry after those. */
export const PROCESS_TAP_BACKGROUND_RETRY_INTERVAL_MS = 30_000
export const PROCESS_TAP_MAX_BACKGROUND_RETRIES = 20

/** How often a helper program that ends in mid-recording is started again. */
export const MAX_SYSTEM_AUDIO_RESPAWNS = 3
export const SYSTEM_AUDIO_RESPAWN_DELAY_MS = 1000

export const ECHO_CANCELLER_SAMPLE_INTERVAL_MS = 5000
export const ECHO_CANCELLER_LOG_EVERY_SAMPLES = 12
/** Most values kept of each figure that the final summary takes a median of. */
export const ECHO_CANCELLER_MAX_ERLE_SAMPLES = 2000
/** After this many samples in a row without sound, the echo-cancelled capture is given up. */
export const ECHO_CANCELLER_IDLE_SAMPLES_BEFORE_FALLBACK = 2
/** Longest wait for an echo-cancelled capture to end before the next one starts anyway. */
export const NATIVE_TEARDOWN_TIMEOUT_MS = 2000
