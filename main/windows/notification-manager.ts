/** @unbuilt Only holds the place of notices on the screen. */

import type { AppWindow } from '#native/shell/app-window.ts'
import type { NotificationRecord } from '#shared/windows/notification-record.ts'
import { logger } from '../core/log/logger.ts'

/** Something that raises notices while it runs. */
export interface NotificationSource {
  sourceId: string
  start(): void
  stop(): void
  isRunning(): boolean
}

/** Shows notices and runs the sources they come from. Notices are not shown yet. */
class NotificationManager {
  readonly #sources = new Map<string, NotificationSource>()

  registerAdapter(source: NotificationSource): void {
    this.#sources.set(source.sourceId, source)
  }

  startAll(): void {
    for (const source of this.#sources.values()) source.start()
    logger.info(`Started ${this.#sources.size} adapter(s)`)
  }

  stopAll(): void {
    for (const source of this.#sources.values()) source.stop()
    logger.info(`Stopped ${this.#sources.size} adapter(s)`)
  }

  setMainWindow(_window: AppWindow | undefined, _create?: () => AppWindow): void {}

  setRecordingStateGetter(_isRecording: () => boolean): void {}

  setRecordingExtender(_extend: () => void): void {}

  broadcastRecordingState(_isRecording: boolean): void {}

  notify({ id, category }: NotificationRecord): void {
    logger.info('Notification received: %s (category: %s)', id, category)
  }

  dismissByEntityId(_entityId: string, _sourceId?: string): void {}

  dismissById(_notificationId: string): void {}

  cleanup(): void {
    for (const source of this.#sources.values()) source.stop()
    this.#sources.clear()
  }
}

export const notificationManager = new NotificationManager()
