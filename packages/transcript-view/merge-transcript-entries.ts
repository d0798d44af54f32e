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
interface LiveLine {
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

/** The saved sentences, then the live lines that are not among them. `selfSpeaker` is the name that the user's own sentences carry. */
export function mergeTranscriptEntries(
  pastSentences: readonly PastTranscriptSentence[],
  liveEntries: readonly LiveLine[],
  selfSpeaker: string | null = null
): TranscriptDisplayEntry[] {
  const entries = pastSentences.map(({ speaker, text, startTimestampMs }): TranscriptDisplayEntry => {
    return { speaker, text, at: startTimestampMs, source: 'past', isFinal: true, isSelf: selfSpeaker !== null && speaker === selfSpeaker }
  })
  const savedTexts = new Set(pastSentences.map(wordsOf))
  for (const line of liveEntries) {
    if (savedTexts.has(wordsOf(line))) continue
    const { speaker, text, timestampMs, isFinal, window } = line
    entries.push({ speaker, text, at: timestampMs, source: 'live', isFinal, isSelf: window?.track === MICROPHONE_TRACK })
  }
  return entries
}

/** The merge runs for every word that is heard, over thousands of lines that have not changed. */
const knownWords = new WeakMap<object, string>()

function wordsOf(line: { text: string }): string {
  let words = knownWords.get(line)
  if (words === undefined) knownWords.set(line, (words = line.text.trim().toLowerCase()))
  return words
}
