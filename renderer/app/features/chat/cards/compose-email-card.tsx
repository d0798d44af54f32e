/*
 * Previews a drafted e-mail in the chat: subject, the beginning of the body, and a link that opens
 * the draft in the web app. The tool call's id in the address says which draft is meant.
 */
import { Mail } from 'lucide-react'
import type { ChatToolPart } from '#packages/chat-core/model/index.ts'
import { truncate } from '../message-text/tool-text.ts'
import { readGenUIString } from '../tools/tool-input.ts'
import { renderBodyAsPlainText } from './email-text.ts'
import { WebAppCard } from './link-cards.tsx'
import { pathSegment } from './web-app-paths.ts'

/**
 * Counted after the HTML is reduced to text and its line breaks and runs of spaces are made single
 * spaces, so markup uses up none of it.
 */
const PREVIEW_LENGTH = 150

/** An e-mail that the assistant has drafted. It is finished and sent in the web app. */
export function ComposeEmailCard({
  toolInvocation: { input, toolCallId },
  chatId
}: {
  toolInvocation: ChatToolPart
  chatId: string | null
}) {
  const body = renderBodyAsPlainText(readGenUIString(input, 'email_body_html') ?? '')
  // Without a usable chat id there is no path, and the card shows the draft but cannot be pressed.
  const chat = pathSegment(chatId)
  return (
    <WebAppCard
      icon={Mail}
      title={readGenUIString(input, 'subject') ?? (readGenUIString(input, 'reply_to_message_id') ? 'Reply' : 'New email')}
      description={truncate(body.replace(/\s+/g, ' '), PREVIEW_LENGTH)}
      path={chat && `/chat/${chat}?${new URLSearchParams({ open_compose_email: toolCallId }).toString()}`}
    />
  )
}
