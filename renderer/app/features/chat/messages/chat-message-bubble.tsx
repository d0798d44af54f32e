/*
 * Draws one message, choosing by its role between the user's question and the assistant's answer.
 * Both are drawn inside an error boundary, and when one of them throws, the boundary shows the
 * text parts read straight from the message, with a note that something is left out.
 */
import { memo } from 'react'
import { getChatAnnotations, type UIMessage } from '#packages/chat-core/model/index.ts'
import { ErrorBoundary } from '../../../base/error-reporting/error-boundary.tsx'
import { fieldsOf, readGenUIList } from '../tools/tool-input.ts'
import { extractPlainText } from '../message-text/message-text.ts'
import { AssistantBubble, type AssistantBubbleProps } from './assistant-bubble.tsx'
import { UserMessageBubble } from './user-message-bubble.tsx'

/** One message. Whatever it holds, it can break only itself, and then its words are still there to read. */
export const ChatMessageBubble = memo(function ChatMessageBubble(props: AssistantBubbleProps) {
  const { message, isStreaming } = props
  // The reset key turns only between 'true' and 'false', so it changes when streaming of this
  // message starts or ends and not with each new piece of text.
  return (
    <div data-role={message.role}>
      <ErrorBoundary component="ChatMessage" resetKey={String(isStreaming)} fallback={<BareMessage message={message} />}>
        {message.role === 'user' ? <Question message={message} /> : <AssistantBubble {...props} />}
      </ErrorBoundary>
    </div>
  )
})

function Question({ message }: { message: UIMessage }) {
  return <UserMessageBubble content={extractPlainText(message)} annotations={getChatAnnotations(message.parts)} />
}

/** Takes nothing on trust, since no boundary stands behind it. */
function BareMessage({ message }: { message: UIMessage }) {
  // Parts that are not text, or whose text is not a string, map to an empty array and vanish in
  // the flattening.
  const texts = readGenUIList(message, 'parts')
    .map(fieldsOf)
    .flatMap(({ type, text }) => (type === 'text' && typeof text === 'string' ? text : []))
  return (
    <>
      <p className="wrap-anywhere whitespace-pre-wrap select-text">{texts.join('')}</p>
      <p className="mt-1 text-caption text-error">Part of this message could not be shown.</p>
    </>
  )
}
