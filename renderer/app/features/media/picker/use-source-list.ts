import { useEffectEvent, useLayoutEffect, useState } from 'react'
import type { MeetingMediaController } from '../capture/meeting-media-controller.ts'
import { messageFor } from '../errors/present-meeting-media-error.ts'

/** Lists the sources whenever `isWanted` turns true, and on request. */
export function useSourceList(controller: MeetingMediaController, isWanted: boolean) {
  const [error, setError] = useState<string | null>(null)
  const [listing, setListing] = useState<'first' | 'again'>()
  const [isRequestingPermission, setIsRequestingPermission] = useState(false)

  async function refresh(which: typeof listing, standingError: string | null = null): Promise<void> {
    setError(standingError)
    setListing(which)
    await controller.refreshWindows().catch((failure: unknown) => setError(messageFor(failure)))
    setListing(undefined)
  }

  async function requestPermission(): Promise<void> {
    setIsRequestingPermission(true)
    setError(null)
    await window.desktopBridge.settings.requestScreenCapturePermission().then(
      () => refresh('again'),
      (failure: unknown) => setError(messageFor(failure))
    )
    setIsRequestingPermission(false)
  }

  // A listing takes the last capture's error out of the controller, before the user could have read it.
  const list = useEffectEvent(() => {
    const { status, error: captureError } = controller.getState()
    void refresh('first', status === 'error' ? captureError : null)
  })
  // Before the browser paints, so that the last list is never to be seen.
  useLayoutEffect(() => {
    // oxlint-disable-next-line react/set-state-in-effect -- the sources come from outside
    if (isWanted) list()
  }, [isWanted])

  return {
    error,
    isRefreshing: listing !== undefined,
    /** What was listed before may be a meeting old: a window in it that has closed since would be chosen in vain. */
    isOutdated: listing === 'first',
    isRequestingPermission,
    refresh: () => void refresh('again'),
    requestPermission: () => void requestPermission()
  }
}
