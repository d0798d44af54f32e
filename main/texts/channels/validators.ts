/*
 * Checks values of unknown type and throws a plain Error at the first rule that is broken. The
 * checks of whole requests are put together from smaller ones that end in assert, and the message
 * names the field at fault. They return nothing and alter nothing, so a caller goes on with the
 * very value it passed in.
 */
import { CONVERSATION_PAGE_SIZE } from '#shared/texts/conversations.ts'

/**
 * Narrows the type after the call too: once isObject has passed here, the properties of a request
 * can be read without a cast.
 */
export function assert(isValid: boolean, message: string): asserts isValid {
  if (!isValid) throw new Error(message)
}

export function assertNonEmptyString(value: unknown, field: string): void {
  assert(typeof value === 'string' && value !== '', `${field} must be a non-empty string`)
}

export function assertConnectionId(connectionId: unknown): void {
  assertNonEmptyString(connectionId, 'connectionId')
}

export function assertSubjectId(subjectId: unknown): void {
  assertNonEmptyString(subjectId, 'subjectId')
}

/**
 * Zero passes; -1, 1.5 and the string "3" do not.
 */
export function assertExpectedRevision(revision: unknown): void {
  assert(isIntegerIn(revision, 0), 'expectedRevision must be a non-negative integer')
}

export function assertHistoryMode(mode: unknown): void {
  assert(mode === 'include_earlier' || mode === 'new_only', 'historyMode must be "include_earlier" or "new_only"')
}

/**
 * The field name leads each message, so a bad kind under "counterpartyHandle" is reported as
 * counterpartyHandle.kind.
 */
export function assertHandle(handle: unknown, field = 'handle'): void {
  assert(isObject(handle), `${field} must be an object`)
  assert(handle.kind === 'email' || handle.kind === 'phone', `${field}.kind must be "email" or "phone"`)
  assertNonEmptyString(handle.value, `${field}.value`)
}

export function assertListConversationsRequest(request: unknown): void {
  // Leaving the request out is allowed, but null fails the object check below.
  if (request === undefined) return
  assert(isObject(request), 'request must be an object')
  const { offset, limit } = request
  assert(offset === undefined || isIntegerIn(offset, 0), 'offset must be a non-negative integer')
  assert(
    limit === undefined || isIntegerIn(limit, 1, CONVERSATION_PAGE_SIZE),
    `limit must be an integer from 1 to ${CONVERSATION_PAGE_SIZE}`
  )
}

export function assertEligibilityRequest(request: unknown): void {
  // A request that is no object gives false here, so the array check refuses it along with a
  // missing list. An empty list passes.
  const conversations = isObject(request) && request.conversations
  assert(Array.isArray(conversations), 'conversations must be an array')
  for (const conversation of conversations as unknown[]) {
    assert(isObject(conversation), 'each conversation must be an object')
    assertNonEmptyString(conversation.chatId, 'chatId')
    assert(isNullableString(conversation.participantHandle), 'participantHandle must be a string or null')
  }
}

export function assertHistoryImportStartRequest(request: unknown): void {
  assert(isObject(request), 'request must be an object')
  assertHandle(request.counterpartyHandle, 'counterpartyHandle')
  assertNonEmptyString(request.chatId, 'chatId')
  assertNullableIsoString(request.rangeStart, 'rangeStart')
}

export function assertHistoryImportQueueRequest(request: unknown): void {
  assert(isObject(request), 'request must be an object')
  assertHandle(request.handle)
  assertNonEmptyString(request.syncHandle, 'syncHandle')
  // Only null skips the check; a chatId left undefined is refused.
  if (request.chatId !== null) assertNonEmptyString(request.chatId, 'chatId')
}

export function assertPromptAnswer(request: unknown): void {
  assert(isObject(request), 'request must be an object')
  assertNonEmptyString(request.handle, 'handle')
  assert(request.answer === 'sync' || request.answer === 'not_now', 'answer must be "sync" or "not_now"')
  assertHistoryMode(request.historyMode)
}

function assertNullableIsoString(value: unknown, field: string): void {
  assert(isNullableString(value), `${field} must be a string or null`)
}

function isNullableString(value: unknown): boolean {
  return value === null || typeof value === 'string'
}

/**
 * Both bounds are included, and without an upper one any size passes. Number.isInteger rules out
 * NaN and Infinity.
 */
function isIntegerIn(value: unknown, least: number, most = Infinity): boolean {
  return typeof value === 'number' && Number.isInteger(value) && value >= least && value <= most
}

/**
 * typeof null is "object" as well, hence the second test. Arrays pass.
 */
function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null
}
