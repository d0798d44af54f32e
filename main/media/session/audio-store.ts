/*
 * Writes packets of 16-bit sound to two WAV files and a journal line for each packet. A packet is
 * checked, numbered and counted against the limits at once, within the call to append; its bytes
 * then wait in a chain of promises that writes one packet after the other. The first error is kept
 * for good: later packets are refused with it, and finalize still cuts both WAV files to the
 * frames they share and writes their true headers. The tally counts packets when they are
 * accepted, the files count bytes when they land, and the metadata is made from both.
 */
import type { FileHandle } from 'node:fs/promises'
import { join } from 'node:path'
import type { MeetingMediaAudioPacket } from '../../capture/meeting-media-audio.ts'
import { BYTES_PER_SAMPLE, bytesOf, SAMPLE_RATE, samplesOf } from '../../core/sound/pcm16.ts'
import { isCount, isPlainObject } from '../value-checks.ts'
import { AUDIO_JOURNAL, type JournalEntry } from './audio-journal.ts'
import { AudioTally, type AudioMetadata } from './audio-tally.ts'
import { DEFAULT_FREE_GUARD_BYTES, freeBytes, makeFolder, openFile } from './disk.ts'
import { NS_PER_SECOND } from './monotonic-clock.ts'
import { MIC_WAV, SYSTEM_WAV, WAV_HEADER_BYTES, wavHeader } from './wav.ts'

interface AudioStoreOptions {
  root: string
  relativeDirectory?: 'raw'
  sessionStartMonotonicNs: string
  /** Told once, of the first failure. */
  onFailure?: (error: Error) => void
  /** Of all three files. */
  maxBytes?: number
  /** How much sound may wait for the disk. */
  maxPendingBytes?: number
  /**
   * The least free space there must be before each packet is written; below it the store fails.
   */
  freeGuardBytes?: number
}

type Limits = Required<Pick<AudioStoreOptions, 'maxBytes' | 'maxPendingBytes' | 'freeGuardBytes'>>

/**
 * Goes by the text of the value, so a number passes too. Signs, fractions and an empty text do
 * not, and BigInt can read whatever passes.
 */
const isDigits = (value: unknown): boolean => /^\d+$/.test(String(value))

/** Makes no file before the first packet. */
export function createMeetingAudioStore(options: AudioStoreOptions): MeetingAudioStore {
  // A second of sound takes 64,000 bytes in the two WAV files together, so 512 MiB last for
  // somewhat less than 2 hours 20 minutes, as journal lines count too.
  const { maxBytes = 512 * 2 ** 20, maxPendingBytes = 8 * 2 ** 20, freeGuardBytes = DEFAULT_FREE_GUARD_BYTES } = options
  const limits = { maxBytes, maxPendingBytes, freeGuardBytes }
  if (!options.root) throw new TypeError('root is required')
  if (![undefined, 'raw'].includes(options.relativeDirectory)) throw new TypeError("relativeDirectory must be 'raw' when provided")
  if (!isDigits(options.sessionStartMonotonicNs)) throw new TypeError('sessionStartMonotonicNs must be an integer nanoseconds string')
  for (const [name, limit] of Object.entries(limits)) if (!isCount(limit)) throw new TypeError(`${name} must be a non-negative integer`)
  return new MeetingAudioStore(options, limits)
}

/** Keeps the microphone and the computer's sound as two WAV files of one length, and a journal of when each packet came. */
export class MeetingAudioStore {
  readonly #options: AudioStoreOptions
  readonly #limits: Limits
  readonly #tally = new AudioTally()
  /**
   * Undefined until the first queued write has opened all three. If opening fails it stays so, and
   * finalize reports no frames.
   */
  #files: Record<'mic' | 'system' | 'journal', GrowingFile> | undefined
  /** Stays rejected after a failed write, so that the files get no hole. */
  #writes = Promise.resolve()
  /**
   * Bytes of packets accepted but not yet written. A failed write does not give them back, which
   * no longer matters because the store then takes nothing more.
   */
  #pendingBytes = 0
  /**
   * What the files will hold once the queue is written, beginning with the two headers. It only
   * grows.
   */
  #reservedBytes = 2 * WAV_HEADER_BYTES
  #failure: Error | undefined
  /**
   * Set by the first call of finalize; from then on append refuses packets.
   */
  #finalization: Promise<AudioMetadata> | undefined

  constructor(options: AudioStoreOptions, limits: Limits) {
    this.#options = options
    this.#limits = limits
  }

  get failure(): Error | undefined {
    return this.#failure
  }

  get folder(): string {
    return join(this.#options.root, this.#options.relativeDirectory ?? '')
  }

  /** No packet is ever dropped: it is written, or the store has failed. */
  async append(packet: MeetingMediaAudioPacket): Promise<void> {
    if (this.#finalization) throw new Error('audio store is finalized')
    if (this.#failure) throw this.#failure
    try {
      await this.#accept(packet)
    } catch (error) {
      throw this.#fail(error)
    }
  }

  /** Completes both files as far as they were written, also after a failure. */
  finalize(): Promise<AudioMetadata> {
    // A second call gets the same promise, so the files are completed and closed once.
    return (this.#finalization ??= this.#complete())
  }

  /**
   * Nothing waits before the packet is queued, and the checks come before any counter changes. A
   * refused packet therefore takes up no number, frames or bytes.
   */
  #accept(packet: MeetingMediaAudioPacket): Promise<void> {
    validate(packet)
    const entry = this.#entryOf(packet)
    const line = Buffer.from(`${JSON.stringify(entry.fields)}\n`)
    const { length } = packet.pcm16
    // Two samples a frame even for a mono packet, whose system side is written as silence: 1,600
    // frames make 6,400 bytes plus the line.
    const output = entry.fields.frame_count * BYTES_PER_SAMPLE * 2 + line.length
    if (this.#pendingBytes + length > this.#limits.maxPendingBytes) throw new Error('audio pending queue exceeds maxPendingBytes')
    if (this.#reservedBytes + output > this.#limits.maxBytes) throw new Error('audio store exceeds maxBytes')
    // Split now and not in the queue, so the queued bytes no longer depend on the caller's buffer.
    const [mic, system] = splitChannels(packet)
    this.#pendingBytes += length
    this.#reservedBytes += output
    // Has to come before the next packet is accepted, as its sequence and sample_start are read
    // from the tally.
    this.#tally.add(entry)
    // After a rejection the chain skips this callback, so packets queued behind a failed one are
    // not written and their appends reject with the same error.
    return (this.#writes = this.#writes.then(async () => {
      await this.#guardFreeSpace()
      // Opened inside the queue, where only one packet is at work, so the files cannot be opened
      // twice.
      const files = (this.#files ??= await this.#open())
      await files.mic.append(mic)
      await files.system.append(system)
      // Last, so that a line never names sound that is not there.
      await files.journal.append(line)
      this.#pendingBytes -= length
    }))
  }

  #entryOf({ pcm16, channels, epoch, arrivalMonotonicNs }: MeetingMediaAudioPacket): JournalEntry {
    const frames = pcm16.length / (BYTES_PER_SAMPLE * channels)
    const arrival = BigInt(arrivalMonotonicNs)
    // Multiplied before dividing, as BigInt division drops the remainder: one frame gives
    // 1000000000 / 16000 = 62500 ns.
    const estimated = arrival - (BigInt(frames) * NS_PER_SECOND) / BigInt(SAMPLE_RATE)
    return {
      arrival,
      estimated,
      fields: {
        sequence: this.#tally.packets,
        epoch,
        sample_start: this.#tally.frames,
        frame_count: frames,
        channels,
        sample_rate: SAMPLE_RATE,
        arrival_monotonic_ns: String(arrival),
        estimated_start_monotonic_ns: String(estimated),
        clock: 'main_monotonic_ns',
        uncertainty: 'unknown'
      }
    }
  }

  async #guardFreeSpace(): Promise<void> {
    const { freeGuardBytes } = this.#limits
    // If the free space cannot be read it counts as unlimited, and a real shortage then shows up
    // as a failed write.
    const free = await freeBytes(this.#options.root).catch(() => Infinity)
    if (free < freeGuardBytes) throw new Error(`insufficient free space: ${freeGuardBytes} bytes required`)
  }

  async #open(): Promise<Record<'mic' | 'system' | 'journal', GrowingFile>> {
    const { folder } = this
    await makeFolder(folder)
    // Remembers each handle from the moment it is open, so that a failure at a later file or
    // header closes the earlier ones.
    const opened: FileHandle[] = []
    const begin = async (name: string, start: Buffer): Promise<GrowingFile> => {
      opened.push(await openFile(join(folder, name), 'w+'))
      const file = new GrowingFile(opened.at(-1)!)
      // The header goes through append as well, so a file's length includes it and sound lands
      // behind it.
      await file.append(start)
      return file
    }
    try {
      // Both WAV headers state a length of zero until #complete writes the real one.
      return {
        mic: await begin(MIC_WAV, wavHeader(0)),
        system: await begin(SYSTEM_WAV, wavHeader(0)),
        journal: await begin(AUDIO_JOURNAL, Buffer.alloc(0))
      }
    } catch (error) {
      await Promise.allSettled(opened.map((file) => file.close()))
      throw error
    }
  }

  async #complete(): Promise<AudioMetadata> {
    // Waits for everything accepted so far. A failed write is recorded here and does not stop the
    // completion.
    await this.#writes.catch((error: unknown) => this.#fail(error))
    let frames = 0
    if (this.#files) {
      const { mic, system, journal } = this.#files
      // The shorter file decides, and half a sample is dropped. With 4 bytes of sound in one and 3
      // in the other, one frame is left in both.
      frames = Math.floor((Math.min(mic.length, system.length) - WAV_HEADER_BYTES) / BYTES_PER_SAMPLE)
      const complete = async ({ handle }: GrowingFile): Promise<void> => {
        await handle.truncate(WAV_HEADER_BYTES + frames * BYTES_PER_SAMPLE)
        await handle.write(wavHeader(frames * BYTES_PER_SAMPLE), 0, WAV_HEADER_BYTES, 0)
      }
      // Each file's error is caught on its own, so the other is still completed and the handles
      // are closed below.
      await Promise.all([mic, system].map((file) => complete(file).catch((error: unknown) => this.#fail(error))))
      await Promise.allSettled([mic, system, journal].map(({ handle }) => handle.close()))
    }
    // Read last, so that a failure while completing also marks the result as partial.
    return this.#tally.metadata({ folder: this.#options.relativeDirectory, frames, partial: this.#failure !== undefined })
  }

  /**
   * Keeps the first error and returns it whatever comes later, so each caller sees the same cause.
   * It is stored before the callback runs, which can thus already read it from the store.
   */
  #fail(error: unknown): Error {
    if (this.#failure) return this.#failure
    this.#failure = error as Error
    try {
      this.#options.onFailure?.(this.#failure)
    } catch {
      // The store's own failure is the one to tell.
    }
    return this.#failure
  }
}

/** Knows how much of it has landed, also after a write that broke off. */
class GrowingFile {
  readonly handle: FileHandle
  /**
   * Also the position of the next write, header included.
   */
  length = 0

  constructor(handle: FileHandle) {
    this.handle = handle
  }

  async append(bytes: Buffer): Promise<void> {
    // A write may take fewer bytes than it was given; the loop goes on with the rest. An empty
    // buffer writes nothing.
    for (let done = 0; done < bytes.length;) {
      const { bytesWritten } = await this.handle.write(bytes, done, bytes.length - done, this.length)
      // Without this a disk that takes nothing would keep the loop running forever.
      if (bytesWritten === 0) throw new Error('audio write made no progress')
      done += bytesWritten
      // Raised after each piece, so when a later piece fails #complete still knows what is there.
      this.length += bytesWritten
    }
  }
}

function validate(packet: MeetingMediaAudioPacket): void {
  if (!isPlainObject(packet)) throw new TypeError('invalid audio packet')
  const { pcm16, channels, sampleRate, arrivalMonotonicNs, epoch } = packet
  if (channels !== 1 && channels !== 2) throw new TypeError('channels must be 1 or 2')
  if (sampleRate !== SAMPLE_RATE) throw new TypeError('sampleRate must be 16000')
  if (!isDigits(arrivalMonotonicNs)) throw new TypeError('arrivalMonotonicNs must be an integer nanoseconds string')
  if (!isCount(epoch)) throw new TypeError('epoch must be a non-negative integer')
  if (!(pcm16 instanceof Uint8Array)) throw new TypeError('pcm16 must be a Uint8Array or Buffer')
  // A frame is 2 bytes in mono and 4 in stereo. Three bytes fit neither, and a broken frame count
  // would make BigInt throw in #entryOf.
  if (pcm16.length % (BYTES_PER_SAMPLE * channels) !== 0) throw new TypeError('invalidUnmatchedPCM: PCM length is not aligned to channels')
}

/** Copies of both; without a second channel the computer's sound is silence. */
function splitChannels({ pcm16, channels }: MeetingMediaAudioPacket): [mic: Buffer, system: Buffer] {
  const samples = samplesOf(pcm16)
  const frames = samples.length / channels
  const [mic, system] = [new Int16Array(frames), new Int16Array(frames)]
  for (let frame = 0; frame < frames; frame++) {
    // Samples alternate, microphone first: the bytes 1, 2, 3, 4 in stereo give 1, 2 to the
    // microphone and 3, 4 to the system side.
    mic[frame] = samples[frame * channels]!
    if (channels === 2) system[frame] = samples[frame * 2 + 1]!
  }
  return [bytesOf(mic), bytesOf(system)]
}
