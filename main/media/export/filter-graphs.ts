import { SAMPLE_RATE } from '../../core/sound/pcm16.ts'
import { secondsBetween } from '../session/monotonic-clock.ts'
import { exportError } from './export-error.ts'
import type { RecoveryTimeline } from './recovery-timeline.ts'
import type { SegmentFile } from './validate-capture.ts'

export const PLAYBACK_VIDEO_FPS = 15
export const STITCH_SILENCE = '[stitchsilence]'

const MAX_EPOCH_GROUPS = 64
const MAX_FILTER_BYTES = 16_384
const MAX_PLAYBACK_FILTER_BYTES = 32_768
const SHORTEST_SPAN_SECONDS = 0.001

/** The two source tracks, each with the prefix of its labels, in the order of the WAV files. */
export const SOURCE_TRACK_ROLES = [
  { name: 'microphone', prefix: 'mic' },
  { name: 'system', prefix: 'system' }
] as const

/** Where the sound belongs. */
export interface AudioPlacement {
  timeline?: RecoveryTimeline
  /** How much later than the video it begins. */
  offsetSeconds: number
}

/** Mixes the two WAV files, which follow the video among the inputs, into "[audio]". Extended, it goes on in silence. */
export function playbackAudioGraph(
  { timeline, offsetSeconds }: AudioPlacement,
  { videoInputs, isExtended }: { videoInputs: number; isExtended: boolean }
): string {
  const streams = SOURCE_TRACK_ROLES.map(({ prefix }, index) => audioStream(videoInputs + index, prefix, timeline))
  const labels = streams.map(({ label }) => label).join('')
  const mix = `${labels}amix=inputs=2:duration=longest:dropout_transition=0[mixed]`
  const shifted = `[mixed]${shift(offsetSeconds)}${isExtended ? ',apad' : ''}[audio]`
  return graphOf([...streams.map(({ piece }) => piece), mix, shifted], MAX_PLAYBACK_FILTER_BYTES)
}

/** Puts each WAV file on the playback's time line by itself, under the name of its track. */
export function sourceTrackGraph({ timeline, offsetSeconds }: AudioPlacement): string {
  const pieces = SOURCE_TRACK_ROLES.flatMap(({ name, prefix }, input) => {
    const { piece, label } = audioStream(input, prefix, timeline)
    return [piece, `${label}${shift(offsetSeconds)}[${name}]`]
  })
  return graphOf(pieces, MAX_PLAYBACK_FILTER_BYTES)
}

/** Joins segments into "[video]". Each is paired with a silence up to the next one's start, which keeps the time in between. */
export function stitchGraph(segments: readonly SegmentFile[], target: { width?: number; height?: number } | undefined): string {
  const fits = (side: number | undefined, most: number): boolean => Number.isSafeInteger(side) && side! > 0 && side! <= most
  const scale = target && fits(target.width, 7680) && fits(target.height, 4320) ? `scale=${target.width}:${target.height},` : ''
  const pieces = segments.flatMap(({ start }, index) => {
    const next = segments[index + 1]?.start
    const span = Math.max(SHORTEST_SPAN_SECONDS, start !== undefined && next !== undefined ? secondsBetween(start, next) : 0)
    return [`[${index}:v:0]${scale}format=yuv420p[segment${index}]`, `${silence(span.toFixed(6))}[span${index}]`]
  })
  const pairs = segments.map((_, index) => `[segment${index}][span${index}]`).join('')
  const joined = `${pairs}concat=n=${segments.length}:v=1:a=1[stitched]${STITCH_SILENCE}`
  return [...pieces, joined, `[stitched]fps=${PLAYBACK_VIDEO_FPS},format=yuv420p[video]`].join(';')
}

function audioStream(input: number, prefix: string, timeline: RecoveryTimeline | undefined): { piece: string; label: string } {
  if (!timeline) return { piece: '', label: `[${input}:a]` }
  if (timeline.groups.length > MAX_EPOCH_GROUPS) throw exportError('too many audio epoch groups')
  const pieces: string[] = []
  let end = 0
  const parts = timeline.groups.map(({ startSample, endSample, targetStartSample }, group) => {
    const [cut, gap, joined] = ['segment', 'silence', 'joined'].map((name) => `[${prefix}${name}${group}]`)
    const gapFrames = targetStartSample - end
    end = targetStartSample + endSample - startSample
    pieces.push(`[${input}:a]atrim=start_sample=${startSample}:end_sample=${endSample},asetpts=PTS-STARTPTS${cut}`)
    if (gapFrames <= 0) return cut
    pieces.push(`${silence((gapFrames / SAMPLE_RATE).toFixed(9))}${gap}`, `${gap}${cut}concat=n=2:v=0:a=1${joined}`)
    return joined
  })
  const label = `[${prefix}timeline]`
  return { piece: graphOf([...pieces, `${parts.join('')}concat=n=${parts.length}:v=0:a=1${label}`], MAX_FILTER_BYTES), label }
}

function shift(offsetSeconds: number): string {
  if (offsetSeconds < 0) return `atrim=start=${(-offsetSeconds).toFixed(6)},asetpts=PTS-STARTPTS`
  return offsetSeconds > 0 ? `asetpts=PTS-STARTPTS,adelay=${Math.round(offsetSeconds * 1000)}:all=1` : 'asetpts=PTS-STARTPTS'
}

function silence(seconds: string): string {
  return `anullsrc=r=${SAMPLE_RATE}:cl=mono:d=${seconds}`
}

function graphOf(pieces: string[], mostBytes: number): string {
  const graph = pieces.filter(Boolean).join(';')
  if (Buffer.byteLength(graph) > mostBytes) throw exportError('reconstructed audio filter is too large')
  return graph
}
