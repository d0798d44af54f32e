/*
 * Turns a citation as it arrives in a message, with snake_case fields, into a typed source in
 * camelCase. `readCitedSource` picks one of three shapes by `source_entity`, and `sourceEntity`
 * carries that choice on, so that callers can narrow the union. Each field passes through a small
 * reader, so an unusable value becomes null, 0 or a shorter list. `citingSpan` is not set here;
 * `InlineCitation` adds it to the type.
 */
import { listOf, optionalString, type ChatCitation } from '#packages/chat-core/model/index.ts'
import { isRecord } from '../../../base/storage/json.ts'
import { fieldsOf } from '../tools/tool-input.ts'

interface CitedPerson {
  name: string | null
  email: string | null
  contactId: string | null
}

export interface TranscriptSource {
  sourceEntity: 'transcript'
  meetingId: string | null
  meetingTitle: string | null
  /**
   * Entries that are not records are dropped, so an index in this list can differ from the one in
   * the data; `line` carries the number that came with the entry.
   */
  sourceText: { speaker: string | null; content: string | null; startTimestampMs: number; line: number }[]
}

export interface EmailSource {
  sourceEntity: 'email'
  globalMessageId: string | null
  globalThreadId: string | null
  subject: string | null
  sender: CitedPerson | null
  recipients: CitedPerson[] | null
  timestamp: string | null
  sourceText: string | null
}

interface WebSource {
  sourceEntity: 'web'
  pageTitle: string | null
  url: string | null
}

export type CitedSource = TranscriptSource | EmailSource | WebSource

/** A source with the span of the answer that rests on it, in string indices. */
export type InlineCitation = CitedSource & { citingSpan: { startIndex: number; endIndex: number } }

/** A field that is missing, or of another type than it should be, reads as empty. */
export function readCitedSource(data: ChatCitation): CitedSource {
  switch (data.source_entity) {
    case 'transcript':
      return {
        sourceEntity: 'transcript',
        meetingId: optionalString(data.meeting_id),
        meetingTitle: optionalString(data.meeting_title),
        sourceText: listOf(data.source_text)
          .filter(isRecord)
          .map((line) => ({
            speaker: optionalString(line.speaker),
            content: optionalString(line.content),
            startTimestampMs: numberOf(line.start_timestamp_ms),
            line: numberOf(line.line)
          }))
      }
    // A falsy sender reads as null and not as a person with three empty fields. Recipients that
    // are no array read as null too, while an empty array stays an empty list. The HTML body
    // stands in only where the source text has read as null.
    case 'email':
      return {
        sourceEntity: 'email',
        globalMessageId: optionalString(data.global_message_id),
        globalThreadId: optionalString(data.global_thread_id),
        subject: optionalString(data.subject),
        sender: data.sender ? readPerson(data.sender) : null,
        recipients: Array.isArray(data.recipients) ? data.recipients.map(readPerson) : null,
        timestamp: optionalString(data.timestamp),
        sourceText: unwrapCodeFence(optionalString(data.source_text) ?? optionalString(data.main_body_html))
      }
    case 'web':
      return { sourceEntity: 'web', pageTitle: optionalString(data.page_title), url: optionalString(data.url) }
  }
}

function readPerson(person: unknown): CitedPerson {
  const { name, email, contact_id } = fieldsOf(person)
  return { name: optionalString(name), email: optionalString(email), contactId: optionalString(contact_id) }
}

/**
 * A number in quotes is not converted: '1200' gives 0, just as a missing value does.
 */
function numberOf(value: unknown): number {
  return typeof value === 'number' ? value : 0
}

/**
 * Takes off a fence at the very start and one at the very end, each on its own:
 * '```html\n<p>Hi</p>\n```' becomes '<p>Hi</p>'. Fences in the middle stay, and null or an empty
 * text comes back as it is.
 */
function unwrapCodeFence(text: string | null): string | null {
  return text && text.replace(/^```\w*\n?/, '').replace(/\n?```$/, '')
}
