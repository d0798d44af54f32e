import type { KeyboardEvent } from 'react'
import { isWritingKey } from '#packages/ui/index.ts'
import { useAskKiroaPanelStore } from '../../chat-state/ask-kiroa-panel-store.ts'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { selectActiveInstance } from '../../chat-state/chat-instances.ts'
import type { DockScope } from '../../dock-state/dock-store.ts'
import { AskKiroaSurfaceHeader } from '../../chat/ask-kiroa-surface-header.tsx'
import { ChatInstance } from '../../chat/chat-instance.tsx'
import { resolveAskKiroaVisibleScope } from './chat-scopes.ts'
import { isDockChatExpanded, type DockPresentationMode } from './dock-presentation-mode.ts'
import { openDockChat } from './open-dock-chat.ts'

/** The chats in the dock's panel. They stay mounted while it is closed, so that an answer goes on arriving. */
export function DockChatArea({ mode, routeScope }: { mode: DockPresentationMode; routeScope: DockScope }) {
  const instances = useChatInstanceStore((chats) => chats.chatInstances)
  const active = useChatInstanceStore(selectActiveInstance)
  const storedScope = useAskKiroaPanelStore((panel) => panel.historyScope)
  const isFullPageRoute = mode === 'chat-full'
  const scope = resolveAskKiroaVisibleScope({ isFullPageRoute, storedScope, routeScope, activeMeetingId: active?.meetingId })
  const isExpanded = isDockChatExpanded(mode)
  const open = () => openDockChat(routeScope, 'dock')
  return (
    <div
      hidden={!isExpanded}
      className="flex h-full flex-col"
      // While the chat is closed, these come from its composer, which stands in the dock's footer. What was pressed there has done its work.
      onClick={isExpanded ? undefined : open}
      onKeyDown={isExpanded ? undefined : (event) => isTyping(event) && open()}
    >
      <AskKiroaSurfaceHeader mode={isFullPageRoute ? 'fullPage' : 'overlay'} scope={scope} />
      {instances.map(({ instanceId, chatId, meetingId }) => (
        <ChatInstance
          key={instanceId}
          instanceId={instanceId}
          chatId={chatId}
          meetingId={meetingId}
          isActive={instanceId === active?.instanceId}
          inputAppearance={isFullPageRoute ? 'standalone' : 'integrated'}
        />
      ))}
    </div>
  )
}

/** Whether a key writes or sends something: no shortcut, no Tab, and no press of a button. */
function isTyping(event: KeyboardEvent): boolean {
  return event.target instanceof HTMLTextAreaElement && isWritingKey(event) && (event.key !== 'Enter' || event.target.value !== '')
}
