/*
 * Answers the main window's iMessage calls, from setup and conversations to sync policy, history
 * imports and prompts. Nearly all the work is done elsewhere: a handler checks its arguments,
 * passes them on and returns the result. The checks throw, so a malformed request ends before
 * anything is changed or sent. Only a few handlers add an order of their own, where one step may
 * follow only if another has succeeded.
 */
import { IPC_CHANNELS } from '#shared/channels/ipc-channels.ts'
import { answerMainWindow } from '../../core/channels/page-calls.ts'
import { restartApp } from '../../core/lifecycle/relaunch.ts'
import { connectImessage, disconnectImessage, refreshConnectionStatus } from '../connection/connection-lifecycle.ts'
import { getConnectionSnapshot } from '../connection/connection-state.ts'
import { verifyImessageDevice } from '../connection/device-verification.ts'
import { startImessageSync } from '../connection/sync-consent.ts'
import { HttpHistoryImportSessionClient } from '../history/history-import-client.ts'
import { getHistoryImportCapability } from '../history/history-import-capability.ts'
import {
  cancelHistoryImports,
  drainHistoryImportQueue,
  enqueueHistoryImport,
  getHistoryImportProgress,
  importChosenConversation,
  withdrawHistoryImportsOf
} from '../history/history-import-queue.ts'
import { revealAppBundleForFullDiskAccess } from '../messages/full-disk-access.ts'
import { listEligibleConversations } from '../messages/local-conversations.ts'
import { checkPhotonReadiness } from '../messages/photon-readiness.ts'
import { evaluateConversationEligibility } from '../policy/conversation-eligibility.ts'
import { enableChatWithHistoryMode } from '../policy/new-only-chats.ts'
import {
  addContactExclusion,
  addListExclusion,
  disableChat,
  dismissChat,
  enableChat,
  getOwnerSyncPolicy,
  removeContactExclusion,
  removeListExclusion,
  setAutoSync
} from '../policy/sync-policy-api.ts'
import { answerPrompt } from '../prompts/answer-prompt.ts'
import { listPendingPrompts } from '../prompts/pending-prompts.ts'
import { getContactMessages } from './contact-messages.ts'
import {
  assert,
  assertConnectionId,
  assertEligibilityRequest,
  assertExpectedRevision,
  assertHandle,
  assertHistoryImportQueueRequest,
  assertHistoryImportStartRequest,
  assertHistoryMode,
  assertListConversationsRequest,
  assertNonEmptyString,
  assertPromptAnswer,
  assertSubjectId
} from './validators.ts'

/** These channels answer plain values, and fail by throwing. */
export function registerImessageHandlers(): void {
  answerSetupCalls()
  answerConversationCalls()
  answerPolicyCalls()
  answerHistoryCalls()
  answerPromptCalls()
}

function answerSetupCalls(): void {
  answerMainWindow(IPC_CHANNELS.IMESSAGE_GET_PHOTON_READINESS, checkPhotonReadiness)
  answerMainWindow(IPC_CHANNELS.IMESSAGE_REVEAL_APP_FOR_FULL_DISK_ACCESS, async () => {
    const outcome = await revealAppBundleForFullDiskAccess()
    // Success is cut down to the bare flag, while a failure goes to the page whole, with whatever
    // it says about the cause.
    return outcome.ok ? { ok: true } : outcome
  })
  answerMainWindow(IPC_CHANNELS.IMESSAGE_RESTART_APP, restartApp)
  answerMainWindow(IPC_CHANNELS.IMESSAGE_CONNECT, connectImessage)
  answerMainWindow(IPC_CHANNELS.IMESSAGE_DISCONNECT, disconnectImessage)
  answerMainWindow(IPC_CHANNELS.IMESSAGE_GET_CONNECTION_STATUS, refreshConnectionStatus)
  answerMainWindow(IPC_CHANNELS.IMESSAGE_VERIFY_DEVICE, verifyImessageDevice)
  answerMainWindow(IPC_CHANNELS.IMESSAGE_START_SYNC, async () => {
    // The queue is drained only once sync has started. If starting fails, the call rejects and the
    // queue is left as it was.
    const snapshot = await startImessageSync()
    drainHistoryImportQueue()
    return snapshot
  })
}

function answerConversationCalls(): void {
  answerMainWindow(IPC_CHANNELS.IMESSAGE_LIST_ELIGIBLE_CONVERSATIONS, (request) => {
    assertListConversationsRequest(request)
    return listEligibleConversations(request)
  })
  answerMainWindow(IPC_CHANNELS.IMESSAGE_EVALUATE_ELIGIBILITY, (request) => {
    assertEligibilityRequest(request)
    return evaluateConversationEligibility(request.conversations)
  })
  // A missing cursor becomes null, which means the first page. An empty string passes the check
  // too, and `getContactMessages` treats it the same way.
  answerMainWindow(IPC_CHANNELS.IMESSAGE_GET_CONTACT_MESSAGES, (contactId, cursor = null) => {
    assertNonEmptyString(contactId, 'contactId')
    assert(cursor === null || typeof cursor === 'string', 'cursor must be a string, null, or undefined')
    return getContactMessages(contactId, cursor)
  })
}

function answerPolicyCalls(): void {
  answerMainWindow(IPC_CHANNELS.IMESSAGE_GET_SYNC_POLICY, (connectionId) => {
    assertConnectionId(connectionId)
    return getOwnerSyncPolicy(connectionId)
  })
  // Changes to the policy carry the revision that the page last saw, and it is handed on with the
  // change. A page therefore needs the policy from an earlier answer before it can alter it.
  answerMainWindow(IPC_CHANNELS.IMESSAGE_SET_AUTO_SYNC, (connectionId, revision, autoSyncEnabled) => {
    assertPolicyChange(connectionId, revision)
    assert(typeof autoSyncEnabled === 'boolean', 'autoSyncEnabled must be a boolean')
    return setAutoSync(connectionId, revision, autoSyncEnabled)
  })
  answerMainWindow(IPC_CHANNELS.IMESSAGE_ENABLE_CHAT, async (connectionId, revision, handle, mode) => {
    assertPolicyChange(connectionId, revision)
    assertHandle(handle)
    assertHistoryMode(mode)
    // Handed over as a function and not called here, so that `enableChatWithHistoryMode` can place
    // the request among its own steps for the mode.
    const enable = () => enableChat(connectionId, revision, handle)
    const policy = await enableChatWithHistoryMode({ mode, handle: handle.value, enable })
    // Comes after the await on purpose: if enabling fails, imports already queued for this handle
    // remain. With 'new_only' the user wants no older texts, so a waiting import would go against
    // the choice just made.
    if (mode === 'new_only') withdrawHistoryImportsOf(handle.value)
    return policy
  })
  answerMainWindow(IPC_CHANNELS.IMESSAGE_DISABLE_CHAT, async (connectionId, revision, handle) => {
    assertPolicyChange(connectionId, revision)
    assertHandle(handle)
    // Turning the chat off is the step that counts, and its failure reaches the page. If only the
    // dismissal after it fails, the page still gets the policy that this step returned.
    const policy = await disableChat(connectionId, revision, handle)
    // Or the contact's next text would ask whether to turn it on. The chat is off without that, too.
    return dismissChat(connectionId, handle).catch(() => policy)
  })
  // Takes no revision, unlike the other changes to a chat, so only the connection and the handle
  // are checked.
  answerMainWindow(IPC_CHANNELS.IMESSAGE_DISMISS_CHAT, (connectionId, handle) => {
    assertConnectionId(connectionId)
    assertHandle(handle)
    return dismissChat(connectionId, handle)
  })
  // The four exclusion changes take the same arguments and need the same checks, so they share one
  // handler. `as const` keeps each pair a tuple; otherwise channel and function would merge into
  // one union type and neither could be used as what it is.
  for (const [channel, change] of [
    [IPC_CHANNELS.IMESSAGE_ADD_CONTACT_EXCLUSION, addContactExclusion],
    [IPC_CHANNELS.IMESSAGE_REMOVE_CONTACT_EXCLUSION, removeContactExclusion],
    [IPC_CHANNELS.IMESSAGE_ADD_LIST_EXCLUSION, addListExclusion],
    [IPC_CHANNELS.IMESSAGE_REMOVE_LIST_EXCLUSION, removeListExclusion]
  ] as const) {
    answerMainWindow(channel, (connectionId, revision, subjectId) => {
      assertPolicyChange(connectionId, revision)
      assertSubjectId(subjectId)
      return change(connectionId, revision, subjectId)
    })
  }
}

/**
 * The connection is checked first, so a call with both values wrong fails on the connection.
 */
function assertPolicyChange(connectionId: unknown, expectedRevision: unknown): void {
  assertConnectionId(connectionId)
  assertExpectedRevision(expectedRevision)
}

function answerHistoryCalls(): void {
  answerMainWindow(IPC_CHANNELS.IMESSAGE_GET_HISTORY_IMPORT_CAPABILITY, getHistoryImportCapability)
  answerMainWindow(IPC_CHANNELS.IMESSAGE_START_HISTORY_IMPORT, (request) => {
    assertHistoryImportStartRequest(request)
    return importChosenConversation(request)
  })
  answerMainWindow(IPC_CHANNELS.IMESSAGE_QUEUE_HISTORY_IMPORT, (request) => {
    assertHistoryImportQueueRequest(request)
    // Picks out three fields, so extras in the request do not enter the queue. Nothing is
    // returned: the page learns how the import goes by asking for the import state.
    enqueueHistoryImport({ handle: request.handle, syncHandle: request.syncHandle, chatId: request.chatId })
  })
  answerMainWindow(IPC_CHANNELS.IMESSAGE_GET_HISTORY_IMPORT_STATE, getHistoryImportProgress)
  answerMainWindow(IPC_CHANNELS.IMESSAGE_CANCEL_HISTORY_IMPORT, cancelHistoryImports)
  answerMainWindow(IPC_CHANNELS.IMESSAGE_LIST_HISTORY_IMPORTS, () => {
    // The connection comes from this process's own snapshot and not from the page. Without one
    // there is nothing to ask the backend about, and the answer is an empty list, not an error.
    const { connectionId } = getConnectionSnapshot()
    return connectionId ? new HttpHistoryImportSessionClient().listHistoryImports(connectionId) : []
  })
}

function answerPromptCalls(): void {
  answerMainWindow(IPC_CHANNELS.IMESSAGE_LIST_PENDING_PROMPTS, listPendingPrompts)
  answerMainWindow(IPC_CHANNELS.IMESSAGE_ANSWER_PROMPT, (request) => {
    // The answer is checked as a whole before `answerPrompt` acts on it, so a malformed one leaves
    // the prompt pending.
    assertPromptAnswer(request)
    return answerPrompt(request)
  })
}
