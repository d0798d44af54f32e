/*
 * Connects the parts of text sync at start. The policy observer and the first listeners are
 * registered before the connection resumes, so they miss nothing that it sets off.
 */
import { detach } from '../core/detach.ts'
import { resumeImessageConnection, wireConnectionLifecycleHooks } from './connection/connection-lifecycle.ts'
import { wireHistoryImportQueue, withdrawImportsTurnedOff } from './history/history-import-queue.ts'
import { startLiveIngestWatcher, wireLiveIngestWatcherAuthHooks } from './live/live-ingest-watcher.ts'
import { pruneNewOnlyChats } from './policy/new-only-chats.ts'
import { observeOwnerSyncSettings } from './policy/sync-policy-api.ts'
import { watchCalls } from './prompts/call-in-progress.ts'
import { reconcilePendingPrompts, wirePendingPrompts } from './prompts/pending-prompts.ts'

/** The queue listens before the connection resumes, so that it hears when it may go on. */
export function startTextSync(): void {
  observeOwnerSyncSettings((policy, before) => {
    reconcilePendingPrompts(policy)
    pruneNewOnlyChats(policy)
    // Without an earlier policy there is nothing to compare with, so nothing can count as turned
    // off.
    if (before) withdrawImportsTurnedOff(policy, before)
  })
  wireConnectionLifecycleHooks()
  wireHistoryImportQueue()
  // Not awaited, so the remaining wiring does not have to wait for the connection.
  detach(resumeImessageConnection(), 'resume the text connection')
  wireLiveIngestWatcherAuthHooks()
  wirePendingPrompts()
  watchCalls()
  startLiveIngestWatcher()
}
