import type { AppWindow } from '#native/shell/app-window.ts'
import { app } from '#native/shell/app.ts'
import { logger } from '../../core/log/logger.ts'
import { offerRestart, showUpdateDialog } from './update-dialog.ts'
import { UpdateService } from './update-service.ts'

const log = logger.child({ service: 'AppMenu' })

let updateCheckInFlight: Promise<void> | undefined

/** One check at a time, whichever menu asks. */
export function checkForUpdatesInteractively(window: AppWindow | undefined): void {
  updateCheckInFlight ??= showUpdateCheckResult(window)
    .catch((error: unknown) => log.error('Interactive update check failed', error))
    .finally(() => (updateCheckInFlight = undefined))
}

export async function showUpdateCheckResult(window: AppWindow | undefined): Promise<void> {
  const outcome = await UpdateService.checkForUpdatesInteractive()
  log.info('Interactive update check finished', { kind: outcome.kind })
  const say = (type: 'info' | 'error', message: string, detail: string) =>
    showUpdateDialog({ type, message, detail, buttons: ['OK'] }, window)
  switch (outcome.kind) {
    case 'unsupported':
      break
    case 'ready': {
      const offer = {
        message: `Version ${outcome.version} is ready to install.`,
        detail: `Restart ${app.name} to finish updating.`,
        afterRecording: `It is installed after the recording, as soon as you restart or quit ${app.name}.`
      }
      if (await offerRestart(offer, window)) await UpdateService.quitAndInstall()
      break
    }
    case 'available':
      await say(
        'info',
        `Version ${outcome.version} is available.`,
        `It is downloading in the background. Check again shortly to restart and finish updating ${app.name}.`
      )
      break
    case 'up-to-date':
      await say('info', `${app.name} is up to date.`, `You are on version ${outcome.version}.`)
      break
    case 'error':
      await say('error', 'Could not check for updates.', outcome.message)
  }
}
