/*
 * Leads from a click on a chat notice to the chat itself. Registration gives the notification
 * manager an adapter that raises its notices through that same manager, then listens for actions
 * from the notice window. An action whose id is that of a chat completion is turned back into a
 * chat id and sent to the main window's page; other ids are passed over here.
 */
import { pageChannels } from '#native/shell/page-channels.ts'
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { answerMainWindow } from '../../core/channels/page-calls.ts'
import { sendToPage } from '../../core/channels/send-to-page.ts'
import { logger } from '../../core/log/logger.ts'
import { getMainWindow } from '../../core/main-window/current-main-window.ts'
import { notificationManager } from './notification-manager.ts'
import { ChatCompletionAdapter, isChatCompletionId, parseChatIdFromNotificationId } from './chat-completion-adapter.ts'

const log = logger.child({ service: 'ChatNotifications' })

/** Brings a chat into view when the notice of its answer is clicked. */
export function registerChatNotificationHandlers(): void {
  notificationManager.registerAdapter(new ChatCompletionAdapter((notice) => notificationManager.notify(notice)))
  pageChannels.on(IPC_CHANNELS.NOTIFICATION_WINDOW_ACTION, (_source, payload: unknown) => {
    // Object() turns null or undefined into an empty object, so a message without a payload yields
    // no id instead of throwing.
    const { notificationId } = Object(payload) as { notificationId?: unknown }
    if (isChatCompletionId(notificationId)) openChatOf(notificationId)
  })
  // The page tells of finished answers, but no notice is made of them.
  answerMainWindow(IPC_CHANNELS.CHAT_NOTIFY_COMPLETION, () => undefined)
  log.info('Chat notification IPC handlers registered')
}

function openChatOf(notificationId: string): void {
  const chatId = parseChatIdFromNotificationId(notificationId)
  if (!chatId) return log.warn('Chat completion click with unparseable notificationId: %s', notificationId)
  const window = getMainWindow()
  // The notice can outlive the main window; the click is then logged and dropped.
  if (!window || window.isDestroyed) return log.warn('Main window destroyed before chat focus event could be sent')
  sendToPage(window, IPC_CHANNELS.CHAT_FOCUS_AND_OPEN_PANEL, { chatId })
  log.info('Sent chat:focus-and-open-panel for chatId=%s', chatId)
}
