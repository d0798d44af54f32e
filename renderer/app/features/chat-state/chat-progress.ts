import type { StoreApi } from 'zustand'
import { ChatService } from '#packages/openapi-client/index.ts'
import {
  findInstance,
  isRunning,
  withNotifyStatus,
  type ChatEngineStatus,
  type ChatInstanceRecord,
  type ChatInstances,
  type ChatNotifyStatus
} from './chat-instances.ts'
import { useMeetingChatIndexStore } from './meeting-chat-index-store.ts'

/** What a chat's view reports, from which follows what the history says of the chat. */
export interface ChatProgressActions {
  syncHookStatus(instanceId: string, status: ChatEngineStatus): void
  syncApprovalsPending(instanceId: string, pending: boolean): void
  /** A reply has ended, in whatever way. */
  notifyStreamComplete(instanceId: string, end: { chatId: string; isActive: boolean }): void
}

export function chatProgressActions(
  set: (change: Partial<ChatInstances>) => void,
  get: StoreApi<ChatInstances>['getState']
): ChatProgressActions {
  return {
    syncHookStatus(instanceId, status) {
      const state = get()
      const instance = findInstance(state, instanceId)
      const chatId = instance?.chatId ?? null
      const before = state.instanceStatus[instanceId]
      const shown = chatId === null ? undefined : state.chatNotifyStatus[chatId]
      // The end of a reply is reported on its own; this is a chat that still counts as answering although it has been idle.
      const isStale = shown === 'streaming' && before !== undefined && !isRunning(before) && !isRunning(status)
      if (status === before && !isStale) return

      let next: ChatNotifyStatus | undefined
      if (isRunning(status) && shown !== 'action_needed') next = 'streaming'
      if (isStale) next = notifyStatusAtRest(state, instanceId)
      if (next === 'read') markRead({ chatId, agent: instance?.agent })
      set({ instanceStatus: { ...state.instanceStatus, [instanceId]: status }, ...withNotifyStatus(state, chatId, next) })
    },

    syncApprovalsPending(instanceId, pending) {
      const state = get()
      const chatId = findInstance(state, instanceId)?.chatId
      if (!chatId) return
      const goingOn = isRunning(state.instanceStatus[instanceId]) ? 'streaming' : notifyStatusAtRest(state, instanceId)
      const afterDecision = state.chatNotifyStatus[chatId] === 'action_needed' ? goingOn : undefined
      set({
        chatApprovalsPending: { ...state.chatApprovalsPending, [chatId]: pending },
        ...withNotifyStatus(state, chatId, pending ? 'action_needed' : afterDecision)
      })
    },

    notifyStreamComplete(instanceId, { chatId, isActive }) {
      const state = get()
      const atRest = isActive ? 'read' : 'unread'
      const next = state.chatApprovalsPending[chatId] ? 'action_needed' : atRest
      set(withNotifyStatus(state, chatId, next))
      if (next === 'read') markRead({ chatId, agent: findInstance(state, instanceId)?.agent })
      useMeetingChatIndexStore.getState().touchThread(chatId)
    }
  }
}

/** What holds for a chat that neither answers nor waits. */
export function notifyStatusAtRest({ activeInstanceId }: ChatInstances, instanceId: string): ChatNotifyStatus {
  return instanceId === activeInstanceId ? 'read' : 'unread'
}

/** Tells the backend that the user has seen a chat's answer. It keeps no such mark for quick questions, and none is worth a notice. */
export function markRead({ chatId, agent }: Pick<ChatInstanceRecord, 'chatId' | 'agent'>): void {
  if (!chatId || agent) return
  ChatService.updateChatApiV1ChatChatIdPatch({ path: { chat_id: chatId }, body: { status: 'read' } }).catch(() => undefined)
}
