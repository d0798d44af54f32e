/** @unbuilt Only holds the place of updates. */

import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { answerMainWindow } from '../core/channels/page-calls.ts'
import { APP_ID } from '../core/identity/app-identity.ts'
import { resolveBuiltUpdateChannel } from '../core/identity/update-channel.ts'
import { logger } from '../core/log/logger.ts'

/** Keeps the app up to date. No build can install updates yet. */
class UpdateService {
  init(): void {
    logger.info('Skipping updater initialization for a build that cannot install updates')
  }

  cleanup(): void {}
}

export const updateService = new UpdateService()

/** A build that cannot install updates never looks for one. */
export function registerUpdateHandlers(): void {
  answerMainWindow(IPC_CHANNELS.UPDATE_CHECK, () => {})
  answerMainWindow(IPC_CHANNELS.UPDATE_INSTALL, () => logger.warn('quitAndInstall called but status is idle'))
  answerMainWindow(IPC_CHANNELS.UPDATE_GET_STATUS, () => 'idle')
  answerMainWindow(IPC_CHANNELS.UPDATE_GET_AVAILABLE_VERSION, () => null)
  answerMainWindow(IPC_CHANNELS.UPDATE_GET_CHANNEL, () => resolveBuiltUpdateChannel(APP_ID))
}
