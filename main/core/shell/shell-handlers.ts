import { openUrl } from '#native/shell/open-url.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import type { IpcResult } from '#shared/channels/ipc-result.ts'
import { answerMainWindow } from '../channels/page-calls.ts'
import { messageOf } from '../errors/message-of.ts'
import { logger } from '../log/logger.ts'
import { apiFetch } from './api-fetch.ts'
import { isBrowserUrlAllowed, isExternalUrlAllowed } from './url-allow-lists.ts'

const log = logger.child({ service: 'ShellHandlers' })

/** Lets the page open links and speak to the backend, both within limits. */
export function registerShellHandlers(): void {
  answerMainWindow(IPC_CHANNELS.SHELL_OPEN_EXTERNAL, (url) => open(url, isExternalUrlAllowed, 'Failed to open external URL:'))
  answerMainWindow(IPC_CHANNELS.SHELL_OPEN_IN_BROWSER, (url) => open(url, isBrowserUrlAllowed, 'Failed to open browser URL:'))
  answerMainWindow(IPC_CHANNELS.API_FETCH, apiFetch)
  log.info('Shell IPC handlers registered')
}

async function open(url: unknown, isAllowed: (url: string) => boolean, failure: string): Promise<IpcResult> {
  if (typeof url !== 'string' || !isAllowed(url)) return { success: false, error: 'URL not allowed' }
  try {
    await openUrl(url)
    return { success: true }
  } catch (error) {
    log.error(failure, error)
    return { success: false, error: messageOf(error, 'Failed to open URL') }
  }
}
