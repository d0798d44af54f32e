import { openUrl } from '#native/shell/open-url.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { IpcResult } from '#shared/channels/ipc-result.ts'
import { answerMainWindow } from '../channels/page-calls.ts'
import { messageOf } from '../errors/message-of.ts'
import { logger } from '../log/logger.ts'
import { apiFetch } from './api-fetch.ts'
import { isBrowserUrlAllowed, isExternalUrlAllowed } from './url-allow-lists.ts'

/** Lets the page open links and speak to the backend, both within limits. */
export function registerShellHandlers(): void {
  answerMainWindow(IPC_CHANNELS.SHELL_OPEN_EXTERNAL, (url) => open(url, isExternalUrlAllowed, 'external'))
  answerMainWindow(IPC_CHANNELS.SHELL_OPEN_IN_BROWSER, (url) => open(url, isBrowserUrlAllowed, 'browser'))
  answerMainWindow(IPC_CHANNELS.API_FETCH, apiFetch)
  logger.info('Shell IPC handlers registered')
}

async function open(url: string, isAllowed: (url: string) => boolean, kind: 'external' | 'browser'): Promise<IpcResult> {
  if (!isAllowed(url)) return { success: false, error: 'URL not allowed' }
  try {
    await openUrl(url)
    return { success: true }
  } catch (error) {
    logger.error(`Failed to open ${kind} URL:`, error)
    return { success: false, error: messageOf(error, 'Failed to open URL') }
  }
}
