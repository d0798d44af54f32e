import type { ImessageConnectionStatus } from '#shared/texts/connection.ts'
import { CONNECTED_STATUSES } from '../texts/connection/setup-state.ts'
import type { ReadinessState } from '../texts/connection/use-photon-readiness.ts'

/** The last that the checklist of the text sync has told. */
export interface SetupReport {
  readinessState?: ReadinessState
  connectionStatus?: ImessageConnectionStatus
}

const OUTCOME_BY_READINESS = {
  ready: 'ready',
  'permission-required': 'permission_required',
  'unsupported-platform': 'unsupported_platform',
  'initialization-error': 'initialization_error'
} as const

/** How far the user has got with the text sync, as analytics names it. */
export function toOutcome({ readinessState, connectionStatus }: SetupReport) {
  if (connectionStatus && CONNECTED_STATUSES.includes(connectionStatus)) return 'connected'
  if (connectionStatus === 'conflict') return 'conflict'
  if (connectionStatus === 'error' || connectionStatus === 'revoked') return 'connect_failed'
  return readinessState ? OUTCOME_BY_READINESS[readinessState] : 'skipped'
}
