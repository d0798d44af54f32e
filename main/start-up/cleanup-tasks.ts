import { finalizeMeetingMediaCapture } from '../media/meeting-media.ts'
import { meetingClosedNotifier } from '../windows/notices/meeting-closed-notifier.ts'
import { recordingService } from '../recording/recording-service.ts'
import { disposeConnectionLifecycle } from '../texts/connection/connection-lifecycle.ts'
import { disposeHistoryImportSession } from '../texts/history/history-import-session.ts'
import { stopLiveIngestWatcher } from '../texts/live/live-ingest-watcher.ts'
import { disposePhotonReadiness } from '../texts/messages/photon-readiness.ts'
import { menuBarService } from '../windows/tray/menu-bar-service.ts'
import { notificationManager } from '../windows/notices/notification-manager.ts'
import { UpdateService } from '../windows/updates/update-service.ts'
import { letMainPageSave } from '../core/main-window/main-window.ts'
import type { CleanupTask } from '../core/lifecycle/shutdown.ts'

/** What the app ends before it quits; all at once, in this order. */
export const cleanupTasks: readonly CleanupTask[] = [
  letMainPageSave,
  finalizeMeetingMediaCapture,
  () => recordingService.cleanup(),
  () => notificationManager.cleanup(),
  () => meetingClosedNotifier.cleanup(),
  () => UpdateService.cleanup(),
  () => menuBarService.cleanup(),
  disposePhotonReadiness,
  disposeConnectionLifecycle,
  disposeHistoryImportSession,
  stopLiveIngestWatcher
]
