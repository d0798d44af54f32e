import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import type { HistoryImportSessionState } from '#shared/texts/history-import.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { HISTORY_IMPORTS_QUERY_KEY, markStale } from '../query-keys.ts'
import {
  buildHistoryImportStartRequest,
  useCancelHistoryImport,
  useStartHistoryImport,
  type ReachableConversation
} from './import-requests.ts'
import { runningImportState } from './import-status.ts'
import { describeImportStartError } from './import-texts.ts'
import { useHistoryImportProgress } from './use-history-import-progress.ts'

const IMPORT_SUMMARY_VISIBLE_MS = 10_000

export interface ImportRunTotals {
  accepted: number
  rejected: number
  /** Those that brought at least one message. */
  conversations: number
  canceled: boolean
}

export interface RunSteps {
  /** Comes before the import of a conversation, and ends the run if it fails. */
  prepare?: (conversation: ReachableConversation) => Promise<unknown>
  onImported: (conversation: ReachableConversation) => void
}

export type ImportRun = ReturnType<typeof useImportRun>

/** Imports conversations one after another, and follows the imports that the main process starts by itself. */
export function useImportRun() {
  const queryClient = useQueryClient()
  const { progress, latestRef } = useHistoryImportProgress()
  const { mutateAsync: startImport } = useStartHistoryImport()
  const { mutate: cancelImport, isPending: isCancelPending } = useCancelHistoryImport()
  /** Which conversation of how many is being imported. */
  const [position, setPosition] = useState<{ number: number; of: number }>()
  const [startError, setStartError] = useState<string>()
  const [totals, setTotals] = useState<ImportRunTotals>()
  const isCancelRequested = useRef(false)
  const isShown = useRef(false)

  useEffect(() => {
    isShown.current = true
    return () => void (isShown.current = false)
  }, [])

  useEffect(() => {
    if (!totals) return
    const timer = setTimeout(() => setTotals(undefined), IMPORT_SUMMARY_VISIBLE_MS)
    return () => clearTimeout(timer)
  }, [totals])

  const mayGoOn = () => isShown.current && !isCancelRequested.current

  /** Answers with the state in which the import was left. Its events come before the answer to its start. */
  async function importOne(conversation: ReachableConversation): Promise<HistoryImportSessionState | null> {
    // A cancel finds nothing to stop while the main process still prepares the import.
    const stopWatching = window.desktopBridge.imessage.onHistoryImportProgress(({ status }) => {
      if (isCancelRequested.current && (status === 'starting' || status === 'uploading')) cancelImport()
    })
    try {
      await startImport(buildHistoryImportStartRequest(conversation))
      return latestRef.current
    } finally {
      stopWatching()
    }
  }

  async function run(conversations: ReachableConversation[], { prepare, onImported }: RunSteps): Promise<void> {
    const sum: ImportRunTotals = { accepted: 0, rejected: 0, conversations: 0, canceled: false }
    let state: HistoryImportSessionState | null = null
    isCancelRequested.current = false
    setStartError(undefined)
    setTotals(undefined)
    try {
      for (const [index, conversation] of conversations.entries()) {
        if (!mayGoOn()) break
        setPosition({ number: index + 1, of: conversations.length })
        await prepare?.(conversation)
        if (!mayGoOn()) break
        state = await importOne(conversation)
        count(sum, state)
        if (state?.status !== 'completed') break
        onImported(conversation)
      }
    } catch (failure) {
      setStartError(describeImportStartError(failure))
    }
    setPosition(undefined)
    if (sum.accepted + sum.rejected > 0 || sum.canceled || state?.status === 'completed') setTotals(sum)
    markStale(queryClient, HISTORY_IMPORTS_QUERY_KEY)
  }

  return {
    progress,
    position,
    isActive: position !== undefined || runningImportState(progress) !== null,
    startError,
    totals,
    start: (conversations: ReachableConversation[], steps: RunSteps) => detach(run(conversations, steps), 'import conversations'),
    isCancelling: isCancelPending || progress?.status === 'cancelling',
    cancel() {
      isCancelRequested.current = true
      cancelImport()
    }
  }
}

function count(sum: ImportRunTotals, state: HistoryImportSessionState | null): void {
  if (state?.status !== 'completed' && state?.status !== 'cancelled') return
  sum.accepted += state.accepted
  sum.rejected += state.rejected
  if (state.accepted > 0) sum.conversations++
  if (state.status === 'cancelled') sum.canceled = true
}
