import { createReadStream } from 'node:fs'
import { SAMPLE_RATE } from '../../core/sound/pcm16.ts'
import { isCount, isPlainObject } from '../value-checks.ts'
import { clockNs } from './monotonic-clock.ts'

export const AUDIO_JOURNAL = 'audio-timestamps.jsonl'

/** Far more than any line has. A torn file may end in megabytes without a line feed. */
const MAX_LINE_LENGTH = 64 * 1024

/** The line of one packet of sound. */
export interface JournalLine {
  sequence: number
  epoch: number
  sample_start: number
  frame_count: number
  channels: 1 | 2
  sample_rate: number
  arrival_monotonic_ns: string
  /** The arrival less the packet's length. */
  estimated_start_monotonic_ns: string
  clock: 'main_monotonic_ns'
  uncertainty: 'unknown'
}

export interface JournalEntry {
  fields: JournalLine
  arrival: bigint
  estimated: bigint
}

export function parseJournalEntry(line: string): JournalEntry | 'invalid-anchor' | undefined {
  let fields: unknown
  try {
    fields = JSON.parse(line)
  } catch {
    return undefined
  }
  if (!isPlainObject(fields) || ![fields.sequence, fields.epoch, fields.sample_start, fields.frame_count].every(isCount)) return undefined
  if (fields.sample_rate !== SAMPLE_RATE || (fields.channels !== 1 && fields.channels !== 2)) return undefined
  const [arrival, estimated] = [clockNs(fields.arrival_monotonic_ns), clockNs(fields.estimated_start_monotonic_ns)]
  if (arrival === undefined || estimated === undefined || estimated > arrival) return 'invalid-anchor'
  return { fields: fields as unknown as JournalLine, arrival, estimated }
}

/**
 * The lines of a journal that are not blank, with their numbers, a few hundred at a time: that of a long meeting has a hundred
 * megabytes, and the process carries the sound of the next one meanwhile.
 */
export async function* readJournal(path: string): AsyncGenerator<{ text: string; number: number }[]> {
  let rest = ''
  let number = 0
  const numbered = (lines: string[]) => lines.map((text) => ({ text, number: ++number })).filter(({ text }) => text.trim() !== '')
  for await (const piece of createReadStream(path, 'utf8') as AsyncIterable<string>) {
    const lines = (rest + piece).split('\n')
    rest = lines.pop()!.slice(0, MAX_LINE_LENGTH)
    yield numbered(lines)
  }
  yield numbered([rest])
}
