import type { TranscriptWindowIdentity } from '#packages/transcription-protocol/index.ts'

const MICROPHONE_TRACK = 0

/** A sentence that the backend has saved. */
export interface PastTranscriptSentence {
  speaker: string | null
  text: string
  /** Milliseconds since the epoch. */
  startTimestampMs: number
}

/** What is read here of a line of the running recording. */
export interface LiveLine {
  speaker: string
  text: string
  timestampMs: number
  isFinal: boolean
  window?: TranscriptWindowIdentity | null
}

/** One line of a transcript as it is shown. */
export interface TranscriptDisplayEntry {
  speaker?: string | null
  text: string
  /** Milliseconds: since the epoch for a saved sentence, since the start of the stream for a live line. */
  at: number
  source: 'past' | 'live'
  isFinal: boolean
  /** The user said it. */
  isSelf: boolean
}

/** The saved sentences, then the live lines that are not among them. `selfSpeaker` is the user's name, which their own lines bear. */
export function mergeTranscriptEntries(
  pastSentences: readonly PastTranscriptSentence[],
  liveEntries: readonly LiveLine[],
  selfSpeaker: string | null = null
): TranscriptDisplayEntry[] {
  const saved = savedPartOf(pastSentences, selfSpeaker)
  const entries = saved.entries.slice()
  for (const line of liveEntries) {
    const { entry, words } = livePartOf(line, selfSpeaker)
    if (!saved.words.has(words)) entries.push(entry)
  }
  return entries
}

// The merge runs for every word that is heard, over thousands of lines that have not changed. Those keep their entries.
const savedParts = new WeakMap<object, { selfSpeaker: string | null; entries: TranscriptDisplayEntry[]; words: Set<string> }>()
const liveParts = new WeakMap<LiveLine, { selfSpeaker: string | null; entry: TranscriptDisplayEntry; words: string }>()

function savedPartOf(sentences: readonly PastTranscriptSentence[], selfSpeaker: string | null) {
  let part = savedParts.get(sentences)
  if (part?.selfSpeaker !== selfSpeaker) {
    const entries = sentences.map(({ speaker, text, startTimestampMs }): TranscriptDisplayEntry => {
      return { speaker, text, at: startTimestampMs, source: 'past', isFinal: true, isSelf: selfSpeaker !== null && speaker === selfSpeaker }
    })
    savedParts.set(sentences, (part = { selfSpeaker, entries, words: new Set(sentences.map(wordsOf)) }))
  }
  return part
}

function livePartOf(line: LiveLine, selfSpeaker: string | null) {
  let part = liveParts.get(line)
  if (part?.selfSpeaker !== selfSpeaker) {
    const { speaker, text, timestampMs, isFinal, window } = line
    const isSelf = window?.track === MICROPHONE_TRACK
    const entry = { speaker: (isSelf && selfSpeaker) || speaker, text, at: timestampMs, source: 'live', isFinal, isSelf } as const
    liveParts.set(line, (part = { selfSpeaker, entry, words: wordsOf(line) }))
  }
  return part
}

function wordsOf({ text }: { text: string }): string {
  return text.trim().toLowerCase()
}
