import { randomUUID } from 'node:crypto'
import { mkdirSync, readdirSync, readFileSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import * as z from 'zod'
import { DRAFT_ENDING, forceToDisk, replaceFileAtOnce } from '#native/settings-store/replace-file.ts'
import {
  type RealtimeTranscriptEvent,
  transcriptSegmentSchema,
  type TranscriptWindowIdentity,
  transcriptWindowSchema,
  windowKeyOf
} from '#packages/transcription-protocol/index.ts'
import type { RecordingTranscriptEvent } from '#shared/recording/recording-events.ts'
import { RECORDING_MODES } from '#shared/recording/recording-state.ts'
import { detach } from '../core/detach.ts'
import { log } from './recording-log.ts'

/** How soon a sentence that the disk did not take is written once more. */
const WRITE_AGAIN_MS = 10_000

const recording = z.object({
  /** Whose recording it is; nobody else's page may get it. */
  account: z.string(),
  windowId: z.string(),
  meetingId: z.string().nullable(),
  meetingTitle: z.string().nullable().default(null),
  startedAt: z.number(),
  recordingMode: z.enum(RECORDING_MODES),
  /** The page's local meeting session, to which the sentences are saved. */
  sessionId: z.string().nullable(),
  /** So far into the recording that session began: people speak before the backend has opened it. */
  sessionBeganMs: z.number().default(0)
})
const numberedSentence = z.object({
  segment: transcriptSegmentSchema,
  window: transcriptWindowSchema,
  /** The window is made up, since each needs one to be told apart. */
  isWindowless: z.boolean().optional(),
  position: z.number()
})
const keptSentence = z.object({ recording, sentence: numberedSentence })

type Sentence = z.infer<typeof numberedSentence>

/** The finished sentences of one recording that the backend doesn't have yet. */
export interface RecordedSpeech extends z.infer<typeof recording> {
  readonly sentences: Sentence[]
  /** How many it has had in this run of the app, the saved ones too. */
  heardCount: number
}

/**
 * Keeps every finished sentence, each in a file of its own, until the page says that the backend has it. Nothing else removes it,
 * neither age nor a refusal. It is there before anybody else gets the sentence, so whatever happens to the page or to the app, it
 * can be sent to a page once more.
 */
export class UnsavedSpeech {
  readonly #folder: () => string
  #recordings: RecordedSpeech[] | undefined
  /** Called when the backend has all of a recording. */
  readonly #waiting = new Map<RecordedSpeech, () => void>()
  /** What only the memory holds, as on a full disk. */
  readonly #unwritten = new Map<Sentence, RecordedSpeech>()
  #writeTimer: NodeJS.Timeout | undefined

  constructor(folder: () => string) {
    this.#folder = folder
  }

  /** Makes room for what a new recording will hear. */
  begin(details: z.infer<typeof recording>): RecordedSpeech {
    const speech = { ...details, sentences: [], heardCount: 0 }
    this.#all.push(speech)
    return speech
  }

  /** Answers with the sentence as a page gets it. */
  add(speech: RecordedSpeech, { segment, window }: RealtimeTranscriptEvent): RecordingTranscriptEvent {
    const sentence = {
      segment,
      window: window ?? { streamId: randomUUID(), providerEpoch: 0, track: null, windowSequence: 0 },
      ...(!window && { isWindowless: true }),
      position: ++speech.heardCount
    }
    speech.sentences.push(sentence)
    this.#write(speech, sentence)
    return this.#eventOf(speech, sentence)
  }

  /** The session may take the place of one that the backend has lost. What is unsaved then comes first in it. */
  bindSession(speech: RecordedSpeech, sessionId: string): void {
    if (speech.sessionId === sessionId) return
    if (speech.sessionId !== null && speech.heardCount > 0) {
      speech.sentences.forEach((sentence, index) => (sentence.position = index + 1))
      speech.heardCount = speech.sentences.length
    }
    speech.sessionId = sessionId
    for (const sentence of speech.sentences) this.#write(speech, sentence)
  }

  /** The backend has the sentence of this window. What it answered to another account says nothing about that. */
  noteSaved(window: TranscriptWindowIdentity, account: string): void {
    const key = windowKeyOf(window)
    for (const speech of this.#of(account)) {
      const index = speech.sentences.findIndex((sentence) => windowKeyOf(sentence.window) === key)
      if (index === -1) continue
      for (const saved of speech.sentences.splice(index, 1)) this.#unwritten.delete(saved)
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
    return this.#of(account).flatMap((speech) => speech.sentences.map((sentence) => this.#eventOf(speech, sentence)))
  }

  /** An account's last recording that has a session and is not wholly saved. */
  latestOf(account: string): RecordedSpeech | undefined {
    return this.#of(account).findLast((speech) => speech.sessionId !== null && speech.sentences.length > 0)
  }

  /** Tries once more what the disk did not take. */
  writeAgain(): void {
    clearTimeout(this.#writeTimer)
    this.#writeTimer = undefined
    for (const [sentence, speech] of this.#unwritten) this.#write(speech, sentence)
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
      const kept = readKeptSentence(join(this.#folder(), name))
      if (!kept) continue
      const { windowId } = kept.recording
      const speech = recordings.get(windowId) ?? { ...kept.recording, sentences: [], heardCount: 0 }
      speech.sentences.push(kept.sentence)
      recordings.set(windowId, speech)
    }
    for (const { sentences } of recordings.values()) sentences.sort((a, b) => a.position - b.position)
    return [...recordings.values()].sort((a, b) => a.startedAt - b.startedAt)
  }

  /** At once, since the app may be gone the next moment. */
  #write(speech: RecordedSpeech, sentence: Sentence): void {
    const kept = { recording: { ...speech, sentences: undefined, heardCount: undefined }, sentence }
    const file = this.#fileOf(sentence.window)
    try {
      replaceFileAtOnce(file, JSON.stringify(kept))
      this.#unwritten.delete(sentence)
      // A busy disk takes its time, and the sound must not wait for it.
      detach(forceToDisk(file), 'force a sentence to the disk')
    } catch (error) {
      if (this.#unwritten.size === 0) log.error('Failed to keep a sentence that is not saved yet; trying again:', error)
      this.#unwritten.set(sentence, speech)
      this.#writeTimer ??= setTimeout(() => this.writeAgain(), WRITE_AGAIN_MS).unref()
    }
  }

  #eventOf(speech: RecordedSpeech, sentence: Sentence): RecordingTranscriptEvent {
    const { windowId, meetingId, meetingTitle, startedAt, sessionId, sessionBeganMs, heardCount } = speech
    const { segment, window, isWindowless, position } = sentence
    const isOnDisk = !this.#unwritten.has(sentence)
    const place = { windowId, meetingId, meetingTitle, startedAt, sessionId, sessionBeganMs, position }
    const origin = { receipt: window, ...place, isAbandoned: heardCount === 0, isOnDisk }
    return { segment, isPartial: false, window: isWindowless ? null : window, origin }
  }

  #fileOf(window: TranscriptWindowIdentity): string {
    return join(this.#folder(), `${encodeURIComponent(windowKeyOf(window))}.json`)
  }
}

/** Answers with the files in it. Without a folder the app still records. */
function openFolder(folder: string): string[] {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    for (const name of readdirSync(folder)) if (name.endsWith(DRAFT_ENDING)) finishDraft(join(folder, name))
    return readdirSync(folder)
  } catch (error) {
    log.error('Failed to open the folder for unsaved speech:', error)
    return []
  }
}

/** The app ended just before the draft was put in place. Half a draft says nothing that its file does not. */
function finishDraft(draft: string): void {
  if (!readKeptSentence(draft)) return remove(draft)
  try {
    renameSync(draft, draft.slice(0, -DRAFT_ENDING.length))
  } catch (error) {
    log.error('Failed to finish the draft of a sentence:', error)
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

/** A file that cannot be read is left alone: another program may hold it, or a newer version of the app have written it. */
function readKeptSentence(file: string): z.infer<typeof keptSentence> | undefined {
  try {
    return keptSentence.parse(JSON.parse(readFileSync(file, 'utf8')))
  } catch (error) {
    log.error('Failed to read a sentence of an earlier recording:', error)
    return undefined
  }
}
