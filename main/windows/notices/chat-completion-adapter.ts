import type { NotificationAction, NotificationRecord } from '#shared/windows/notification-record.ts'
import { logger } from '../../core/log/logger.ts'
import type { NotificationAdapter } from './notification-manager.ts'

const CHAT_COMPLETION_ID_PREFIX = 'chat-completion:'

const log = logger.child({ service: 'ChatCompletionAdapter' })

/** Tells that the assistant has answered in a chat that is not in view. */
export class ChatCompletionAdapter implements NotificationAdapter {
  readonly sourceId = 'chat-completion'
  readonly #notify: (notice: NotificationRecord) => void
  #isRunning = false

  constructor(notify: (notice: NotificationRecord) => void) {
    this.#notify = notify
  }

  start(): void {
    this.#isRunning = true
    log.info('started')
  }

  stop(): void {
    this.#isRunning = false
    log.info('stopped')
  }

  isRunning(): boolean {
    return this.#isRunning
  }

  emit(chatId: string, title: string, preview: string): void {
    if (!this.#isRunning) return log.warn('emit called before start — dropping notification for chatId=%s', chatId)
    const createdAt = Date.now()
    const openChat: NotificationAction = {
      id: 'open_chat',
      label: 'Open chat',
      type: 'navigate',
      target: '/',
      params: { kind: 'chat-completion', chatId }
    }
    this.#notify({
      id: buildNotificationId(chatId, createdAt),
      createdAt,
      category: 'system',
      priority: 2,
      title,
      body: preview,
      source: 'chat-completion',
      entityType: 'chat',
      entityId: chatId,
      actions: [{ ...openChat, style: 'primary' }],
      defaultAction: openChat
    })
  }
}

function buildNotificationId(chatId: string, createdAt: number): string {
  return `${CHAT_COMPLETION_ID_PREFIX}${chatId}:${createdAt}`
}

export function isChatCompletionId(notificationId: unknown): notificationId is string {
  return typeof notificationId === 'string' && notificationId.startsWith(CHAT_COMPLETION_ID_PREFIX)
}

/** The chat of such a notice. Its id may itself hold colons. */
export function parseChatIdFromNotificationId(notificationId: string): string | undefined {
  return isChatCompletionId(notificationId) ? /^[^:]+:(.+):[^:]*$/s.exec(notificationId)?.[1] : undefined
}
