import type { AppWindow } from '#native/shell/app-window.ts'
import { restartApp } from '../../core/lifecycle/relaunch.ts'
import { logger } from '../../core/log/logger.ts'
import { offerRestart } from './update-dialog.ts'
import { UpdateService } from './update-service.ts'

const log = logger.child({ service: 'AppMenu' })

/** The running update client keeps its feed, so a restart is offered. */
export async function setChannelWithPrompt(newChannel: 'latest' | 'canary', window: AppWindow | undefined): Promise<void> {
  const oldChannel = UpdateService.getChannel()
  if (newChannel === oldChannel) return
  UpdateService.setChannel(newChannel)
  log.info('Update channel switched', { from: oldChannel, to: newChannel })
  const offer = {
    message: `Update channel changed to ${newChannel}.`,
    detail: 'Restart the app for the change to take effect.',
    afterRecording: 'Restart the app after the recording for the change to take effect.'
  }
  if (await offerRestart(offer, window)) restartApp()
}
