import { createStore } from 'zustand'

export type QuickState = ReturnType<typeof createQuickState>

/** All that the view of quick questions shows beside the messages. */
export function createQuickState() {
  return createStore(() => ({
    /** Empty until it is known. */
    sessionId: '',
    /** The backend holds at least one question of this session. */
    hasConversation: false,
    isLoading: true,
    /** An answer is being waited for. */
    awaiting: false,
    timedOut: false,
    loadError: null as Error | null,
    sendError: null as Error | null,
    /** Stands among the messages and was not answered. Retry asks it again. */
    failedQuestion: null as string | null,
    isHandingOff: false,
    handoffFailed: false,
    /** How many messages there were when the conversation last went on in a full chat. */
    handedOffAtCount: null as number | null
  }))
}
