import { useDockStore } from '../dock-state/dock-store.ts'
import { useAskKiroaPanelStore } from './ask-kiroa-panel-store.ts'
import { useChatCanvasStore } from './canvas/chat-canvas-store.ts'
import { useChatInstanceStore } from './chat-instance-store.ts'
import { composerKeys } from './composer-keys.ts'
import { useMeetingChatIndexStore } from './meeting-chat-index-store.ts'
import { useUnsentWords } from './unsent-words.ts'

/** Closes the quick questions about meetings, and every other chat with them: the next user must find none. What is stored stays. */
export function clearFastMeetingQAChatState(): void {
  useChatInstanceStore.setState(useChatInstanceStore.getInitialState())
  useMeetingChatIndexStore.setState(useMeetingChatIndexStore.getInitialState())
  useAskKiroaPanelStore.setState(useAskKiroaPanelStore.getInitialState())
  useDockStore.setState(useDockStore.getInitialState())
  useChatCanvasStore.getState().closeCanvas()
  useUnsentWords.setState(useUnsentWords.getInitialState())
  composerKeys.drop()
}
