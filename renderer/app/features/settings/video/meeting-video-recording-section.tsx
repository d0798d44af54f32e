/*
 * Lets the user turn video recording on or off, with the storage row beneath it. The switch
 * combines two things: the stored choice and the system's screen permission, and it shows on only
 * when both agree. A change goes to the page's own copy first and then to the main process, and a
 * refusal there turns the copy back.
 */
import { Monitor } from 'lucide-react'
import { useState } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { ConditionalTooltip, Switch } from '#packages/ui/index.ts'
import { usePermissionsStatus } from '../../../base/permissions/use-permissions-status.ts'
import { useNotificationPreferences } from '../../../base/preferences/use-notification-preferences.ts'
import { unwrapBridgeErrorMessage } from '../../media/errors/unwrap-bridge-error-message.ts'
import {
  mirrorMeetingMediaCaptureEnabled,
  setMeetingMediaCaptureEnabled,
  useMeetingMediaCaptureEnabled
} from '../../media/preference/meeting-media-capture-enabled.ts'
import { RowIcon } from '../row-of.tsx'
import { SettingsRow, SettingsSection } from '../settings-layout.tsx'
import { FailureLine } from '../failure-line.tsx'
import { MeetingMediaStorageRow } from './meeting-media-storage-row.tsx'

const TITLE = 'Record meeting video'
const PERMISSION_TOOLTIP = 'Set up screen recording permission in Settings → Permissions to turn this on.'

/**
 * The keys are also the states that useScreenPermission may return, so a new state there does not
 * compile until it has a text here.
 */
const DESCRIPTIONS = {
  granted: 'Record a window alongside meeting audio.',
  failed: 'Screen recording permission could not be checked.',
  loading: 'Checking screen recording permission…',
  missing: 'Screen recording permission is required to record a window or display.',
  unavailable: 'Screen recording permission is unavailable on this device.'
}

/** Whether meetings are recorded as video, and the room that takes. For where video is available. */
export function MeetingVideoRecordingSection() {
  return (
    <SettingsSection
      title="Meeting video recording"
      description={translate(
        'desktop:meetingMedia.videosSavedOnDevice',
        'Videos save to this device first. Upload to Kiroa, then delete to free up space.'
      )}
    >
      <RecordVideoRow />
      <MeetingMediaStorageRow />
    </SettingsSection>
  )
}

function RecordVideoRow() {
  const { setMeetingVideoRecording } = useNotificationPreferences()
  const permission = useScreenPermission()
  // The choice is read first because a hook must run on every render; behind the && it would be
  // skipped while permission is lacking. A stored choice of on survives a lost permission, though
  // the switch shows Off.
  const isOn = useMeetingMediaCaptureEnabled() && permission === 'granted'
  const [failure, setFailure] = useState<string>()

  /** The page's copy comes first, so that the switch and a running capture follow at once. */
  function choose(isEnabled: boolean): void {
    try {
      setMeetingMediaCaptureEnabled(isEnabled)
    } catch (error) {
      // When the page's copy cannot be set, the main process is not told, so the two do not drift
      // apart.
      return setFailure(unwrapBridgeErrorMessage(error))
    }
    setFailure(undefined)
    setMeetingVideoRecording(isEnabled, {
      onError() {
        // Puts back the opposite of what was chosen: a failed turning off passes false, so the
        // copy becomes true again.
        mirrorMeetingMediaCaptureEnabled(!isEnabled)
        setFailure(translate('desktop:meetingMedia.videoPreferenceSaveFailed', 'Unable to save the video recording preference. Try again.'))
      }
    })
  }

  return (
    <SettingsRow
      id="meetingVideoRecording"
      title={TITLE}
      description={DESCRIPTIONS[permission]}
      leading={<RowIcon icon={Monitor} />}
      action={
        <ConditionalTooltip show={permission === 'missing'} message={PERMISSION_TOOLTIP}>
          <div className="flex items-center gap-2 text-table-cell text-secondary">
            {isOn ? 'On' : 'Off'}
            <Switch aria-label={TITLE} checked={isOn} disabled={permission !== 'granted'} onCheckedChange={choose} />
          </div>
        </ConditionalTooltip>
      }
    >
      <FailureLine text={failure} />
    </SettingsRow>
  )
}

/**
 * Turns the system's answer into one of the states that have a description.
 */
function useScreenPermission(): keyof typeof DESCRIPTIONS {
  const { platform } = window.desktopBridge
  // Asked before the platform is looked at, since hooks may not be called conditionally. Polling
  // lets the row notice a permission that is granted while it is open.
  const { data, isError } = usePermissionsStatus({ pollingEnabled: true })
  // On Windows the answer is not used, so an error there does not lock the switch.
  if (platform === 'win32') return 'granted'
  if (isError) return 'failed'
  if (!data) return 'loading'
  if (data.screenCapture === 'granted') return 'granted'
  // Both denied and not-determined count as missing, which also shows the tooltip. Other values,
  // such as restricted, count as unavailable.
  return data.screenCapture === 'denied' || data.screenCapture === 'not-determined' ? 'missing' : 'unavailable'
}
