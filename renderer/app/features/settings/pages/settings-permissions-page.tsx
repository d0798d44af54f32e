/** @unbuilt Only holds the place of the rest of the settings. */

import { PermissionControl } from '../../onboarding/permission-setup-row.tsx'
import { usePermissionsGate } from '../../../base/permissions/use-permissions-gate.ts'
import { useRecordingPermissions } from '../../onboarding/use-recording-permissions.ts'
import { SettingsOutline } from '../settings-outline.tsx'

export function SettingsPermissionsPage() {
  const { status, isLoading, refetch } = usePermissionsGate()
  const { microphone, systemAudio } = useRecordingPermissions({ status, refetch, isSilent: true })
  const controls = { microphone: <PermissionControl {...microphone} />, systemAudio: <PermissionControl {...systemAudio} /> }
  return <SettingsOutline path="/settings/permissions" controls={controls} isLoading={isLoading} />
}
