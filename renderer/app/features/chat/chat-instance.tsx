import { lazy, memo, Suspense, useEffect, useEffectEvent, useMemo, useState } from 'react'
import { createPortal } from 'react-dom'
import { useChatInstanceStore } from '../chat-state/chat-instance-store.ts'
import { findInstance } from '../chat-state/chat-instances.ts'
import { useMeetingChatIndexStore } from '../chat-state/meeting-chat-index-store.ts'
import { useOptionalDockSlot } from '../dock-state/dock-slot-context.ts'
import { FAST_MEETING_QA_AGENT, type ChatAgent } from '../chat-state/stored-meeting-chat-index.ts'
import { composerField, returnWords, useUnsentWords } from '../chat-state/unsent-words.ts'
import { ChatShellContext, type ChatInstanceProps } from './instance/chat-shell.ts'
import type { ComposerSettings } from './instance/composer-settings.ts'
import { ConnectedChatInput } from './instance/instance-composer.tsx'
import { ConversationSpinner } from './instance/load-states.tsx'
import { quickQuestionPlaceholder } from './quick-questions/quick-question-placeholder.ts'

const FullChatInstance = lazy(async () => ({ default: (await import('./full-chat/full-chat-instance.tsx')).FullChatInstance }))
const FastMeetingQAChatInstance = lazy(async () => ({
  default: (await import('./quick-questions/fast-meeting-qa-chat-instance.tsx')).FastMeetingQAChatInstance
}))

/**
 * One conversation with the assistant. It loads when it is first opened. The composer in the dock is drawn from here,
 * so that the click which opens the chat keeps its focus and no key is lost.
 */
export const ChatInstance = memo(function ChatInstance({ agent, ...props }: ChatInstanceProps & { agent?: ChatAgent }) {
  const { instanceId, chatId, meetingId, isActive, inputAppearance } = props
  const storedAgent = useChatInstanceStore((chats) => findInstance(chats, instanceId)?.agent)
  const isQuick = (agent ?? storedAgent) === FAST_MEETING_QA_AGENT && !!meetingId
  const slot = useOptionalDockSlot()

  const [heldPrompt, holdPrompt] = useState<string | null>(null)
  const fullPlaceholder = chatId ? 'Continue chat' : undefined
  const [dockComposer, setDockComposer] = useState<ComposerSettings | null>({
    onSend: holdPrompt,
    isStreaming: false,
    placeholder: isQuick ? quickQuestionPlaceholder() : fullPlaceholder
  })
  const composerName = useMeetingChatIndexStore(() => composerField({ meetingId, chatId, agent: agent ?? storedAgent }))
  const shell = useMemo(
    () => ({ composerName, inputAppearance, heldPrompt, holdPrompt, setDockComposer }),
    [composerName, inputAppearance, heldPrompt]
  )

  const giveBack = useEffectEvent(() => {
    if (heldPrompt === null) return
    // A chat that was deleted elsewhere goes while it loads, and a new one takes its place.
    const isGone = !findInstance(useChatInstanceStore.getState(), instanceId)
    returnWords(isGone ? composerField({ meetingId, chatId: null }) : composerName, heldPrompt)
  })
  useEffect(() => () => giveBack(), [])

  // Only the chat's history can tell whether a question that is in its field again has arrived after all.
  const isQuestionBack = useUnsentWords(({ asked }) => asked[composerName]?.isBack === true)
  const [hasOpened, setHasOpened] = useState(false)
  if (!hasOpened && isActive && (slot?.isChatExpanded !== false || heldPrompt !== null || isQuestionBack)) setHasOpened(true)

  return (
    <ChatShellContext value={shell}>
      <Suspense fallback={isActive && <ConversationSpinner />}>
        {hasOpened &&
          (isQuick ? <FastMeetingQAChatInstance key={meetingId} {...props} meetingId={meetingId} /> : <FullChatInstance {...props} />)}
      </Suspense>
      {isActive && dockComposer && slot?.composerNode && createPortal(<ConnectedChatInput {...dockComposer} />, slot.composerNode)}
    </ChatShellContext>
  )
})
