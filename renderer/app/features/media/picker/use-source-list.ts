import { useEffectEvent, useLayoutEffect, useState } from 'react'
import type { MeetingMediaController } from '../capture/meeting-media-controller.ts'
import { messageFor } from '../errors/present-meeting-media-error.ts'

/** Lists the sources whenever `isWanted` turns true, and on request. */
export function useSourceList(controller: MeetingMediaController, isWanted: boolean) {
  const [error, setError] = useState<string | null>(null)
  const [isRefreshing, setIsRefreshing] = useState(false)
  const [isRequestingPermission, setIsRequestingPermission] = useState(false)

  async function refresh(standingError: string | null = null): Promise<void> {
    setError(standingError)
    setIsRefreshing(true)
    await controller.refreshWindows().catch((failure: unknown) => setError(messageFor(failure)))
    setIsRefreshing(false)
  }

  async function requestPermission(): Promise<void> {
    setIsRequestingPermission(true)
    setError(null)
    await window.desktopBridge.settings.requestScreenCapturePermission().then(
      () => refresh(),
      (failure: unknown) => setError(messageFor(failure))
    )
    setIsRequestingPermission(false)
  }

  // A listing takes the last capture's error out of the controller, before the user could have read it.
  const list = useEffectEvent(() => {
    const { status, error: captureError } = controller.getState()
    void refresh(status === 'error' ? captureError : null)
  })
  // Before the browser paints, so that the last list is never to be seen.
  useLayoutEffect(() => {
    // oxlint-disable-next-line react/set-state-in-effect -- the sources come from outside
    if (isWanted) list()
  }, [isWanted])

  return { error, isRefreshing, isRequestingPermission, refresh: () => void refresh(), requestPermission: () => void requestPermission() }
}
