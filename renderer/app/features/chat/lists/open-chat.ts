/*
 * Opens a listed or a new chat through the instance store, which can refuse when too many are
 * active. Either way the history closes, and a refusal is told in a toast. A new chat also has the
 * words in its composer set aside, so that it begins empty.
 */
import { toast } from '#packages/ui/index.ts'
import { useAskKiroaPanelStore } from '../../chat-state/ask-kiroa-panel-store.ts'
import { useChatInstanceStore } from '../../chat-state/chat-instance-store.ts'
import { selectActiveInstance } from '../../chat-state/chat-instances.ts'
import { asideField, composerField, passWordsOn } from '../../chat-state/unsent-words.ts'
import type { DockScope } from '../../dock-state/dock-store.ts'

export function openListedChat(chatId: string, title: string | null | undefined, meetingId?: string): void {
  afterOpening(useChatInstanceStore.getState().openChatInInstance(chatId, title || undefined, { meetingId }))
}

export function startNewChat(scope: DockScope): void {
  // The new composer takes the keyboard only when nobody has it.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  const { startNewMeetingChat, createInstance } = useChatInstanceStore.getState()
  // The two actions answer differently, a boolean and a possible null, and are brought to one
  // boolean here.
  const hasOpened = scope.kind === 'meeting' ? startNewMeetingChat(scope.meetingId) : createInstance() !== null
  if (hasOpened) {
    // It begins empty, and offers what was written to an earlier new one.
    const field = composerField(selectActiveInstance(useChatInstanceStore.getState())!)
    // Only after a successful opening: otherwise the active instance is still the former chat,
    // whose words would be moved away.
    passWordsOn(field, asideField(field))
  }
  afterOpening(hasOpened)
}

function afterOpening(hasOpened: boolean): void {
  useAskKiroaPanelStore.getState().setHistoryOpen(false)
  if (!hasOpened) toast({ title: 'Too many active chats', description: 'Close or finish a running chat before opening another.' })
}
