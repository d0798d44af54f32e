import { usePermissionsStatus } from './use-permissions-status.ts'

/** Whether a recording can have the microphone. Until the system has said no, a press on what starts one counts. */
export function useHasMicrophone(): boolean {
  const { data: status } = usePermissionsStatus()
  return !status || status.microphone === 'granted'
}
