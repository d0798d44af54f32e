import { classifyTransientNetworkEvent, type ReportedFailure } from '#shared/errors/transient-network-error.ts'
import { classifyTransientNetworkError } from './classify-network-error.ts'
import { redactCredentials } from './redact-url.ts'
import { recordSuppressedErrorReport } from './suppressed-reports.ts'

/** A rejected session is answered by signing out. */
const DROP_MESSAGE_EXACT = ['API 401']

/** Cancelled requests and lost connections, in the words of the web engine and of Node. */
const DROP_PATTERNS = [
  'signal is aborted without reason',
  'This operation was aborted',
  'Failed to fetch',
  'Load failed',
  'NetworkError',
  'ERR_NETWORK',
  'EPIPE'
]

/** Decides on each error report before it is sent: null drops it. Passing network failures are counted instead. */
export function filterErrorReport<Event extends ReportedFailure>(event: Event, hint: { originalException?: unknown }): Event | null {
  if (eventMatchesDropList(event)) return null
  const category = classifyTransientNetworkError(hint.originalException) ?? classifyTransientNetworkEvent(event)
  if (!category) return withoutCredentials(event)
  recordSuppressedErrorReport(`network_${category}`, hint.originalException)
  return null
}

/** Whether a report is known to tell nothing. */
export function eventMatchesDropList({ message = '', exception }: ReportedFailure): boolean {
  if (DROP_MESSAGE_EXACT.includes(message)) return true
  const texts = [message, ...(exception?.values ?? []).map(({ type = '', value = '' }) => `${type} ${value}`)]
  return DROP_PATTERNS.some((pattern) => texts.some((text) => text.includes(pattern)))
}

/** The error of a request that could not be made quotes the whole address. */
function withoutCredentials<Event extends ReportedFailure>(event: Event): Event {
  event.message &&= redactCredentials(event.message)
  for (const thrown of event.exception?.values ?? []) thrown.value &&= redactCredentials(thrown.value)
  return event
}
