import { getPhotonReadinessSetupIntent } from '../setup-markers.ts'
import { deriveImessageSetupState, type ImessageSetupState } from './setup-state.ts'
import { useConnectionStatus } from './use-connection-status.ts'
import { usePhotonReadiness } from './use-photon-readiness.ts'

export function useImessageSetupState(): ImessageSetupState {
  const { data: snapshot } = useConnectionStatus()
  const { data: readiness } = usePhotonReadiness({ enabled: getPhotonReadinessSetupIntent() })
  return deriveImessageSetupState({ snapshot, readiness: readiness?.state })
}
