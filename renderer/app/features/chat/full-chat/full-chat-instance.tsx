/*
 * Keeps one full chat alive and connects it to the page around it. The outer component creates the
 * chat and its meeting context; OpenChat then subscribes to the engine and the history, releases
 * waiting prompts, follows approvals and hands the result to the renderer. All of this goes on for
 * a chat that is not active, and only the drawing is left out.
 */
import { memo, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import { useFollowingState, useLatestCallback } from '#packages/ui/index.ts'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { isRunning } from '../../chat-state/chat-instances.ts'
import { composerField, readWords } from '../../chat-state/unsent-words.ts'
import { DeferredToolsProvider } from '../approvals/deferred-tools-context.ts'
import { useDeferredTools } from '../approvals/use-deferred-tools.ts'
import { resolvePendingApprovalInfo } from '../approvals/waiting-tools.tsx'
import { useAppContext } from '../context/use-app-context.ts'
import { useChatShell, useHeldPrompt, useQueuedPrompt, type ChatInstanceProps } from '../instance/chat-shell.ts'
import type { ComposerSettings } from '../instance/composer-settings.ts'
import { useChatEngine } from '../instance/use-chat-engine.ts'
import { useConversation } from '../instance/use-conversation.ts'
import { ChatInstanceRender } from './chat-instance-render.tsx'
import { FullChat } from './full-chat.ts'

/** A full chat. While another is shown it draws nothing, and its answer goes on arriving. */
export const FullChatInstance = memo(function FullChatInstance(props: ChatInstanceProps) {
  // Holds the id of the detached meeting instead of a flag, so the choice belongs to that one
  // meeting.
  const [detachedMeetingId, setDetachedMeetingId] = useState<string | null>(null)
  const { meetingContext, getContext } = useAppContext({ meetingId: props.meetingId, detachedMeetingId })
  const getLatestContext = useLatestCallback(getContext)
  const chat = useConversation(() => new FullChat(props.instanceId, getLatestContext))
  // Memoized so that the chip keeps its identity until the meeting context changes.
  const meetingChip = useMemo(
    () =>
      meetingContext && {
        ...meetingContext,
        onAttachedChange: (isAttached: boolean) => setDetachedMeetingId(isAttached ? null : meetingContext.id)
      },
    [meetingContext]
  )
  // OpenChat is a component of its own because its hooks need a chat, and there may be none yet.
  return chat && <OpenChat {...props} chat={chat} meetingContext={meetingChip} />
})

type OpenChatProps = ChatInstanceProps & Pick<ComposerSettings, 'meetingContext'> & { chat: FullChat }

function OpenChat({ chat, instanceId, chatId, meetingId, isActive, meetingContext, showEmptySuggestions = true }: OpenChatProps) {
  const { messages, status, error } = useChatEngine(chat.engine)
  const { isLoadingMessages, hydrationFailed } = useStore(chat.history.state)
  const isLoadingExistingChat = isLoadingMessages && messages.length === 0

  const { holdPrompt } = useChatShell()
  // A held prompt waits only for a first load and a running turn. After a failed load it may go
  // out.
  useHeldPrompt(!isLoadingExistingChat && !isRunning(status), chat.send)
  // Stricter than the line above: the chat must be active, no load may be running or have failed,
  // and the status must be exactly 'ready', so an engine in error does not take a queued prompt.
  useQueuedPrompt(chatId, isActive && !isLoadingMessages && !hydrationFailed && status === 'ready', chat.send)

  const deferredTools = useDeferredTools({
    messages,
    sendResponse: chat.sendResponse,
    stopAgent: chat.handleStop,
    onActionRequired: (isRequired) => useChatInstanceStore.getState().syncApprovalsPending(instanceId, isRequired)
  })
  // Dismissal is remembered by call id. After call 'a' is dismissed, a later call 'b' does not
  // match it and can show its form.
  const pendingApprovalInfo = resolvePendingApprovalInfo(deferredTools)
  const pendingCallId = pendingApprovalInfo?.tool.toolCallId
  // An approval would take the composer from a user who is writing the next question. So it only reminds of itself then.
  const [dismissedCallId, setDismissedCallId] = useFollowingState<string | undefined, typeof pendingCallId>(
    pendingCallId,
    (callId, dismissed) => (readWords(composerField({ meetingId, chatId })) ? callId : dismissed)
  )
  // Clearing the dismissed id brings the form back. The memo keeps the context value stable, so
  // its consumers do not render again with each streamed message.
  const toolsView = useMemo(
    () => ({ ...deferredTools, showForm: () => setDismissedCallId(undefined) }),
    [deferredTools, setDismissedCallId]
  )

  // Has to stay below the hooks: a hidden chat still needs them for its prompts and approvals, and
  // React requires the same hooks on each render.
  if (!isActive) return null
  return (
    <DeferredToolsProvider value={toolsView}>
      <ChatInstanceRender
        {...{ chat, instanceId, chatId, messages, status, error, isLoadingExistingChat, meetingContext, showEmptySuggestions }}
        {...{ deferredTools, pendingApprovalInfo }}
        showHydrationFailure={hydrationFailed && !isLoadingMessages}
        approvalDismissed={pendingCallId === dismissedCallId}
        setApprovalDismissed={(isDismissed) => setDismissedCallId(isDismissed ? pendingCallId : undefined)}
        onSend={isLoadingExistingChat ? holdPrompt : chat.send}
      />
    </DeferredToolsProvider>
  )
}
