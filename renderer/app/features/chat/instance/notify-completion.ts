import type { UIMessage } from '#packages/chat-core/model/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { extractPlainText } from '../message-text/message-text.ts'

const PREVIEW_LENGTH = 140

/** Tells the main process of an answer that has ended out of sight. */
export function notifyCompletion(chatId: string, title: string, messages: UIMessage[]): void {
  const answer = messages.findLast(({ role }) => role === 'assistant')
  const preview = (extractPlainText(answer, ' ').trim() || 'Kiroa responded.').slice(0, PREVIEW_LENGTH)
  detach(window.desktopBridge.chat.notifyCompletion({ chatId, title, preview }), 'tell of a finished answer')
}
