import { messageOf } from '../../core/errors/message-of.ts'
import { redactLogLine } from '../../core/log/redact-log-line.ts'

/** What an error says, without the credentials that a feed's address or headers can carry. */
export function sanitizeError(error: unknown): string {
  return messageOf(error, String(error))
    .replace(/Authorization:\s*(?:Bearer\s+)?\S+/gi, 'Authorization: [REDACTED]')
    .replace(/[?&](?:token|key|X-Amz-[^=&\s]*)=[^&\s]*/gi, '')
}

/** For the page, a dialog or a report: a secret under any other name goes too, as it does in the log. */
export function presentableMessage(error: unknown): string {
  return redactLogLine(sanitizeError(error))
}
