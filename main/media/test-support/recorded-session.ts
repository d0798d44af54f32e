import { execFile } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { promisify } from 'node:util'
import type { RecordingFormat } from '#shared/media/meeting-recording.ts'
import type { MeetingMediaAudioPacket } from '../../capture/meeting-media-audio.ts'
import { bytesOf, SAMPLE_RATE } from '../../core/sound/pcm16.ts'
import { createMeetingAudioStore } from '../session/audio-store.ts'
import { createCaptureStore } from '../session/capture-store.ts'
import { WAV_FILES, writeWavHeader } from '../session/wav.ts'

/** From when to when, in seconds since the session's start. */
type Span = [from: number, to: number]

interface PlayedSession {
  seconds?: number
  format?: RecordingFormat
  /** One span for each segment, and one for each start of the sound's capture; by default both last the whole time. */
  video?: Span[]
  sound?: Span[]
  /** When the picture is white and a tone sounds, for 0.4 seconds. */
  flashAt?: number
  /** As a killed app leaves it. */
  isUnfinished?: boolean
}

const FLASH_SECONDS = 0.4
const PACKET_FRAMES = SAMPLE_RATE / 10
const ENCODINGS = {
  mp4: '-c:v libx264 -preset ultrafast -g 15 -movflags frag_keyframe+empty_moov -f mp4',
  webm: '-c:v libvpx -deadline realtime -f webm'
}

export const clockAt = (seconds: number): string => String(Math.round((1000 + seconds) * 1e9))

/** A session folder, written by the real stores, with a real video. */
export async function recordSession(directory: string, played: PlayedSession = {}): Promise<string> {
  const { seconds = 3, format = 'mp4', video = [[0, seconds]], sound = [[0, seconds]], flashAt = 1, isUnfinished } = played
  const store = createCaptureStore({ directory, sessionId: randomUUID(), format })
  store.updateMetadata({ sessionStartMonotonicNs: clockAt(0), audio: { requested: true, received: false } })
  await store.appendEvent({ type: 'started' })
  for (const [index, [from, to]] of video.entries()) {
    if (index === 0) store.updateMetadata({ videoStartedMonotonicNs: clockAt(from) })
    else await store.startSegment()
    store.markSegmentVideoStarted(clockAt(from))
    await store.appendChunk(await encodedVideo(format, to - from, flashAt - from))
  }
  const audio = createMeetingAudioStore({ root: store.root, relativeDirectory: 'raw', sessionStartMonotonicNs: clockAt(0) })
  for (const [epoch, [from, to]] of sound.entries()) {
    for (let packet = 0; packet < Math.round((to - from) * 10); packet++) {
      const at = from + packet / 10
      await audio.append(packetAt(at, epoch, at > flashAt - 0.01 && at < flashAt + FLASH_SECONDS - 0.01))
    }
  }
  const metadata = await audio.finalize()
  await store.finalize(isUnfinished ? {} : { reason: 'user', audio: metadata })
  if (isUnfinished) for (const name of WAV_FILES) await writeWavHeader(join(store.root, 'raw', name), 0, { keepsRest: true })
  return store.root
}

/** A tenth of a second, with a tone on the computer's side or without. */
export function packetAt(seconds: number, epoch = 0, hasTone = false): MeetingMediaAudioPacket {
  const samples = Int16Array.from({ length: PACKET_FRAMES * 2 }, (_, at) => (hasTone && at % 2 ? 20_000 * Math.sin(at / 8) : 0))
  return { pcm16: bytesOf(samples), channels: 2, sampleRate: SAMPLE_RATE, arrivalMonotonicNs: clockAt(seconds + 0.1), epoch }
}

export function encodedVideo(format: RecordingFormat, seconds: number, flashAt = -1): Promise<Buffer> {
  const picture = `color=black:s=64x36:r=15:d=${seconds},drawbox=c=white:t=fill:enable='between(t,${flashAt},${flashAt + FLASH_SECONDS})'`
  return ffmpeg('-f', 'lavfi', '-i', picture, ...ENCODINGS[format].split(' '), '-')
}

/** How long picture and sound of a file last, and when the flash and the tone begin; in seconds. */
export async function watch(path: string): Promise<{ picture: number; sound: number; flashAt?: number; toneAt?: number }> {
  const decode = (how: string): Promise<Buffer> => ffmpeg('-i', path, ...how.split(' '), '-').catch(() => Buffer.alloc(0))
  const frames = await decode('-an -vf fps=50,scale=1:1 -pix_fmt gray -f rawvideo')
  const samples = await decode('-vn -ac 1 -ar 8000 -f u8')
  const timeOf = (index: number, rate: number): number | undefined => (index < 0 ? undefined : index / rate)
  return {
    picture: frames.length / 50,
    sound: samples.length / 8000,
    flashAt: timeOf(
      frames.findIndex((level) => level > 128),
      50
    ),
    toneAt: timeOf(
      samples.findIndex((level) => level > 145),
      8000
    )
  }
}

async function ffmpeg(...args: string[]): Promise<Buffer> {
  return (await promisify(execFile)('ffmpeg', ['-v', 'error', ...args], { encoding: 'buffer', maxBuffer: Infinity })).stdout
}
