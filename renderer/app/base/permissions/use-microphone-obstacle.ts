import { usePermissionsStatus } from './use-permissions-status.ts'

/** Why a recording can't have the microphone. Until the system has said no, a press on what starts one counts. */
export function useMicrophoneObstacle(): 'not-there' | 'not-allowed' | undefined {
  const { data: status } = usePermissionsStatus()
  if (!status || status.microphone === 'granted') return undefined
  return status.microphone === 'unavailable' ? 'not-there' : 'not-allowed'
}
