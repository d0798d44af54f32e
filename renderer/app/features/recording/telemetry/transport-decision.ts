/*
 * Reduces a snapshot to the transport decision that the diagnostics show, and derives from such a
 * decision what the client had asked for. A null decision yields null for the requested values and
 * 'default' as the source.
 */
import type { ProviderPreference } from '#packages/transcription-protocol/index.ts'
import type { RecordingDiagnosticsSnapshot } from '#shared/recording/recording-diagnostics.ts'
import type { SelectionProvenance } from './capture-vocabulary.ts'

/** Which way a capture's sound takes, and why. */
export interface TransportDecision {
  transport: 'gateway'
  transportReason: string | null
  providerPreference: ProviderPreference | null
}

export function transportDecisionFromSnapshot({ transportReason, providerPreference }: RecordingDiagnosticsSnapshot): TransportDecision {
  return { transport: 'gateway', transportReason, providerPreference }
}

export function clientSelectionProvenance(decision: TransportDecision | null): SelectionProvenance {
  const preference = decision?.providerPreference
  return {
    requestedProvider: preference?.provider ?? null,
    requestedModel: preference?.model ?? null,
    requestedTransport: requestedTransportForReason(decision?.transportReason),
    selectionSource: preference ? 'client_preference' : 'default'
  }
}

/**
 * The exact legacy reason is tested first, then the prefix; other reasons, such as
 * gateway_default, give null, as does a missing one.
 */
function requestedTransportForReason(reason: string | null | undefined): SelectionProvenance['requestedTransport'] {
  if (reason === 'developer_direct_deepgram') return 'legacy'
  return reason?.startsWith('developer_gateway') ? 'gateway' : null
}
