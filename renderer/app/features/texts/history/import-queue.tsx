import { useState } from 'react'
import { Button } from '#packages/ui/index.ts'
import type { HistoryImportQueueRequest } from '#shared/texts/history-import.ts'
import type { ChatSyncListModel } from '../conversations/use-chat-sync-list.ts'
import { FailureLine } from '../notices.tsx'
import { buildHistoryImportQueueRequest, type ReachableConversation } from './import-requests.ts'
import { IMPORT_DID_NOT_START } from './import-texts.ts'

/** Leaves imports to the main process, which runs them as soon as it can, also after a restart. */
export function useImportQueue({ syncHandleFor }: ChatSyncListModel) {
  const [refused, setRefused] = useState<HistoryImportQueueRequest[]>([])
  function send(request: HistoryImportQueueRequest): void {
    window.desktopBridge.imessage.queueHistoryImport(request).catch(() => setRefused((others) => [...others, request]))
  }
  return {
    add: (conversation: ReachableConversation) => send(buildHistoryImportQueueRequest(conversation, syncHandleFor(conversation))),
    hasFailed: refused.length > 0,
    retry() {
      setRefused([])
      refused.forEach(send)
    }
  }
}

/** The chat is on by then: only its earlier messages are missing. */
export function QueueFailure({ queue }: { queue: ReturnType<typeof useImportQueue> }) {
  if (!queue.hasFailed) return null
  return (
    <div className="flex items-center justify-between gap-3">
      <FailureLine>{IMPORT_DID_NOT_START}</FailureLine>
      <Button variant="outline" size="sm" onClick={queue.retry}>
        Try again
      </Button>
    </div>
  )
}
