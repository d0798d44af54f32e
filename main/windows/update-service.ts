import { refuseCalls } from '../core/channels/refuse-calls.ts'
import { logger } from '../core/log/logger.ts'

/** Keeps the app up to date. No build can install updates yet. */
class UpdateService {
  init(): void {
    logger.info('Skipping updater initialization for a build that cannot install updates')
  }

  cleanup(): void {}
}

export const updateService = new UpdateService()

export function registerUpdateHandlers(): void {
  refuseCalls('update')
}
