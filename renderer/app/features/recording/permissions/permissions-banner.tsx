/*
 * Shows a warning once the store says that a recording lacked permissions, and polls the system's
 * status meanwhile. When the status turns out sufficient, an effect records that in the store,
 * which ends the polling and keeps the banner away. The links come from the same status, so they
 * follow what the user changes.
 */
import { ShieldAlert } from 'lucide-react'
import { useEffect } from 'react'
import { Alert, AlertDescription, AlertTitle, Button } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { usePermissionsStatus } from '../../../base/permissions/use-permissions-status.ts'
import { useRecordingStore } from '../state/recording-store.ts'
import { getMissingPermissions, hasRequiredRecordingPermissions } from './recording-permissions.ts'

/** Says which permissions a recording lacks. It goes by itself when the user comes back from giving them. */
export function PermissionsBanner() {
  const { platform, openExternal } = window.desktopBridge
  const wasMissing = useRecordingStore(({ permissionsMissing }) => permissionsMissing)
  const wasGranted = useRecordingStore(({ permissionsGranted }) => permissionsGranted)
  // A microphone can be plugged in beside the open window, too.
  const { data: status } = usePermissionsStatus({ pollingEnabled: wasMissing && !wasGranted })
  // False while the status is still loading, and on platforms other than darwin and win32 whatever
  // the microphone's state.
  const isGranted = hasRequiredRecordingPermissions(status, platform)

  // The store is written in an effect, as a render must not change it. The banner does not wait
  // for this, since isGranted hides it in the same render.
  useEffect(() => {
    if (wasMissing && isGranted) useRecordingStore.getState().setPermissionsGranted()
  }, [wasMissing, isGranted])

  // Where there is no microphone, there is nothing to permit.
  if (!wasMissing || wasGranted || isGranted || status?.microphone === 'unavailable') return null
  // Empty when the status is not loaded, the microphone is 'unknown' or the platform has no
  // settings address. The text below then takes the place of the buttons.
  const links = getMissingPermissions(status, platform)
  return (
    <Alert variant="destructive" className="mx-4 mb-2 w-auto">
      <ShieldAlert />
      <AlertTitle>Permissions required</AlertTitle>
      <AlertDescription>
        <p>Ensure the following permissions are granted for Kiroa to detect and record meetings. Restart the app after granting.</p>
        {links.length === 0 ? (
          <p>Please check your system settings to grant the required permissions.</p>
        ) : (
          <div className="mt-1 flex flex-wrap gap-2">
            {links.map(({ label, url }) => (
              <Button key={url} variant="outline" size="sm" onClick={() => detach(openExternal(url), 'open the privacy settings')}>
                {label}
              </Button>
            ))}
          </div>
        )}
      </AlertDescription>
    </Alert>
  )
}
