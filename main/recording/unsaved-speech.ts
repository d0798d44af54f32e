import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import * as z from 'zod'
import { type RealtimeTranscriptEvent, type TranscriptWindowIdentity, windowKeyOf } from '#packages/transcription-protocol/index.ts'
import { logger } from '../core/log/logger.ts'
import { transcriptWindow } from './transcript-window.ts'

const log = logger.child({ service: 'Recording' })

/** Only a newly loaded page gets them, and the app may run for weeks before there is one. */
const KEPT_FOR_MS = 30 * 24 * 60 * 60_000

const recording = z.object({
  /** Whose recording it is; nobody else's page may get it. */
  account: z.string(),
  startedAt: z.number(),
  recordingMode: z.enum(['adhoc', 'calendar_event']),
  /** The page's local meeting session, to which the sentences are saved. */
  sessionId: z.string().nullable()
})
const word = z.object({ text: z.string(), start_timestamp: z.number(), end_timestamp: z.number(), confidence: z.number() })
const segment = z.object({
  id: z.string(),
  speaker: z.string(),
  text: z.string(),
  startTime: z.number(),
  endTime: z.number(),
  isHost: z.boolean(),
  words: z.array(word)
})
const keptSentence = z.object({ recording, sentence: z.object({ segment, isPartial: z.boolean(), window: transcriptWindow }) })

/** The finished sentences of one recording that the backend doesn't have yet. */
export interface RecordedSpeech extends z.infer<typeof recording> {
  readonly sentences: RealtimeTranscriptEvent[]
}

/**
 * Keeps every finished sentence, each in a file of its own, until the page says that the backend has it. It is there before
 * anybody else gets the sentence, so whatever happens to the page or to the app, it can be sent to a page once more.
 */
export class UnsavedSpeech {
  readonly #folder: () => string
  #recordings: RecordedSpeech[] | undefined
  /** Called when the backend has all of a recording. */
  readonly #waiting = new Map<RecordedSpeech, () => void>()

  constructor(folder: () => string) {
    this.#folder = folder
  }

  /** Makes room for what a new recording will hear. */
  begin(details: z.infer<typeof recording>): RecordedSpeech {
    const speech = { ...details, sentences: [] }
    this.#all.push(speech)
    return speech
  }

  add(speech: RecordedSpeech, sentence: RealtimeTranscriptEvent): void {
    speech.sentences.push(sentence)
    this.#write(speech, sentence)
  }

  bindSession(speech: RecordedSpeech, sessionId: string): void {
    if (speech.sessionId === sessionId) return
    speech.sessionId = sessionId
    for (const sentence of speech.sentences) this.#write(speech, sentence)
  }

  /** The backend has the sentence of this window. */
  noteSaved(window: TranscriptWindowIdentity): void {
    const key = windowKeyOf(window)
    for (const speech of this.#all) {
      const index = speech.sentences.findIndex((sentence) => windowKeyOf(sentence.window) === key)
      if (index === -1) continue
      speech.sentences.splice(index, 1)
      remove(this.#fileOf(window))
      if (speech.sentences.length === 0) this.#waiting.get(speech)?.()
      return
    }
  }

  /** Resolves when the backend has all that was said in a recording. */
  async whenSaved(speech: RecordedSpeech): Promise<void> {
    if (speech.sentences.length === 0) return
    await new Promise<void>((resolve) => this.#waiting.set(speech, resolve))
    this.#waiting.delete(speech)
  }

  /** What an account's page is to save when nothing is being recorded: that of one recording, since it knows but one session. */
  latestOf(account: string): RecordedSpeech | undefined {
    return this.#all.findLast((speech) => speech.account === account && speech.sessionId !== null && speech.sentences.length > 0)
  }

  get #all(): RecordedSpeech[] {
    this.#recordings ??= this.#load()
    return this.#recordings
  }

  #load(): RecordedSpeech[] {
    const recordings = new Map<number, RecordedSpeech>()
    for (const name of openFolder(this.#folder())) {
      const file = join(this.#folder(), name)
      const kept = readKeptSentence(file)
      if (!kept || Date.now() - kept.recording.startedAt > KEPT_FOR_MS) {
        remove(file)
        continue
      }
      const { startedAt } = kept.recording
      const speech = recordings.get(startedAt) ?? { ...kept.recording, sentences: [] }
      speech.sentences.push(kept.sentence)
      recordings.set(startedAt, speech)
    }
    for (const { sentences } of recordings.values()) sentences.sort((a, b) => a.segment.startTime - b.segment.startTime)
    return [...recordings.values()].sort((a, b) => a.startedAt - b.startedAt)
  }

  /** At once, since the app may be gone the next moment. */
  #write(speech: RecordedSpeech, sentence: RealtimeTranscriptEvent): void {
    const kept = { recording: { ...speech, sentences: undefined }, sentence }
    try {
      writeFileSync(this.#fileOf(sentence.window), JSON.stringify(kept), { mode: 0o600 })
    } catch (error) {
      log.error('Failed to keep a sentence that is not saved yet:', error)
    }
  }

  #fileOf(window: TranscriptWindowIdentity): string {
    return join(this.#folder(), `${encodeURIComponent(windowKeyOf(window))}.json`)
  }
}

/** Answers with the files in it. Without a folder the app still records. */
function openFolder(folder: string): string[] {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    return readdirSync(folder)
  } catch (error) {
    log.error('Failed to open the folder for unsaved speech:', error)
    return []
  }
}

/** A file that stays, as one that another program holds open, is no reason to fail: at worst its sentence is saved once more. */
function remove(file: string): void {
  try {
    rmSync(file, { force: true })
  } catch (error) {
    log.error('Failed to remove a saved sentence:', error)
  }
}

function readKeptSentence(file: string): z.infer<typeof keptSentence> | undefined {
  try {
    return keptSentence.parse(JSON.parse(readFileSync(file, 'utf8')))
  } catch (error) {
    log.error('Failed to read a sentence of an earlier recording:', error)
    return undefined
  }
}
