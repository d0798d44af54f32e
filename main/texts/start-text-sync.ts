import { detach } from '../core/detach.ts'
import { resumeImessageConnection, wireConnectionLifecycleHooks } from './connection/connection-lifecycle.ts'
import { wireHistoryImportQueue } from './history/history-import-queue.ts'
import { startLiveIngestWatcher, wireLiveIngestWatcherAuthHooks } from './live/live-ingest-watcher.ts'
import { wirePendingPrompts } from './prompts/pending-prompts.ts'

/** The queue listens before the connection resumes, so that it hears when it may go on. */
export function startTextSync(): void {
  wireConnectionLifecycleHooks()
  wireHistoryImportQueue()
  detach(resumeImessageConnection(), 'resume the text connection')
  wireLiveIngestWatcherAuthHooks()
  wirePendingPrompts()
  startLiveIngestWatcher()
}
