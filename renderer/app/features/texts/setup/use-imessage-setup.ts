/*
 * Joins the connection status, the readiness check and the connection actions into one object for
 * the checklist. The readiness is asked for only after consent, which comes from a stored intent
 * or from the first click on connect. From then on the status and the readiness together give the
 * state that is returned.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { FULL_DISK_ACCESS_SETTINGS_URL } from '#shared/permissions/system-settings-urls.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { deriveImessageSetupState } from '../connection/setup-state.ts'
import { useConnectionStatus } from '../connection/use-connection-status.ts'
import { useImessageConnectionActions, type ConnectionListeners } from '../connection/use-imessage-connection-actions.ts'
import { usePhotonReadiness, type ReadinessState } from '../connection/use-photon-readiness.ts'
import { getPhotonReadinessSetupIntent, setPhotonReadinessSetupIntent } from '../setup-markers.ts'

export interface SetupListeners extends ConnectionListeners {
  onReadinessChange?: ((readiness: ReadinessState) => void) | undefined
}

export type ImessageSetup = ReturnType<typeof useImessageSetup>

/** How the setup stands, and all that takes it further. */
export function useImessageSetup({ onConnectClicked, onSnapshotChange, onReadinessChange }: SetupListeners = {}) {
  // The getter is passed and not called, so React reads the stored intent once, on the first
  // render. A page that reopens after a restart therefore checks at once.
  const [hasConsented, setHasConsented] = useState(getPhotonReadinessSetupIntent)
  const [hasOpenedAccessSettings, setHasOpenedAccessSettings] = useState(false)
  const [revealState, setRevealState] = useState<'idle' | 'revealing' | 'unavailable'>('idle')
  const { data: snapshot } = useConnectionStatus()
  const { data: result, isLoading } = usePhotonReadiness({ enabled: hasConsented })
  const readiness = result?.state
  const actions = useImessageConnectionActions({
    onSnapshotChange,
    // Stores the intent for later mounts and sets the state, which enables the readiness query in
    // this one, before the caller's own listener hears of the click.
    onConnectClicked() {
      setPhotonReadinessSetupIntent()
      setHasConsented(true)
      onConnectClicked?.()
    }
  })

  const tellReadiness = useEffectEvent((state: ReadinessState) => onReadinessChange?.(state))
  // Runs for each new result and not for the undefined before the first one. The listener may
  // change between renders without being told again.
  useEffect(() => {
    if (result) tellReadiness(result.state)
  }, [result])

  return {
    state: deriveImessageSetupState({ snapshot, readiness }),
    readiness,
    isCheckingReadiness: hasConsented && isLoading,
    hasConsented,
    actions,
    hasOpenedAccessSettings,
    // The flag is set without waiting for the settings to open, and it is what makes the restart
    // step current.
    openFullDiskAccess() {
      setHasOpenedAccessSettings(true)
      detach(window.desktopBridge.openExternal(FULL_DISK_ACCESS_SETTINGS_URL), 'open the settings of Full Disk Access')
    },
    revealState,
    // An answer that is not ok and a call that fails end the same way, in 'unavailable', where the
    // checklist explains how to add the app by hand.
    revealInFinder() {
      setRevealState('revealing')
      window.desktopBridge.imessage.revealAppForFullDiskAccess().then(
        ({ ok }) => setRevealState(ok ? 'idle' : 'unavailable'),
        () => setRevealState('unavailable')
      )
    }
  }
}
