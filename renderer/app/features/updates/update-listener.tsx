/*
 * Turns the updater's state into one lasting notice with a restart button. Two memories work
 * together: localStorage holds the version shown last, across restarts, and the `offered` ref
 * holds the one still open to the user in this mount. The effect runs anew when the update or the
 * recording state changes.
 */
import { CircleArrowUp } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { createToast, dismissToast } from '#packages/ui/index.ts'
import { detach } from '../../base/error-reporting/detach.ts'
import { useIsRecordingBusy } from '../recording/use-is-recording-busy.ts'
import { readShownUpdateVersion, rememberShownUpdateVersion, shouldShowUpdateToast } from './shown-update-version.ts'
import { useAppUpdate } from './use-app-update.ts'

const UPDATE_READY_TOAST_ID = 'kiroa-desktop-update-ready'

/** Offers a restart once an update is downloaded: once for each version, and never while a recording needs the app. */
export function UpdateListener() {
  const { status, availableVersion, channel, installUpdate } = useAppUpdate()
  const isRecordingBusy = useIsRecordingBusy()
  /** The version that is on offer, until its user closes the notice. */
  const offered = useRef<string>(undefined)

  useEffect(() => {
    if (shouldShowUpdateToast({ channel, status, availableVersion, shownVersion: readShownUpdateVersion(localStorage) }))
      offered.current = availableVersion
    // Withdraws the notice but leaves `offered` set, so the run after the recording can show it
    // again.
    if (isRecordingBusy) return dismissToast(UPDATE_READY_TOAST_ID)
    if (!availableVersion || offered.current !== availableVersion) return
    // From here on `shouldShowUpdateToast` says no to this version, and a later run gets past the
    // check above through the ref alone.
    rememberShownUpdateVersion(localStorage, availableVersion)
    createToast({
      id: UPDATE_READY_TOAST_ID,
      title: translate('desktop:update.ready', 'Update ready'),
      icon: <CircleArrowUp className="size-4" />,
      duration: Infinity,
      action: {
        label: translate('desktop:update.restart', 'Restart'),
        onClick: () => detach(installUpdate(), 'install the update')
      },
      // With the ref empty and the version stored, a closed notice stays closed when the effect
      // runs again.
      onDismiss: () => (offered.current = undefined)
    })
  }, [status, availableVersion, channel, isRecordingBusy, installUpdate])

  return null
}
