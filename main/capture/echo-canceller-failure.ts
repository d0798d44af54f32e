/** Why the echo-cancelled capture can fail. */
const ECHO_CANCELLER_FAILURE_REASONS = [
  'unavailable',
  'already-running',
  'unsupported-macos',
  'no-default-input',
  'input-uid-unavailable',
  'input-has-no-streams',
  'tap-create-failed',
  'tap-uid-unavailable',
  'aggregate-create-failed',
  'sample-rate-unavailable',
  'unexpected-stream-layout',
  'unexpected-stream-format',
  'unsupported-sample-rate',
  'processing-module-unavailable',
  'processing-module-init-failed',
  'ioproc-create-failed',
  'device-start-failed',
  'stopped-before-start',
  'start-timeout',
  'io-stalled',
  'io-never-started',
  'processing-failed',
  'no-audio',
  'unsupported-output',
  'other'
] as const

/**
 * What the log records of a failure; `status` is there only if the text ended in a whole number.
 */
export interface EchoCancellerFailure {
  reason: (typeof ECHO_CANCELLER_FAILURE_REASONS)[number]
  /** The system's own error number. */
  status?: number
}

/** Reads a failure text such as "device-start-failed:-10875". */
export function parseEchoCancellerFailure(failure = ''): EchoCancellerFailure {
  const [code, status] = failure.split(':')
  // Returns the listed constant itself, which gives the narrow type without a cast. An empty or
  // unlisted code becomes "other".
  const reason = ECHO_CANCELLER_FAILURE_REASONS.find((known) => known === code) ?? 'other'
  // The pattern keeps NaN out: "tap-create-failed:abc" gives only the reason. A status of "0" is
  // kept, since the text is not empty.
  return status && /^-?\d+$/.test(status) ? { reason, status: Number(status) } : { reason }
}
