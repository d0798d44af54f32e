/*
 * Turns the current state of one full chat into its screen. Messages, status and approvals come in
 * as props, while the stop state, the compacting flag and the ratings are read from the chat's own
 * store and the open canvas from a shared one. The composer is decided on first, because both
 * layouts use it; then either the canvas or the conversation with its rows is returned. Clicks go
 * back to the chat's handlers or to the callbacks in the props.
 */
import { lazy, Suspense } from 'react'
import { useStore } from 'zustand'
import type { UIMessage } from '#packages/chat-core/model/index.ts'
import { cn } from '#packages/ui/index.ts'
import { useChatCanvasStore } from '../../chat-state/canvas/chat-canvas-store.ts'
import { isRunning, type ChatEngineStatus } from '../../chat-state/chat-instances.ts'
import { useOptionalDockSlot } from '../../dock-state/dock-slot-context.ts'
import type { DeferredTools } from '../approvals/use-deferred-tools.ts'
import { WaitingTools, type PendingApprovalInfo } from '../approvals/waiting-tools.tsx'
import type { ComposerSettings } from '../instance/composer-settings.ts'
import { InstanceComposer } from '../instance/instance-composer.tsx'
import { ConversationSpinner, LOAD_FAILURE } from '../instance/load-states.tsx'
import { ChatMessageList } from '../messages/chat-message-list.tsx'
import { ChatEmptyState } from '../surface/chat-empty-state.tsx'
import { ChatErrorBanner } from '../surface/chat-error-banner.tsx'
import { ChatRowsColumn } from '../surface/chat-rows-column.tsx'
import { GeneratingIndicator } from '../surface/generating-indicator.tsx'
import { LoadFailure } from '../surface/load-failure.tsx'
import { getCollapsedChatPlaceholder } from './collapsed-chat-placeholder.ts'
import type { FullChat } from './full-chat.ts'

/**
 * React's lazy needs a module with a default export, so the named export is wrapped as one. The
 * import starts when a canvas is first rendered, and the Suspense below shows a spinner until it
 * has arrived.
 */
const ChatCanvas = lazy(async () => ({ default: (await import('../canvas/chat-canvas.tsx')).ChatCanvas }))
const ArtifactsCanvas = lazy(async () => ({ default: (await import('../canvas/files/artifacts-canvas.tsx')).ArtifactsCanvas }))

const STOP_UNCONFIRMED = 'Stop not confirmed by server. Ask Kiroa may still be working on it.'

interface ChatInstanceRenderProps extends Pick<ComposerSettings, 'onSend' | 'meetingContext'> {
  chat: FullChat
  instanceId: string
  chatId: string | null
  messages: UIMessage[]
  status: ChatEngineStatus
  error: Error | undefined
  /**
   * True only while a load runs and there are no messages yet, so a later reload does not replace
   * a readable conversation with a spinner.
   */
  isLoadingExistingChat: boolean
  /**
   * Already false while a new load is running, so the failure disappears during a retry.
   */
  showHydrationFailure: boolean
  showEmptySuggestions: boolean
  deferredTools: DeferredTools
  pendingApprovalInfo: PendingApprovalInfo | null
  approvalDismissed: boolean
  setApprovalDismissed: (isDismissed: boolean) => void
}

/** Lays out the chat that is shown: its canvas if one is open, else the conversation over what waits for the user. */
export function ChatInstanceRender(props: ChatInstanceRenderProps) {
  const { chat, instanceId, chatId, messages, status, error, pendingApprovalInfo: pending, approvalDismissed } = props
  // Both ids have to match: a canvas that was opened for another chat of the same instance gives
  // null here, and the conversation is shown.
  const canvas = useChatCanvasStore((open) => (open.openInstanceId === instanceId && open.openChatId === chatId ? open.mode : null))
  // Compared with false on purpose: without a dock slot the value is undefined, and the chat
  // counts as expanded.
  const isCollapsed = useOptionalDockSlot()?.isChatExpanded === false
  const isStreaming = isRunning(status)
  const stop = useStore(chat.state, (state) => state.stop)
  // An unconfirmed stop takes precedence over the engine's error. Undefined means that there is no
  // banner.
  const failure = stop === 'unconfirmed' ? STOP_UNCONFIRMED : error?.message
  // The closed dock keeps its composer whatever the chat shows: it is the way back in.
  const hasComposer = isCollapsed || !(canvas || (pending && !approvalDismissed))
  // With the dock open, a canvas or an approval that is not dismissed makes this false, and React
  // draws nothing for it. In the collapsed dock it is an element in either layout.
  const composer = hasComposer && (
    <InstanceComposer
      onSend={props.onSend}
      onStop={chat.handleStop}
      isStreaming={isStreaming}
      meetingContext={props.meetingContext}
      placeholder={isCollapsed ? getCollapsedChatPlaceholder(status, messages) : undefined}
    />
  )

  if (canvas && chatId) {
    const close = () => useChatCanvasStore.getState().closeCanvas()
    return (
      <div className="flex min-h-0 flex-1 flex-col">
        <Suspense fallback={<ConversationSpinner />}>
          {canvas.kind === 'inline' ? (
            <ChatCanvas title={canvas.title} content={canvas.content} contentFormat={canvas.contentFormat} onClose={close} />
          ) : (
            <ArtifactsCanvas chatId={chatId} onClose={close} />
          )}
        </Suspense>
        {composer}
      </div>
    )
  }
  // WaitingTools is keyed by the tool call, so the next call starts with fresh component state. It
  // stays mounted after a dismissal and is told of it through isDismissed, so that it can offer
  // the way back to the approval.
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div className="flex min-h-0 flex-1 flex-col">
        <Conversation {...props} />
      </div>
      <ChatRowsColumn>
        {pending && (
          <WaitingTools
            key={pending.tool.toolCallId}
            info={pending}
            deferredTools={props.deferredTools}
            isDismissed={approvalDismissed}
            onDismissedChange={props.setApprovalDismissed}
          />
        )}
        {isStreaming && <GeneratingIndicator isStopping={stop !== null} />}
        {failure !== undefined && <ChatErrorBanner error={failure} onRetry={chat.handleRetry} onDismiss={chat.clearError} />}
        {composer}
      </ChatRowsColumn>
    </div>
  )
}

/**
 * The order of the checks matters: loading comes before failure, and failure before the empty
 * state.
 */
function Conversation({ chat, chatId, messages, status, isLoadingExistingChat, showHydrationFailure, ...props }: ChatInstanceRenderProps) {
  // Read without a selector, so this part renders again on each change of the chat's state.
  const { isCompacting, feedbackByMessageId } = useStore(chat.state)
  if (isLoadingExistingChat) return <ConversationSpinner />
  // False when nothing failed, which lets the `||` below fall through to the empty state. During a
  // turn, the retry only marks the load as due, and it runs once the engine is ready.
  const failure = showHydrationFailure && (
    <LoadFailure
      text={LOAD_FAILURE}
      retry={chat.history.load}
      testId="chat-history-hydration-retry"
      // Above messages that were written since it is one line.
      className={cn('text-secondary', messages.length > 0 && 'my-0 flex-row px-4 py-2')}
    />
  )
  // The failure takes the place of the empty state, or a chat whose history could not be fetched
  // would look like a new one.
  if (messages.length === 0) {
    const hasMeetingContext = props.meetingContext?.isAttached ?? false
    return (
      failure || (
        <ChatEmptyState
          onSuggestionClick={props.onSend}
          hasMeetingContext={hasMeetingContext}
          showSuggestions={props.showEmptySuggestions}
        />
      )
    )
  }
  // Messages written after a failed load are shown with the failure above them, so the user can
  // see that earlier ones may be absent.
  return (
    <>
      {failure}
      <ChatMessageList
        messages={messages}
        chatId={chatId}
        scrollToLatestOnMount={chat.isFromHistory}
        isStreaming={isRunning(status)}
        isCompacting={isCompacting}
        feedbackByMessageId={feedbackByMessageId}
        onRatingChange={chat.rate}
      />
    </>
  )
}
