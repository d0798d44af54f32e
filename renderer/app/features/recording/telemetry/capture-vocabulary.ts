/*
 * Holds the words a capture may use about itself and the checks that hold values to them. Nearly
 * all the sanitizers rest on two helpers, one for patterns and one for closed sets, and hand an
 * accepted value back unchanged. isValidCaptureStart combines them into one verdict on a whole
 * start, including whether its fields fit each other. Since false and null can be accepted values,
 * an answer has to be compared with undefined and not tested for truth.
 */
import { IDENTITY_VALUE_PATTERN } from '#packages/transcription-protocol/index.ts'

// All that a capture may say of itself comes from a closed set or fits a pattern, so nothing that people said or wrote can slip
// out with it. The phone app reports in the same words. A sanitizer answers undefined for what it does not accept.

export const DESKTOP_MEETING_GATEWAY_FLAG = 'desktop-gateway-transcription-vaug2026'
export const MOBILE_MEETING_GATEWAY_FLAG = 'mobile_meeting_gateway_transcription_v_aug2026'

const LOWERCASE_HEX_64 = /^[0-9a-f]{64}$/
const LOWERCASE_HEX_40 = /^[0-9a-f]{40}$/
export const ERROR_CODE = /^[a-z0-9_.-]{1,64}$/
export const BOUNDED_TAG_VALUE = IDENTITY_VALUE_PATTERN
/**
 * The three main numbers may have no leading zero: '0.27.0-canary.4+b1' fits, '01.2.3' does not.
 */
const SEMVER = /^(0|[1-9]\d*)(\.(0|[1-9]\d*)){2}(-[\dA-Za-z-]+(\.[\dA-Za-z-]+)*)?(\+[\dA-Za-z-]+(\.[\dA-Za-z-]+)*)?$/
const MAX_VERSION_LENGTH = 32

const COMPLETION_REASONS = ['finalized', 'stopped', 'discarded', 'interrupted'] as const
const FAILURE_STAGES = ['start', 'connect', 'ready', 'streaming', 'finalize', 'persistence', 'desktop_ipc'] as const

export type CompletionReason = (typeof COMPLETION_REASONS)[number]

export interface CaptureFailure {
  failureStage: (typeof FAILURE_STAGES)[number]
  errorCode: string
  retryable: boolean
}

/** Who transcribes. The epoch rises when the gateway connects to a provider anew. */
export interface CaptureIdentitySnapshot {
  provider: string | null
  model: string | null
  adapterVersion: string | null
  /**
   * A whole number of at least 0. An update of the identity counts only if its epoch is higher
   * than the active one.
   */
  providerEpoch: number
}

/** What the user asked for, if anything. */
export interface SelectionProvenance {
  requestedProvider: string | null
  requestedModel: string | null
  requestedTransport: 'gateway' | 'legacy' | null
  selectionSource: 'default' | 'client_preference'
}

export interface CaptureStartInput {
  path: 'desktop_meeting' | 'mobile_meeting'
  platform: 'desktop' | 'mobile'
  clientVersion: string
  releaseChannel: string
  buildSha?: string | undefined
  transport: 'gateway' | 'legacy'
  flagKey: string
  flagValue: boolean | 'evaluation_failed' | 'unknown'
  decision: 'selected' | 'fallback'
  protocolVersion: number | null
  env: string
  gatewayKind: string
  provenance?: SelectionProvenance
  /** Leaves only as its hash. */
  recordingId?: string
}

export const sanitizeRef = (value: unknown) => matching(value, LOWERCASE_HEX_64)
export const sanitizeBuildSha = (value: unknown) => matching(value, LOWERCASE_HEX_40)
/**
 * String() serves only to measure the length; a value that is no string is still turned down by
 * matching. '1.2.3-' with 27 more characters has 33 and is refused.
 */
export const sanitizeSemver = (value: unknown) => (String(value).length <= MAX_VERSION_LENGTH ? matching(value, SEMVER) : undefined)
export const sanitizeFlagKey = (value: unknown) => fromClosedSet(value, [DESKTOP_MEETING_GATEWAY_FLAG, MOBILE_MEETING_GATEWAY_FLAG])
export const sanitizePath = (value: unknown) => fromClosedSet(value, ['desktop_meeting', 'mobile_meeting'])
export const sanitizePlatform = (value: unknown) => fromClosedSet(value, ['desktop', 'mobile'])
export const sanitizeTransport = (value: unknown) => fromClosedSet(value, ['gateway', 'legacy'])
/**
 * The answer false means that the flag was off, not that the value was refused.
 */
export const sanitizeFlagValue = (value: unknown) => fromClosedSet(value, [true, false, 'evaluation_failed', 'unknown'])
export const sanitizeDecision = (value: unknown) => fromClosedSet(value, ['selected', 'fallback'])
export const sanitizeCompletionReason = (value: unknown) => fromClosedSet(value, COMPLETION_REASONS)
export const sanitizeFailureStage = (value: unknown) => fromClosedSet(value, FAILURE_STAGES)
/**
 * Both members are truthy, so here a plain truth test is enough to find a refusal.
 */
export const sanitizeTrackCount = (value: unknown) => fromClosedSet(value, [1, 2])
export const sanitizeProtocolVersion = (value: unknown) => (value === null || isWholeNumber(value) ? value : undefined)
/**
 * Null is an accepted identity: it says that the part is not known.
 */
export const sanitizeIdentity = (value: unknown) => (value === null ? null : matching(value, IDENTITY_VALUE_PATTERN))
/** A failure is still worth reporting without its code. */
export const sanitizeErrorCode = (value: unknown) => matching(value, ERROR_CODE) ?? 'invalid_code'

/**
 * One bad part refuses the whole snapshot, so values of different snapshots are never mixed. The
 * result is a new object with just these four fields, which drops extras such as the raw stream id
 * of a ready snapshot.
 */
export function sanitizeIdentitySnapshot(snapshot: CaptureIdentitySnapshot): CaptureIdentitySnapshot | undefined {
  const { provider, model, adapterVersion, providerEpoch } = snapshot
  const isValid = [provider, model, adapterVersion].every((value) => sanitizeIdentity(value) !== undefined) && isWholeNumber(providerEpoch)
  return isValid ? { provider, model, adapterVersion, providerEpoch } : undefined
}

export function isValidCaptureStart(input: CaptureStartInput): boolean {
  // Each entry is undefined only when its field is refused. A missing build hash is allowed and
  // therefore adds true instead of undefined.
  const fields = [
    sanitizePath(input.path),
    sanitizePlatform(input.platform),
    sanitizeSemver(input.clientVersion),
    matching(input.releaseChannel, BOUNDED_TAG_VALUE),
    input.buildSha === undefined || sanitizeBuildSha(input.buildSha),
    sanitizeTransport(input.transport),
    sanitizeFlagKey(input.flagKey),
    sanitizeFlagValue(input.flagValue),
    sanitizeDecision(input.decision),
    sanitizeProtocolVersion(input.protocolVersion)
  ]
  const isDesktop = input.platform === 'desktop'
  // Platform, path and flag key must agree in both directions. A desktop start with the phone's
  // flag key is refused although each value is valid by itself, and so is a phone start with the
  // desktop path.
  return (
    !fields.includes(undefined) &&
    isDesktop === (input.path === 'desktop_meeting') &&
    isDesktop === (input.flagKey === DESKTOP_MEETING_GATEWAY_FLAG)
  )
}

export function finiteNonNegative(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0 ? value : undefined
}

/**
 * The patterns must not carry the g flag: test() would then remember its position, and the same
 * value could pass once and fail the next time.
 */
export function matching(value: unknown, pattern: RegExp): string | undefined {
  return typeof value === 'string' && pattern.test(value) ? value : undefined
}

/**
 * Compares strictly, so the text '1' is not the track count 1.
 */
function fromClosedSet<const Member>(value: unknown, set: readonly Member[]): Member | undefined {
  return set.find((member) => member === value)
}

/**
 * Number.isInteger answers false for undefined, so negative and infinite numbers fail here
 * together with fractions.
 */
function isWholeNumber(value: unknown): value is number {
  return Number.isInteger(finiteNonNegative(value))
}
