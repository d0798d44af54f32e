import { useMutation, useQueryClient } from '@tanstack/react-query'
import { useRef } from 'react'
import { Button, Skeleton } from '#packages/ui/index.ts'
import { AUTO_SYNC } from '../auto-sync.ts'
import { cacheConnectionStatus } from '../connection/use-connection-status.ts'
import { ChatSyncList } from '../conversations/chat-sync-list.tsx'
import { useChatSyncList } from '../conversations/use-chat-sync-list.ts'
import { QueueFailure, useImportQueue } from '../history/import-queue.tsx'
import { ChangeFailed, FailureLine } from '../notices.tsx'
import { AutoSyncSwitch } from '../policy/auto-sync-switch.tsx'
import type { ChatSyncControl } from '../policy/use-chat-sync.ts'
import { CONNECTION_STATUS_QUERY_KEY, markStale } from '../query-keys.ts'
import { useStepInView } from './use-step-in-view.ts'

/** The first choice of chats. Nothing is sent before it is ended, so earlier messages wait in the queue. */
export function ChooseChatsToSync() {
  const model = useChatSyncList({ enabled: true })
  const queue = useImportQueue(model)
  const choice = useRef<HTMLDivElement>(null)
  // The step was in view before it grew by its chats.
  useStepInView(choice, model.listResult !== undefined)
  return (
    <div ref={choice} className="flex flex-col gap-3 pt-1">
      <AutoSyncRow chatSync={model.chatSync} />
      {model.listResult?.ok ? (
        <ChatSyncList model={model} onChatTurnedOn={queue.add} />
      ) : model.listResult || model.isError ? (
        <p className="text-secondary">Couldn’t load the chats on this Mac. You can choose them later in Settings.</p>
      ) : (
        <div role="status" aria-label="Loading chats" className="flex flex-col gap-2">
          <Skeleton className="h-10" />
          <Skeleton className="h-10" />
        </div>
      )}
      <QueueFailure queue={queue} />
      <StartSyncing />
    </div>
  )
}

function AutoSyncRow({ chatSync }: { chatSync: ChatSyncControl }) {
  const { mutate: save, isPending, isError } = useMutation({ mutationFn: (isOn: boolean) => chatSync.setAutoSync(isOn) })
  return (
    <div className="flex items-center gap-4 rounded-control border px-3 py-2">
      <div className="flex-1">
        <p className="font-medium">{AUTO_SYNC.title}</p>
        <p className="text-secondary">{AUTO_SYNC.description}</p>
        {isError && <ChangeFailed />}
      </div>
      <AutoSyncSwitch isOn={chatSync.autoSyncEnabled} disabled={!chatSync.isReady || isPending} onChange={save} />
    </div>
  )
}

/** Whoever skips the choice starts the sync all the same, with the chats that are on. */
function StartSyncing() {
  const queryClient = useQueryClient()
  const {
    mutate: start,
    variables: pressed,
    isPending,
    isError
  } = useMutation({
    mutationFn: (_pressed: 'skip' | 'start') => window.desktopBridge.imessage.startSync(),
    onSuccess: (snapshot) => cacheConnectionStatus(queryClient, snapshot),
    onError: () => markStale(queryClient, CONNECTION_STATUS_QUERY_KEY)
  })
  return (
    // Under a long list it would be out of sight, and the only button to be seen would leave the setup.
    <div className="sticky -bottom-1 -my-2 flex items-center gap-2 bg-primary py-2">
      <div className="flex-1">{isError && <FailureLine>Couldn’t start syncing. Try again.</FailureLine>}</div>
      <Button variant="ghost" disabled={isPending} isLoading={isPending && pressed === 'skip'} onClick={() => start('skip')}>
        Skip
      </Button>
      <Button disabled={isPending} isLoading={isPending && pressed === 'start'} onClick={() => start('start')}>
        Start syncing
      </Button>
    </div>
  )
}
