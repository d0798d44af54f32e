import type { Citation } from '#packages/openapi-client/operations/index.ts'
import { isRecord } from '../../../base/storage/json.ts'
import { getCitationType, getNumber, getString } from './metadata-values.ts'

/** A sentence of a transcript. */
export interface CitationSource {
  speaker: string
  content: string
  startTimestampMs: number
  line: number
}

/** What stands behind a "[1]" in a summary or a preparation. */
export interface CitationRefData {
  id: string
  sourceId: string | undefined
  sources: CitationSource[]
  meetingTitle: string | undefined
  /** A preparation also cites mails and web pages, which are told from this. */
  metadata?: Record<string, unknown>
  citationNumber: number
}

export type CitationMap = Map<number, CitationRefData[]>

/** Files citations under their numbers, which several may share. What cannot be read is left out. */
export function toCitationMap(citations: Citation[], transform: (citation: Citation) => CitationRefData | undefined): CitationMap {
  const map: CitationMap = new Map()
  for (const data of citations.flatMap((citation) => transform(citation) ?? [])) {
    map.set(data.citationNumber, [...(map.get(data.citationNumber) ?? []), data])
  }
  return map
}

/** Reads a citation of a summary. */
export function transformCitationToRefData({ id, source_id, metadata }: Citation): CitationRefData | undefined {
  if (metadata?.type !== 'meeting_summary') return undefined
  const sources = listOf(metadata.source_text).flatMap((sentence, line) => {
    if (!isTranscriptSentence(sentence)) return []
    const { speaker, text, start_timestamp } = sentence
    return { speaker: getString(speaker) ?? '', content: getString(text) ?? '', startTimestampMs: getNumber(start_timestamp) ?? 0, line }
  })
  const citationNumber = metadata.citation_number ?? 0
  return { id, sourceId: source_id ?? undefined, sources, meetingTitle: getString(metadata.meeting_title), citationNumber }
}

/** Reads a citation of a preparation. */
export function transformPreMeetingPrepCitation({ id, source_id, metadata }: Citation): CitationRefData | undefined {
  const type = getCitationType(metadata)
  const citationNumber = getNumber(metadata?.citation_number) ?? 0
  if (!metadata || !type || citationNumber < 1) return undefined
  const sources = type === 'meeting_chat' ? normalizeTranscriptSources(metadata.source_text) : []
  return { id, sourceId: source_id ?? undefined, sources, meetingTitle: getString(metadata.meeting_title), metadata, citationNumber }
}

/** The backend has written quoted sentences in several forms. */
function normalizeTranscriptSources(entries: unknown): CitationSource[] {
  return listOf(entries).flatMap((entry, position) => {
    if (!isRecord(entry)) return []
    const content = getString(entry.content) ?? getString(entry.text)
    if (!content) return []
    const startTimestampMs =
      getNumber(entry.startTimestampMs) ?? getNumber(entry.start_timestamp_ms) ?? getNumber(entry.start_timestamp) ?? 0
    return { speaker: getString(entry.speaker) ?? '', content, startTimestampMs, line: getNumber(entry.line) ?? position }
  })
}

function isTranscriptSentence(value: unknown): value is Record<'speaker' | 'text' | 'start_timestamp', unknown> {
  return isRecord(value) && 'speaker' in value && 'text' in value && 'start_timestamp' in value
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}
