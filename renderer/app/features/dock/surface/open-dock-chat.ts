import { reportEvent } from '#packages/openapi-client/index.ts'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { selectActiveInstance } from '../../chat-state/chat-instances.ts'
import { useDockStore, type DockScope } from '../../dock-state/dock-store.ts'
import { activateChatOf } from './chat-scopes.ts'

/** Opens the scope's chat in the dock's panel, and reports how the user got there and how long it took. */
export function openDockChat(scope: DockScope, entryPoint: 'dock' | 'shortcut'): void {
  const startedAt = performance.now()
  activateChatOf(scope)
  const isNewChat = !selectActiveInstance(useChatInstanceStore.getState())?.chatId
  reportEvent('ask_kiroa_entry', 'used', { entry_point: entryPoint, scope: scope.kind, is_new_chat: isNewChat })
  useDockStore.getState().openChat(scope)
  requestAnimationFrame(() => reportEvent('dock', 'open_interactive', { duration_ms: Math.round(performance.now() - startedAt) }))
}
