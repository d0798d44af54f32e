import { useAskKiroaPanelStore } from '../../chat-state/ask-kiroa-panel-store.ts'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { selectActiveInstance } from '../../chat-state/chat-instances.ts'
import type { DockScope } from '../../chat-state/dock-store.ts'
import { AskKiroaSurfaceHeader } from '../../chat/ask-kiroa-surface-header.tsx'
import { ChatInstance } from '../../chat/chat-instance.tsx'
import { resolveAskKiroaVisibleScope } from './chat-scopes.ts'
import { isDockChatExpanded, type DockPresentationMode } from './dock-presentation-mode.ts'

/** The chats in the dock's panel. They stay mounted while it is closed, so that an answer goes on arriving. */
export function DockChatArea({ mode, routeScope }: { mode: DockPresentationMode; routeScope: DockScope }) {
  const instances = useChatInstanceStore((chats) => chats.chatInstances)
  const active = useChatInstanceStore(selectActiveInstance)
  const storedScope = useAskKiroaPanelStore((panel) => panel.historyScope)
  const isFullPageRoute = mode === 'chat-full'
  const scope = resolveAskKiroaVisibleScope({ isFullPageRoute, storedScope, routeScope, activeMeetingId: active?.meetingId })
  return (
    <div hidden={!isDockChatExpanded(mode)} className="flex h-full flex-col">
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
