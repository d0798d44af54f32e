/*
 * Shows how each system permission stands and keeps that current while the page is open. The page
 * component polls the status and chooses between a placeholder, the rows and an alert with a
 * retry. Once a status is there, it goes with refetch to the inner component, which sends requests
 * through the desktop bridge and then refetches, so that a row changes without waiting for the
 * next poll.
 */
import { Accessibility, Mic, Monitor, RefreshCw, Volume2 } from 'lucide-react'
import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Alert, AlertDescription, AlertTitle, Button } from '#packages/ui/index.ts'
import type { PermissionsStatus } from '#shared/permissions/permissions-status.ts'
import { systemSettingsUrls } from '../../../base/permissions/system-settings-urls.ts'
import { usePermissionsStatus } from '../../../base/permissions/use-permissions-status.ts'
import { whileTextSyncShows } from '../../texts/text-sync-slots.tsx'
import { PermissionRow } from '../permissions/permission-row.tsx'
import { useAccessibilityPermission } from '../permissions/use-accessibility-permission.ts'
import { SettingsPageShell, SettingsSection } from '../settings-layout.tsx'
import { settingsPageLabel } from '../settings-pages.ts'
import { useSettingsVisibility } from '../use-settings-visibility.ts'

// The heading comes with its row, so that no empty card shows while that loads.
const ImessageSetupSection = whileTextSyncShows(async () => {
  // The row's module is fetched only when this loader runs, which keeps it out of the page's
  // static imports.
  const { ImessageSetupRow } = await import('../texts/imessage-setup-row.tsx')
  return () => (
    <SettingsSection title="Messages">
      <ImessageSetupRow id="imessageConnection" />
    </SettingsSection>
  )
})

/** What the system lets the app do. It follows what the user changes there. */
export function SettingsPermissionsPage() {
  const { data: status, error, refetch } = usePermissionsStatus({ pollingEnabled: true })
  // Each poll takes the error away for a moment, and the alert would flicker.
  const [failure, setFailure] = useState(error)
  // Setting state while rendering makes React render again at once, and the comparison ends that
  // loop after one round. The last error is kept even when a later poll succeeds, which does no
  // harm, since a known status takes precedence over it below.
  if (error && error !== failure) setFailure(error)

  // With neither a status nor an error the children are already the alert, so isLoading is what
  // keeps it from showing during the first load.
  return (
    <SettingsPageShell
      title={settingsPageLabel('/settings/permissions')}
      description="Control the system access Kiroa needs to capture meetings on this device."
      isLoading={!status && !failure}
    >
      {status ? (
        <Permissions status={status} refetch={refetch} />
      ) : (
        <Alert variant="destructive">
          <AlertTitle>Permissions unavailable</AlertTitle>
          <AlertDescription className="gap-2">
            {failure?.message}
            <Button variant="outline" onClick={() => void refetch()}>
              <RefreshCw aria-hidden />
              Try again
            </Button>
          </AlertDescription>
        </Alert>
      )}
    </SettingsPageShell>
  )
}

/**
 * The system audio row reads the screenRecording status, while the screen capture row has a status
 * and a request of its own. Both lead to the same settings address.
 */
function Permissions({ status, refetch }: { status: PermissionsStatus; refetch: () => Promise<unknown> }) {
  const { platform, settings } = window.desktopBridge
  const { meetingVideoEnabled } = useSettingsVisibility()
  // Undefined leaves the row out, and the optional section goes too if meeting video is also off,
  // so no empty card remains.
  const accessibility = useAccessibilityPermission()
  const urls = systemSettingsUrls(platform)
  // Serves the screen capture row for both actions, so its settings button asks again instead of
  // opening the address. The address must still be passed, because the row shows no settings
  // button without one. The returned promise keeps the button busy until the refetch ends.
  const requestScreenCapture = () => settings.requestScreenCapturePermission().then(() => refetch())

  return (
    <>
      <SettingsSection title={translate('desktop:settings.permissions.requiredSection', 'Required to record')}>
        <PermissionRow
          id="microphone"
          icon={Mic}
          status={status.microphone}
          settingsUrl={urls.microphone}
          onRequest={() => settings.requestMicrophonePermission().then(() => refetch())}
        />
        <PermissionRow
          id="systemAudio"
          icon={Volume2}
          status={status.screenRecording}
          settingsUrl={urls.screenRecording}
          onRequest={() => settings.requestScreenRecordingPermission().then(() => refetch())}
        />
      </SettingsSection>
      {(accessibility || meetingVideoEnabled) && (
        <SettingsSection title={translate('desktop:settings.permissions.optionalSection', 'Optional')}>
          {accessibility && <PermissionRow id="accessibility" icon={Accessibility} {...accessibility} />}
          {meetingVideoEnabled && (
            <PermissionRow
              id="screenCapture"
              icon={Monitor}
              status={status.screenCapture}
              settingsUrl={urls.screenRecording}
              onRequest={requestScreenCapture}
              onOpenSettings={requestScreenCapture}
              showRestartHint={platform === 'darwin'}
            />
          )}
        </SettingsSection>
      )}
      <ImessageSetupSection />
    </>
  )
}
