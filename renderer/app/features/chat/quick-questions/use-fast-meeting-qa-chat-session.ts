/*
 * Joins the session's store and its message engine into one object for the view, and reports back
 * to the chat instance store. While the chat is active it refreshes the session, at once and again
 * when the browser comes back online. The status derived here is synced to the instance, and its
 * change away from streaming sets off the completion notices.
 */
import { useEffect, useEffectEvent, useRef } from 'react'
import { useStore } from 'zustand'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { findInstance } from '../../chat-state/chat-instances.ts'
import { useChatEngine } from '../instance/use-chat-engine.ts'
import { notifyCompletion } from '../instance/notify-completion.ts'
import type { QuickQuestions } from './quick-questions.ts'
import { MEETING_CHAT_TITLE } from './remember-conversation.ts'

const TOO_LONG = new Error('This response is taking longer than expected. Retry to check for the answer.')

/** What the view shows of a meeting's quick questions. It also keeps the chats' store told of them. */
export function useFastMeetingQAChatSession(questions: QuickQuestions, instanceId: string, isActive: boolean) {
  const state = useStore(questions.state)
  const { messages } = useChatEngine(questions.engine)
  const { sessionId, hasConversation, isLoading, awaiting: isStreaming, timedOut, loadError, isHandingOff } = state
  // One error shows at a time: a failed send covers a failed load, and both cover the timeout.
  const error = state.sendError ?? loadError ?? (timedOut ? TOO_LONG : null)

  useEffect(() => {
    if (!isActive) return
    const refresh = () => questions.refresh()
    refresh()
    addEventListener('online', refresh)
    return () => removeEventListener('online', refresh)
  }, [questions, isActive])

  // As an effect event it reads the current isActive, error and messages without making the status
  // effect run again when they change.
  const onEnd = useEffectEvent(() => {
    const chats = useChatInstanceStore.getState()
    chats.notifyStreamComplete(instanceId, { chatId: sessionId, isActive })
    if (!isActive && !error) notifyCompletion(sessionId, findInstance(chats, instanceId)?.title || MEETING_CHAT_TITLE, messages)
  })
  const atRest = error ? 'error' : 'ready'
  const status = isStreaming ? 'streaming' : atRest
  // Remembers the previous status, so that a change from ready to error does not count as the end
  // of an answer.
  const wasStreaming = useRef(false)
  useEffect(() => {
    useChatInstanceStore.getState().syncHookStatus(instanceId, status)
    if (wasStreaming.current && status !== 'streaming') onEnd()
    wasStreaming.current = status === 'streaming'
  }, [instanceId, status])

  // After a handoff at 4 messages, canHandOff stays false while the count is 4, and can be true
  // again once there are 6.
  const isAnswered = hasConversation && !isStreaming && messages.at(-1)?.role === 'assistant'
  return {
    ...state,
    messages,
    error,
    isStreaming,
    canSend: !isLoading && !loadError && !timedOut && !isHandingOff,
    canHandOff: isAnswered && messages.length !== state.handedOffAtCount
  }
}
