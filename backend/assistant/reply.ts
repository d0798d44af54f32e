import { CITATION_TYPE, type ChatChunk, type TranscriptCitation } from '#packages/chat-core/model/index.ts'
import { placeOf, point } from '../meetings/cited-view.ts'
import type { MeetingRecord } from '../storage/object-records.ts'
import type { Said, Sentence } from '../language/sentences.ts'

export type Chunks = Generator<ChatChunk, void>

/** A line of Markdown, and the place in a transcript that it stands on. */
export type Line = string | { text: string; source: Omit<TranscriptCitation, 'citing_span'> }

/** Turns what the assistant has to say into the chunks of one reply. */
export class Reply {
  /** In code points, as citations count. */
  #textLength: number

  constructor(textOffset: number) {
    this.#textLength = textOffset
  }

  /** Writes paragraphs; a list among them stands for lines that belong together. */
  *say(...paragraphs: (Line | Line[])[]): Chunks {
    const id = crypto.randomUUID()
    const blocks = paragraphs.map((paragraph) => [paragraph].flat()).filter((lines) => lines.length > 0)
    const citations: TranscriptCitation[] = []
    yield { type: 'text-start', id }
    for (const [block, lines] of blocks.entries()) {
      for (const [place, line] of lines.entries()) {
        const gap = place > 0 ? '\n' : '\n\n'
        const text = (block + place > 0 ? gap : '') + (typeof line === 'string' ? line : line.text)
        const citing_span = { start_index: this.#textLength, end_index: this.#textLength + Array.from(text).length }
        this.#textLength = citing_span.end_index
        if (typeof line !== 'string') citations.push({ ...line.source, citing_span })
        for (const delta of text.split(/(?<=\S)(?=\s)/)) yield { type: 'text-delta', id, delta }
      }
    }
    yield { type: 'text-end', id }
    for (const data of citations) yield { type: CITATION_TYPE, data }
  }

  /** Shows a step that has been taken. */
  *step(toolName: string, input: object, output: unknown): Chunks {
    const toolCallId = crypto.randomUUID()
    yield { type: 'tool-input-available', toolCallId, toolName, input }
    yield { type: 'tool-output-available', toolCallId, output }
  }
}

/** Something that was said, as an item of a list that cites it. */
export function quote(said: Sentence, meeting: MeetingRecord, transcript: Said[]): Line {
  const source_text = placeOf(said, transcript).map(({ speaker, text, start_timestamp, line }) => ({
    speaker,
    content: text ?? '',
    start_timestamp_ms: Number(start_timestamp),
    line
  }))
  return {
    text: `- ${point(said)}`,
    source: { source_entity: 'transcript', meeting_id: meeting.id, meeting_title: meeting.title, source_text }
  }
}

/** Lines under a heading; nothing when there are none. */
export function headed(heading: string, lines: Line[]): (Line | Line[])[] {
  return lines.length > 0 ? [`**${heading}**`, lines] : []
}
