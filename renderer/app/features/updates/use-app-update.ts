/*
 * Keeps a copy of the updater's state in React. It is filled from two sides: three questions asked
 * once on mount, and events that report each later change. Both go through `change`, which merges
 * only the fields it is given.
 */
import { useEffect, useState } from 'react'
import type { UpdateStatus } from '#shared/updates/update-status.ts'
import { detach } from '../../base/error-reporting/detach.ts'

export interface AppUpdate {
  status: UpdateStatus
  availableVersion: string | undefined
  /** Undefined until the main process has named it. */
  channel: string | undefined
}

/** Follows the app's updater. Installing ends the app and starts the new version. */
export function useAppUpdate(): AppUpdate & { installUpdate: () => Promise<void> } {
  const [update, setUpdate] = useState<AppUpdate>({ status: 'idle', availableVersion: undefined, channel: undefined })

  useEffect(() => {
    const { update: updater } = window.desktopBridge
    let isMounted = true
    // An answer can come after the unmount, and a promise can't be called back, so the flag drops
    // it.
    const change = (news: Partial<AppUpdate>) => {
      if (isMounted) setUpdate((current) => ({ ...current, ...news }))
    }
    // Each answer is applied as it comes, without waiting for the others. A missing version is
    // skipped and leaves the known one in place.
    const ask = async () => {
      await Promise.all([
        updater.getStatus().then((status) => change({ status })),
        updater.getAvailableVersion().then((version) => version && change({ availableVersion: version })),
        updater.getChannel().then((channel) => change({ channel }))
      ])
    }
    // Subscribed before asking, so that no event is missed in between. 'idle' and 'checking'
    // change the status alone; the last version stays known.
    const subscriptions = [
      updater.onChecking(() => change({ status: 'checking' })),
      updater.onAvailable(({ version }) => change({ status: 'downloading', availableVersion: version })),
      updater.onNotAvailable(() => change({ status: 'idle' })),
      updater.onDownloaded(({ version }) => change({ status: 'ready', availableVersion: version })),
      updater.onError(() => change({ status: 'idle' }))
    ]
    detach(ask(), 'ask the updater')
    return () => {
      isMounted = false
      for (const unsubscribe of subscriptions) unsubscribe()
    }
  }, [])

  return { ...update, installUpdate: window.desktopBridge.update.install }
}
