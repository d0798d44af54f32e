import { useQueryClient } from '@tanstack/react-query'
import { useRef, useState } from 'react'
import type { ImessageConnectionSnapshot } from '#shared/texts/connection.ts'
import { invalidateConnectionDependentImessageQueries } from '../query-keys.ts'
import { markImessageSyncDisconnected, setPhotonReadinessSetupIntent } from '../setup-markers.ts'
import { CONNECTED_STATUSES } from './setup-state.ts'
import { cacheConnectionStatus } from './use-connection-status.ts'
import { photonReadinessQueryOptions, type ReadinessState } from './use-photon-readiness.ts'

export interface ConnectionListeners {
  onConnectClicked?: (() => void) | undefined
  onSnapshotChange?: ((snapshot: ImessageConnectionSnapshot) => void) | undefined
}

/** Connects and disconnects this Mac, one action at a time. An action fails when its call to the main process does. */
export function useImessageConnectionActions({ onConnectClicked, onSnapshotChange }: ConnectionListeners = {}) {
  const queryClient = useQueryClient()
  const { imessage } = window.desktopBridge
  const isRunning = useRef(false)
  const [isBusy, setIsBusy] = useState(false)
  /** Why the last connect failed. */
  const [localReadinessState, setLocalReadinessState] = useState<ReadinessState>()

  async function run(action: () => Promise<void>): Promise<void> {
    if (isRunning.current) return
    isRunning.current = true
    setIsBusy(true)
    try {
      await action()
    } finally {
      isRunning.current = false
      setIsBusy(false)
    }
  }

  function show(snapshot: ImessageConnectionSnapshot): void {
    cacheConnectionStatus(queryClient, snapshot)
    onSnapshotChange?.(snapshot)
  }

  async function connect(): Promise<void> {
    onConnectClicked?.()
    setLocalReadinessState(undefined)
    const snapshot = await imessage.connect()
    show(snapshot)
    // Nobody gets as far as the backend without having read the Messages database.
    if (CONNECTED_STATUSES.includes(snapshot.status) || snapshot.status === 'conflict') {
      setPhotonReadinessSetupIntent()
      queryClient.setQueryData(photonReadinessQueryOptions.queryKey, { state: 'ready', checkedAt: snapshot.checkedAt })
    } else {
      setLocalReadinessState((await queryClient.fetchQuery(photonReadinessQueryOptions)).state)
    }
  }

  async function disconnect(): Promise<void> {
    markImessageSyncDisconnected()
    show(await imessage.disconnect())
    invalidateConnectionDependentImessageQueries(queryClient)
    setLocalReadinessState(undefined)
  }

  return {
    isBusy,
    localReadinessState,
    connect: () => run(connect),
    retryVerification: () => run(async () => show(await imessage.verifyDevice())),
    disconnect: () => run(disconnect)
  }
}
