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

/**
 * The saved sentences, then the live lines that are not among them. `selfSpeaker` is the name that the user's own sentences carry,
 * `selfName` their true one, which takes its place.
 */
export function mergeTranscriptEntries(
  pastSentences: readonly PastTranscriptSentence[],
  liveEntries: readonly LiveLine[],
  selfSpeaker: string | null = null,
  selfName = ''
): TranscriptDisplayEntry[] {
  const saved = savedPartOf(pastSentences, selfSpeaker, selfName)
  const entries = saved.entries.slice()
  for (const line of liveEntries) {
    const { entry, words } = livePartOf(line, selfName)
    if (!saved.words.has(words)) entries.push(entry)
  }
  return entries
}

// The merge runs for every word that is heard, over thousands of lines that have not changed. Those keep their entries.
const savedParts = new WeakMap<
  object,
  { selfSpeaker: string | null; selfName: string; entries: TranscriptDisplayEntry[]; words: Set<string> }
>()
const liveParts = new WeakMap<LiveLine, { selfName: string; entry: TranscriptDisplayEntry; words: string }>()

function savedPartOf(sentences: readonly PastTranscriptSentence[], selfSpeaker: string | null, selfName: string) {
  let part = savedParts.get(sentences)
  if (part?.selfSpeaker !== selfSpeaker || part.selfName !== selfName) {
    const entries = sentences.map(({ speaker, text, startTimestampMs }): TranscriptDisplayEntry => {
      const isSelf = selfSpeaker !== null && speaker === selfSpeaker
      return { speaker: (isSelf && selfName) || speaker, text, at: startTimestampMs, source: 'past', isFinal: true, isSelf }
    })
    savedParts.set(sentences, (part = { selfSpeaker, selfName, entries, words: new Set(sentences.map(wordsOf)) }))
  }
  return part
}

function livePartOf(line: LiveLine, selfName: string) {
  let part = liveParts.get(line)
  if (part?.selfName !== selfName) {
    const { speaker, text, timestampMs, isFinal, window } = line
    const isSelf = window?.track === MICROPHONE_TRACK
    const entry = { speaker: (isSelf && selfName) || speaker, text, at: timestampMs, source: 'live', isFinal, isSelf } as const
    liveParts.set(line, (part = { selfName, entry, words: wordsOf(line) }))
  }
  return part
}

function wordsOf({ text }: { text: string }): string {
  return text.trim().toLowerCase()
}
