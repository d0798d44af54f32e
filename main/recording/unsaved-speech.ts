import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import * as z from 'zod'
import { type RealtimeTranscriptEvent, type TranscriptWindowIdentity, windowKeyOf } from '#packages/transcription-protocol/index.ts'
import type { RecordingTranscriptEvent } from '#shared/recording/recording-events.ts'
import { logger } from '../core/log/logger.ts'
import { transcriptWindow } from './transcript-window.ts'

const log = logger.child({ service: 'Recording' })

/** Their user may stay signed out, or offline, for weeks. */
const KEPT_FOR_MS = 30 * 24 * 60 * 60_000

const recording = z.object({
  /** Whose recording it is; nobody else's page may get it. */
  account: z.string(),
  windowId: z.string(),
  meetingId: z.string().nullable(),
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
const numberedSentence = z.object({ segment, window: transcriptWindow, position: z.number() })
const keptSentence = z.object({ recording, sentence: numberedSentence })

type Sentence = z.infer<typeof numberedSentence>

/** The finished sentences of one recording that the backend doesn't have yet. */
export interface RecordedSpeech extends z.infer<typeof recording> {
  readonly sentences: Sentence[]
  /** How many it has had, the saved ones too. Undefined when an earlier run of the app has left it. */
  count?: number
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
    const speech = { ...details, sentences: [], count: 0 }
    this.#all.push(speech)
    return speech
  }

  /** Answers with the sentence as a page gets it. */
  add(speech: RecordedSpeech, { segment, window }: RealtimeTranscriptEvent): RecordingTranscriptEvent {
    speech.count = (speech.count ?? 0) + 1
    const sentence = { segment, window, position: speech.count }
    speech.sentences.push(sentence)
    this.#write(speech, sentence)
    return eventOf(speech, sentence)
  }

  bindSession(speech: RecordedSpeech, sessionId: string): void {
    if (speech.sessionId === sessionId) return
    speech.sessionId = sessionId
    for (const sentence of speech.sentences) this.#write(speech, sentence)
  }

  /** The backend has the sentence of this window. What it answered to another account says nothing about that. */
  noteSaved(window: TranscriptWindowIdentity, account: string): void {
    const key = windowKeyOf(window)
    for (const speech of this.#of(account)) {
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

  /** All that an account's page has still to save, the oldest first. */
  allOf(account: string): RecordingTranscriptEvent[] {
    return this.#of(account).flatMap((speech) => speech.sentences.map((sentence) => eventOf(speech, sentence)))
  }

  /** An account's last recording that has a session and is not wholly saved. */
  latestOf(account: string): RecordedSpeech | undefined {
    return this.#of(account).findLast((speech) => speech.sessionId !== null && speech.sentences.length > 0)
  }

  #of(account: string): RecordedSpeech[] {
    return this.#all.filter((speech) => speech.account === account)
  }

  get #all(): RecordedSpeech[] {
    this.#recordings ??= this.#load()
    return this.#recordings
  }

  #load(): RecordedSpeech[] {
    const recordings = new Map<string, RecordedSpeech>()
    for (const name of openFolder(this.#folder())) {
      const file = join(this.#folder(), name)
      const kept = readKeptSentence(file)
      if (!kept) continue
      if (Date.now() - kept.recording.startedAt > KEPT_FOR_MS) {
        remove(file)
        continue
      }
      const { windowId } = kept.recording
      const speech = recordings.get(windowId) ?? { ...kept.recording, sentences: [] }
      speech.sentences.push(kept.sentence)
      recordings.set(windowId, speech)
    }
    for (const { sentences } of recordings.values()) sentences.sort((a, b) => a.position - b.position)
    return [...recordings.values()].sort((a, b) => a.startedAt - b.startedAt)
  }

  /** At once, since the app may be gone the next moment. */
  #write(speech: RecordedSpeech, sentence: Sentence): void {
    const kept = { recording: { ...speech, sentences: undefined, count: undefined }, sentence }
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

function eventOf(
  { windowId, meetingId, sessionId, count }: RecordedSpeech,
  { segment, window, position }: Sentence
): RecordingTranscriptEvent {
  return { segment, isPartial: false, window, origin: { windowId, meetingId, sessionId, position, isAbandoned: count === undefined } }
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

/** A damaged file goes. One that only cannot be read now, as when another program holds it, waits for the next start. */
function readKeptSentence(file: string): z.infer<typeof keptSentence> | undefined {
  try {
    return keptSentence.parse(JSON.parse(readFileSync(file, 'utf8')))
  } catch (error) {
    log.error('Failed to read a sentence of an earlier recording:', error)
    if (error instanceof SyntaxError || error instanceof z.ZodError) remove(file)
    return undefined
  }
}
