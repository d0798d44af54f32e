/*
 * Draws the quick chat of one meeting and connects it to its `QuickQuestions`. The outer component
 * obtains that object, and the inner one reads its session state and passes sends, retries and the
 * hand-off back to it. Questions from the composer, the suggestions and the held or queued prompts
 * all go through `handleSend`. The hooks keep running while the chat is hidden, as only the
 * drawing depends on `isActive`.
 */
import { ArrowUpRight } from 'lucide-react'
import { memo, useEffect, useMemo } from 'react'
import { translate } from '#packages/i18n/index.ts'
import { Button, useLatestCallback } from '#packages/ui/index.ts'
import { detach } from '../../../base/error-reporting/detach.ts'
import { useMeetingChatIndexStore } from '../../chat-state/meeting-chat-index-store.ts'
import { sendWordsAgain } from '../../chat-state/unsent-words.ts'
import { isLookupableMeetingId } from '../../meeting-records/meeting-route-id.ts'
import { useMeeting } from '../../meeting-records/use-meeting.ts'
import { useChatShell, useHeldPrompt, useQueuedPrompt, type ChatInstanceProps } from '../instance/chat-shell.ts'
import { InstanceComposer } from '../instance/instance-composer.tsx'
import { ConversationSpinner, LOAD_FAILURE } from '../instance/load-states.tsx'
import { useConversation } from '../instance/use-conversation.ts'
import { ChatMessageList } from '../messages/chat-message-list.tsx'
import { ChatEmptyState } from '../surface/chat-empty-state.tsx'
import { ChatErrorBanner } from '../surface/chat-error-banner.tsx'
import { ChatRowsColumn } from '../surface/chat-rows-column.tsx'
import { GeneratingIndicator } from '../surface/generating-indicator.tsx'
import { LoadFailure } from '../surface/load-failure.tsx'
import { quickQuestionPlaceholder } from './quick-question-placeholder.ts'
import { QuickQuestions } from './quick-questions.ts'
import { rememberConversation } from './remember-conversation.ts'
import { useFastMeetingQAChatSession } from './use-fast-meeting-qa-chat-session.ts'

type QuickChatProps = ChatInstanceProps & { meetingId: string }

/** Quick questions about the meeting that is being recorded. While another chat is shown it draws nothing. */
export const FastMeetingQAChatInstance = memo(function FastMeetingQAChatInstance(props: QuickChatProps) {
  // Nothing is drawn until the hook has an object to give, so `QuickChat` can count on having one.
  const questions = useConversation(() => new QuickQuestions(props))
  return questions && <QuickChat {...props} questions={questions} />
})

function QuickChat({
  questions,
  instanceId,
  meetingId,
  isActive,
  showEmptySuggestions = true
}: QuickChatProps & { questions: QuickQuestions }) {
  const session = useFastMeetingQAChatSession(questions, instanceId, isActive)
  const { sessionId, messages, isLoading, isStreaming, canSend, error, loadError, hasConversation } = session
  const { meeting, isLoading: isMeetingLoading } = useMeeting(meetingId)
  const title = meeting?.title ?? null
  const hasMeeting = isLookupableMeetingId(meetingId)
  // Memoized so that the composer gets the same object until the meeting's title or loading state
  // changes. Without a meeting that can be looked up it is null.
  const meetingContext = useMemo(
    () => (hasMeeting ? { title, isLoading: isMeetingLoading, isAttached: true } : null),
    [hasMeeting, title, isMeetingLoading]
  )

  // Waits until the meeting has loaded, so that the conversation is not first remembered without
  // its title. A title that changes later runs this again.
  useEffect(() => {
    if (hasConversation && !isMeetingLoading) rememberConversation(instanceId, sessionId, title)
  }, [hasConversation, isMeetingLoading, instanceId, sessionId, title])

  // The thread is touched only when `send` answers true, so a question that was refused does not
  // mark it as used.
  const handleSend = useLatestCallback((text: string) => {
    const touch = (isAccepted: boolean) => isAccepted && useMeetingChatIndexStore.getState().touchThread(sessionId)
    detach(questions.send(text).then(touch), 'ask a quick question')
  })
  const { composerName, holdPrompt } = useChatShell()
  const isLoaded = !isLoading && !loadError
  // Used by the composer while the conversation is not loaded. The words are held and not sent,
  // and after a failed load the conversation is also asked for again; `useHeldPrompt` below sends
  // them once loading has ended.
  const sendOnceLoaded = useLatestCallback((text: string) => {
    if (loadError) questions.retry()
    holdPrompt(text)
  })
  // Where the conversation could not be loaded, this puts it back into its field.
  useHeldPrompt(!isLoading && !isStreaming, handleSend)
  // A queued prompt waits until this chat is the one shown, can send and has no answer streaming.
  useQueuedPrompt(sessionId, isActive && canSend && !isStreaming, handleSend)

  // For a question that was refused: its words are back in the composer's field and are taken from
  // there. The old error is cleared first, before the new attempt can report its own.
  const sendAgain = () => {
    questions.clearError()
    handleSend(sendWordsAgain(composerName))
  }

  const handOff = () => detach(questions.handOffToAskKiroa(), 'hand the conversation on')
  // One button serves every failure, so the order decides. A failed hand-off is tried again first.
  // A failed load, or an error that is not from sending, such as a late answer, goes to
  // `questions.retry`. A question that was given up on is sent again from the session, and a
  // refused one from the field.
  const retry = () => {
    if (session.handoffFailed) handOff()
    else if (loadError || !session.sendError) questions.retry()
    else if (session.failedQuestion) handleSend(session.failedQuestion)
    else sendAgain()
  }

  // Messages come before the load error, so a failed reload does not take the conversation off the
  // screen. The error then shows in the banner below, which is left out when `LoadFailure` already
  // tells of it.
  function conversation() {
    if (isLoading) return <ConversationSpinner />
    if (messages.length > 0) return <ChatMessageList messages={messages} scrollToLatestOnMount isStreaming={isStreaming} />
    if (loadError) return <LoadFailure text={loadError.message || LOAD_FAILURE} retry={retry} className="text-secondary" />
    return <ChatEmptyState hasMeetingContext showSuggestions={showEmptySuggestions} onSuggestionClick={handleSend} />
  }

  // Stands after all the hooks, since React needs them to run in the same order on each render.
  if (!isActive) return null
  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <div className="flex min-h-0 flex-1 flex-col">{conversation()}</div>
      <ChatRowsColumn>
        {isStreaming && <GeneratingIndicator />}
        {session.canHandOff && <HandOffRow disabled={session.isHandingOff} onClick={handOff} />}
        {error && !(loadError && messages.length === 0) && (
          <ChatErrorBanner error={error.message} onRetry={retry} onDismiss={() => questions.clearError()} />
        )}
        <InstanceComposer
          onSend={isLoaded ? handleSend : sendOnceLoaded}
          isStreaming={isStreaming}
          disabled={isLoaded ? !canSend : !hasMeeting}
          placeholder={quickQuestionPlaceholder()}
          meetingContext={meetingContext}
        />
      </ChatRowsColumn>
    </div>
  )
}

/**
 * Offers to move the conversation into the main chat. The button is disabled while a hand-off is
 * under way, so that a second click does not start another.
 */
function HandOffRow({ disabled, onClick }: { disabled: boolean; onClick: () => void }) {
  return (
    <div data-testid="fast-meeting-qa-handoff" className="flex items-center justify-end gap-1 text-button text-secondary">
      {translate('desktop:fastMeetingQAChat.handoff.prompt', 'Need past meetings or CRM?')}
      <Button variant="ghost" size="xs" disabled={disabled} onClick={onClick}>
        {translate('desktop:fastMeetingQAChat.handoff.action', 'Ask in Ask Kiroa')}
        <ArrowUpRight aria-hidden />
      </Button>
    </div>
  )
}
