import { usePermissionsStatus } from './use-permissions-status.ts'
import { getMissingPermissions } from './get-missing-permissions.ts'

/** Whether the permissions that a recording needs are there, followed while the user gives them. */
export function usePermissionsGate() {
  const { data: status, isLoading, refetch } = usePermissionsStatus({ pollingEnabled: true })
  const missingPermissions = getMissingPermissions(status)
  return {
    status,
    isLoading,
    missingPermissions,
    allGranted: missingPermissions.length === 0,
    refetch: async () => (await refetch()).data
  }
}
