import { EventEmitter } from 'node:events'
import type { RecordingProvider } from '#main/recording/recording-service.ts'
import type { ProviderEvents } from '#main/transcription/provider-events.ts'
import type { RecordingNeed } from '#shared/recording/recording-events.ts'

/** A microphone and a transcription in one. What is said becomes the finished sentences of the recording that takes it. */
export class ScriptedMicrophone extends EventEmitter<ProviderEvents> implements RecordingProvider {
  readonly name = 'neutral-gateway'
  isPluggedIn = true
  isGatewayThere = true
  isOpen = false
  /** How often it was opened. */
  openings = 0
  /** Every end of a recording waits for this. */
  lastWords: Promise<unknown> = Promise.resolve()
  #recording: string | undefined
  /** What was heard for the next recording. */
  #kept: string[] = []
  #count = 0

  initialize = async () => undefined
  isRecordingActive = () => this.#recording !== undefined
  transcriptPositionMs = () => this.#count * 1000
  setTranscriptionPath = () => undefined
  setGatewayLanguagePreference = () => undefined
  notePersistedFinal = () => undefined
  diagnosticsSnapshot = () => ({}) as never
  hasMicrophone = async () => this.isPluggedIn

  async findNeed(): Promise<RecordingNeed | undefined> {
    if (!this.isPluggedIn) return 'microphone'
    return this.isGatewayThere ? undefined : 'connection'
  }

  hear(): never {
    if (!this.isOpen) this.openings++
    this.isOpen = true
    return undefined as never
  }

  stopHearing({ keepsSound = false } = {}): void {
    this.isOpen = false
    if (!keepsSound) this.#kept = []
  }

  async startRecording(_request: object, signal?: AbortSignal): Promise<{ windowId: string; heardSince: number }> {
    signal?.throwIfAborted()
    if (this.#recording) throw new Error('Already recording')
    if (!this.isPluggedIn) throw new Error('No microphone')
    this.hear()
    const windowId = (this.#recording = `window-${++this.#count}`)
    setTimeout(() => this.#writeKept())
    return { windowId, heardSince: Date.now() }
  }

  async stopRecording({ windowId }: { windowId: string }): Promise<void> {
    if (this.#recording !== windowId) return
    this.#writeKept()
    this.#recording = undefined
    this.stopHearing()
    await this.lastWords
    this.emit('provider:recording-ended', { windowId })
  }

  async cleanup(): Promise<void> {
    this.stopHearing()
  }

  say(text: string): void {
    if (!this.isOpen || !this.isPluggedIn) return
    if (this.#recording) this.#write(text)
    else this.#kept.push(text)
  }

  unplug(): void {
    this.isPluggedIn = false
    this.#breakOff('microphone')
  }

  #breakOff(lacked: RecordingNeed): void {
    const windowId = this.#recording
    this.#recording = undefined
    this.stopHearing()
    if (windowId) this.emit('provider:recording-ended', { windowId, lacked })
  }

  #writeKept(): void {
    if (this.#recording) this.#kept.splice(0).forEach((text) => this.#write(text))
  }

  #write(text: string): void {
    const count = ++this.#count
    const segment = { id: `s${count}`, speaker: 'Me', text, startTime: count * 1000, endTime: count * 1000 + 500, isHost: true, words: [] }
    const window = { streamId: 'stream', providerEpoch: 0, track: 0 as const, windowSequence: count }
    this.emit('provider:realtime-transcript', { segment, isPartial: false, window })
  }
}
