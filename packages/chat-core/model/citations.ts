/*
 * Describes the two shapes in which citations reach a message and provides a guard for each. The
 * guards accept unknown data and test the fields that identify the source and place the citation
 * in the text. Both leave the span check to one shared helper.
 */
import { isObject } from './values.ts'

/** Offsets in code points into the joined text of a message's text parts. */
interface CitingSpan {
  /**
   * In code points, an emoji outside the basic plane counts once, though it adds two to a
   * JavaScript string's length. Convert before slicing a string with these offsets.
   */
  start_index: number
  end_index: number
}

export interface TranscriptCitation {
  source_entity: 'transcript'
  citing_span: CitingSpan
  meeting_id?: string
  meeting_title?: string
  source_text?: { speaker?: string | null; content: string; start_timestamp_ms?: number | null; line?: number }[]
}

export interface CitedPerson {
  name?: string | null
  email?: string | null
  contact_id?: string | null
}

interface EmailCitation {
  source_entity: 'email'
  citing_span: CitingSpan
  global_message_id?: string
  global_thread_id?: string
  subject?: string
  sender?: CitedPerson
  recipients?: CitedPerson[]
  timestamp?: string
  source_text?: string
  main_body_html?: string
}

interface WebCitation {
  source_entity: 'web'
  citing_span: CitingSpan
  page_title?: string
  url?: string
}

/** The data of a "data-citation" part. */
export type ChatCitation = TranscriptCitation | EmailCitation | WebCitation

/** The data of a "data-source-citation" part. */
export interface SourceCitation {
  kind: string
  ref: string
  /**
   * A span's indexes lie beside its type and not in a nested object, so isSpan can take the anchor
   * itself.
   */
  anchor: { type: 'point'; offset: number } | ({ type: 'span' } & CitingSpan)
  payload: Record<string, unknown>
}

const VALID_SOURCE_ENTITIES: unknown[] = ['transcript', 'email', 'web']

export function isChatCitation(value: unknown): value is ChatCitation {
  // The optional fields are not tested, so a value that passes may still lack a title, a sender or
  // a source text.
  return isObject(value) && VALID_SOURCE_ENTITIES.includes(value.source_entity) && isSpan(value.citing_span)
}

export function isBackendSourceCitationData(value: unknown): value is SourceCitation {
  if (!isObject(value) || typeof value.kind !== 'string' || typeof value.ref !== 'string' || !isObject(value.payload)) return false
  const { anchor } = value
  // An anchor of any other type is refused.
  return isObject(anchor) && (anchor.type === 'point' ? typeof anchor.offset === 'number' : anchor.type === 'span' && isSpan(anchor))
}

function isSpan(value: unknown): boolean {
  // Tests the types alone; the order of the indexes and the length of the text are not compared.
  return isObject(value) && typeof value.start_index === 'number' && typeof value.end_index === 'number'
}
