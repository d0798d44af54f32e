/*
 * Defines what a user can annotate and checks such data when it arrives as unknown values. The
 * parsers return a new object holding just the known fields, or null when a required field is
 * missing or has the wrong type. The part guard reuses them to validate, the collector filters a
 * message's parts with that guard, and the last function turns what remains into content items for
 * sending. An invalid annotation therefore drops out without an error.
 */
import { isObject, listOf, optionalString } from './values.ts'

export const CHAT_ANNOTATION_PART_TYPE = 'data-annotation'

/**
 * Source of both the WidgetPart type and the runtime check, so a name added here extends the two
 * together.
 */
const WIDGET_PARTS = [
  'table_row',
  'figure',
  'finding',
  'section',
  'summary',
  'card',
  'takeaway',
  'text',
  'note',
  'unknowns',
  'figures',
  'table',
  'list',
  'list_item',
  'details',
  'findings',
  'timeline',
  'event',
  'chart'
] as const
export type WidgetPart = (typeof WIDGET_PARTS)[number]

/** A place in a file of the chat's output folder. */
export type ChatAnnotationSelector =
  | { type: 'whole_file' }
  | { type: 'text_quote'; excerpt: string }
  | { type: 'pdf_text'; page: number; excerpt: string }
  | { type: 'cells'; cell_range: string; sheet?: string }
  | { type: 'element'; css_path: string; excerpt: string }

interface WidgetPartTarget {
  kind: 'widget_part'
  template_id: string
  version: number
  record_id: string | null
  part: WidgetPart
  section_id: string | null
  data_ref: string | null
  source_ids: string[]
  excerpt: string
}

export type ChatAnnotationTarget =
  { kind: 'chat_message'; excerpt: string } | WidgetPartTarget | { kind: 'output_file'; path: string; selector: ChatAnnotationSelector }

/** Something that the user picked from an answer, a widget or a file, and sends along with a message. */
export interface ChatAnnotation {
  target: ChatAnnotationTarget
  comment?: string
}

export function isWidgetPart(value: unknown): value is WidgetPart {
  // The cast only satisfies the parameter type of includes; a value of another type simply matches
  // nothing.
  return WIDGET_PARTS.includes(value as WidgetPart)
}

export function parseChatAnnotationSelector(value: unknown): ChatAnnotationSelector | null {
  if (!isObject(value)) return null
  const { type, excerpt, page, cell_range, sheet, css_path } = value
  if (type === 'whole_file') return { type }
  if (type === 'cells') {
    // A missing, null or empty sheet all mean that no sheet is named, and the field is then left
    // out. A sheet of another type, such as 1, rejects the whole selector.
    const name = sheet ?? ''
    return typeof cell_range === 'string' && typeof name === 'string' ? { type, cell_range, ...(name && { sheet: name }) } : null
  }
  // The types below all need an excerpt, so this check must come after the two that have none. An
  // empty string passes.
  if (typeof excerpt !== 'string') return null
  if (type === 'text_quote') return { type, excerpt }
  if (type === 'pdf_text' && typeof page === 'number') return { type, page, excerpt }
  if (type === 'element' && typeof css_path === 'string') return { type, css_path, excerpt }
  return null
}

/**
 * The kind is not looked at here: parseChatAnnotationTarget has tested it before, and a direct
 * caller has to know that the value is meant as a widget part.
 */
export function parseWidgetPartTarget(value: unknown): WidgetPartTarget | null {
  if (!isObject(value)) return null
  const { template_id, version, excerpt, part } = value
  // These four fields decide whether the target is accepted. The ids and the data reference do
  // not, and entries of source_ids that are not strings are filtered out one by one.
  if (typeof template_id !== 'string' || typeof version !== 'number' || typeof excerpt !== 'string' || !isWidgetPart(part)) return null
  return {
    kind: 'widget_part',
    template_id,
    version,
    record_id: optionalString(value.record_id),
    part,
    section_id: optionalString(value.section_id),
    data_ref: optionalString(value.data_ref),
    source_ids: listOf(value.source_ids).filter((id) => typeof id === 'string'),
    excerpt
  }
}

export function parseChatAnnotationTarget(value: unknown): ChatAnnotationTarget | null {
  if (!isObject(value)) return null
  const { kind, excerpt, path } = value
  if (kind === 'widget_part') return parseWidgetPartTarget(value)
  if (kind === 'chat_message') return typeof excerpt === 'string' ? { kind, excerpt } : null
  const selector = parseChatAnnotationSelector(value.selector)
  // An unknown kind also ends here and gives null.
  return kind === 'output_file' && typeof path === 'string' && selector ? { kind, path, selector } : null
}

export function isChatAnnotationUIPart(part: unknown): part is { type: typeof CHAT_ANNOTATION_PART_TYPE; data: ChatAnnotation } {
  if (!isObject(part) || part.type !== CHAT_ANNOTATION_PART_TYPE || !isObject(part.data)) return false
  const { target, comment } = part.data
  // The parsed target serves only as a yes or no. The part keeps its data as received, including
  // fields that the parser would have dropped.
  return parseChatAnnotationTarget(target) !== null && (comment === undefined || typeof comment === 'string')
}

export function getChatAnnotations(parts: readonly unknown[]): ChatAnnotation[] {
  return parts.filter(isChatAnnotationUIPart).map(({ data }) => data)
}

/** Appends the annotations of an outgoing message to the content that is sent for it. */
export function withAnnotationContentParts<Prepared extends { role: string; content: string | object[] }>(
  prepared: Prepared[],
  message: { parts: readonly unknown[] }
): { role: string; content: string | object[] }[] {
  // A chat message target is reduced to its excerpt, while the other kinds are sent whole. The
  // trim only decides whether a comment is blank: ' ' adds no field, but ' Why? ' goes out with
  // its spaces.
  const items = getChatAnnotations(message.parts).map(({ target, comment }) => ({
    type: 'annotation',
    ...(target.kind === 'chat_message' ? { excerpt: target.excerpt } : { target }),
    ...(comment?.trim() && { comment })
  }))
  const [first, ...others] = prepared
  // Annotations join the first entry and only if it is the user's. Otherwise, or with nothing to
  // add, the caller gets its own array back.
  if (items.length === 0 || first?.role !== 'user') return prepared
  // Plain text has to become a list before items can follow it.
  const content = typeof first.content === 'string' ? [{ type: 'text', text: first.content }] : first.content
  // The entry and the list are copied, so the prepared input stays unchanged.
  return [{ ...first, content: [...content, ...items] }, ...others]
}
