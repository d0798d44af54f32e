import { omitKeys } from '../../base/lists/omit-keys.ts'
import type { ChatAgent } from './stored-meeting-chat-index.ts'

/** One open conversation. */
export interface ChatInstanceRecord {
  instanceId: string
  /** Null until the backend has created the chat. */
  chatId: string | null
  /** Null for a chat that is about no meeting. */
  meetingId: string | null
  title?: string
  agent?: ChatAgent
}

export type ChatEngineStatus = 'submitted' | 'streaming' | 'ready' | 'error'

/** What a chat's row in the history says of it. */
export type ChatNotifyStatus = 'streaming' | 'action_needed' | 'unread' | 'read'

export interface ChatInstances {
  /** The oldest first. */
  chatInstances: readonly ChatInstanceRecord[]
  activeInstanceId: string | null
  /** By instance id. */
  instanceStatus: Readonly<Record<string, ChatEngineStatus>>
  lastActiveAt: Readonly<Record<string, number>>
  /** By chat id: these outlive the instances. */
  chatNotifyStatus: Readonly<Record<string, ChatNotifyStatus>>
  chatApprovalsPending: Readonly<Record<string, boolean>>
  /** Who answers on a meeting's page since it was last opened. That changes as a recording begins and ends. */
  pageAgents: Readonly<Record<string, ChatAgent | undefined>>
}

export function selectActiveInstance(state: ChatInstances): ChatInstanceRecord | null {
  return findInstance(state, state.activeInstanceId) ?? null
}

export function findInstance({ chatInstances }: ChatInstances, instanceId: string | null): ChatInstanceRecord | undefined {
  return chatInstances.find((instance) => instance.instanceId === instanceId)
}

export function isRunning(status: ChatEngineStatus | undefined): boolean {
  return status === 'submitted' || status === 'streaming'
}

/** Of the instances that fit, the one that the user went to last. */
export function findLatestActive(state: ChatInstances, fits: (instance: ChatInstanceRecord) => boolean): ChatInstanceRecord | undefined {
  return byLastActive(state).findLast(fits)
}

/** The instance that will be missed least. One that is answering is never given up, the active one only if it must be. */
export function findEvictable(state: ChatInstances): ChatInstanceRecord | undefined {
  const idle = byLastActive(state).filter(({ instanceId }) => !isRunning(state.instanceStatus[instanceId]))
  return idle.find(({ instanceId }) => instanceId !== state.activeInstanceId) ?? idle[0]
}

export function withoutInstances(state: ChatInstances, instanceIds: string[]) {
  return {
    chatInstances: state.chatInstances.filter(({ instanceId }) => !instanceIds.includes(instanceId)),
    instanceStatus: omitKeys(state.instanceStatus, instanceIds),
    lastActiveAt: omitKeys(state.lastActiveAt, instanceIds)
  }
}

export function withoutChatEntries(state: ChatInstances, chatId: string) {
  return {
    chatNotifyStatus: omitKeys(state.chatNotifyStatus, [chatId]),
    chatApprovalsPending: omitKeys(state.chatApprovalsPending, [chatId])
  }
}

export function withChangedInstance({ chatInstances }: ChatInstances, instanceId: string, change: Partial<ChatInstanceRecord>) {
  return { chatInstances: chatInstances.map((instance) => (instance.instanceId === instanceId ? { ...instance, ...change } : instance)) }
}

export function withNotifyStatus({ chatNotifyStatus }: ChatInstances, chatId: string | null, status: ChatNotifyStatus | undefined) {
  const isChange = chatId !== null && status !== undefined && chatNotifyStatus[chatId] !== status
  return { chatNotifyStatus: isChange ? { ...chatNotifyStatus, [chatId]: status } : chatNotifyStatus }
}

function byLastActive({ chatInstances, lastActiveAt }: ChatInstances): ChatInstanceRecord[] {
  return chatInstances.toSorted((a, b) => (lastActiveAt[a.instanceId] ?? 0) - (lastActiveAt[b.instanceId] ?? 0))
}
