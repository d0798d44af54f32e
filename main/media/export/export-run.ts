/*
 * Turns one captured session into a playback file, up to two separate sound tracks and an updated
 * manifest. `run` checks the folder, clears old drafts, lets FFmpeg write into hidden draft files
 * and moves them to their final names only after its run has ended well. The manifest is written
 * last, from what `#makePlayback` and `#makeSourceTracks` report. `#isDamaged` gathers FFmpeg's
 * complaints across the runs until `#manifest` reads it, and nothing resets it, so an instance
 * serves a single `run`.
 */
import { randomBytes } from 'node:crypto'
import { readdir, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import type { SourceTracks } from '#shared/media/meeting-recording.ts'
import { SAMPLE_RATE } from '../../core/sound/pcm16.ts'
import { redactedExportReason } from '../redacted-reason.ts'
import { capturedBytes, DEFAULT_FREE_GUARD_BYTES, freeBytes, makeFolder, totalBytes, withFile } from '../session/disk.ts'
import { secondsBetween } from '../session/monotonic-clock.ts'
import { inputFolder, isFlat, playbackFile, writeSession, type SessionManifest, type VideoRecord } from '../session/session-folder.ts'
import { WAV_FILES } from '../session/wav.ts'
import { exportError, NO_ROOM } from './export-error.ts'
import {
  PLAYBACK_SOURCE_TRACK_BITRATE,
  PLAYBACK_VIDEO_GOP,
  playbackArguments,
  sourceTrackArguments,
  STITCH_VIDEO_ENCODERS,
  type AudioInputs
} from './ffmpeg-arguments.ts'
import { PLAYBACK_VIDEO_FPS, SOURCE_TRACK_ROLES } from './filter-graphs.ts'
import { atomicMove, isFinished, isInLayout, MICROPHONE_TRACK, SYSTEM_TRACK } from './processed-files.ts'
import { readRecoveryTimeline } from './recovery-timeline.ts'
import { FfmpegError, spawnFfmpeg } from './run-ffmpeg.ts'
import { declaredSegments, type CaptureContents } from './validate-capture.ts'

/** By which the length of a video is guessed from its size. */
const VIDEO_BYTES_PER_SECOND = 500_000
/**
 * One mono track of 16-bit samples: 16,000 samples a second make 256,000 bits.
 */
const WAV_BITRATE = SAMPLE_RATE * 16
/**
 * Fits drafts of any token, so those of an earlier process too; a published name has no leading
 * dot and is never matched.
 */
const DRAFT = /^\.(playback|microphone|system)-/

export interface ExportResult {
  path: string
  alignment: 'estimated'
  /**
   * Absent without sound or in a flat folder. Tracks that could not be made are still reported
   * here, with the status 'failed'.
   */
  sourceTracks?: SourceTracks
}

export interface ExportSettings {
  ffmpegPath: string
  /** What a run of FFmpeg may take beyond half the length of the recording. */
  timeoutMs: number
}

/** One export of a session that has something to export: the playback, then the source tracks, then the manifest. */
export class ExportRun {
  readonly #root: string
  readonly #contents: CaptureContents
  readonly #settings: ExportSettings
  readonly #output: string
  readonly #token = `${process.pid}-${Date.now()}-${randomBytes(6).toString('hex')}`
  #isDamaged = false

  constructor(root: string, contents: CaptureContents, settings: ExportSettings) {
    this.#root = root
    this.#contents = contents
    this.#settings = settings
    this.#output = join(root, playbackFile(contents.session, contents.format))
  }

  async run(): Promise<ExportResult> {
    const [root, output] = [this.#root, this.#output]
    const { session } = this.#contents
    const flat = isFlat(session)
    if (!flat) {
      await makeFolder(dirname(output))
      // The folder must exist before it is checked, and the check must come before any draft: a
      // `processed` that links elsewhere is refused here.
      if (!(await isInLayout(root, 'processed'))) throw exportError('processed directory is outside the recording layout')
    }
    // Comes before `#removeDrafts`, so sound that is refused leaves the files in the output folder
    // as they were.
    const audio = await this.#audioInputs()
    if (flat && (await capturedBytes(output)) > 0) throw exportError(`${basename(output)} already exists`)
    // The drafts that a killed app has left may be as large as the video.
    await this.#removeDrafts()
    let hasPublished = false
    try {
      // Stays in use when the playback is already finished. 'unknown' is left for a playback whose
      // record never reached the manifest, as when a run ended between the move and
      // `writeSession`.
      let video = session.playbackExport?.video ?? { mode: 'unknown' }
      if (!(await isFinished(output))) {
        const draft = await this.#makeDraft('playback', this.#contents.format)
        video = await this.#makePlayback(audio, draft)
        await atomicMove(draft, output)
        hasPublished = true
      }
      const sourceTracks = audio && !flat ? await this.#makeSourceTracks(audio) : undefined
      // Last, so that the manifest does not name a playback before it has its final name.
      await writeSession(root, this.#manifest(video, sourceTracks), { token: this.#token, flush: true })
      return { path: output, alignment: 'estimated', ...(sourceTracks && { sourceTracks }) }
    } catch (error) {
      // There it would stand in the way of the next try.
      if (flat && hasPublished) await rm(output, { force: true })
      throw error
    } finally {
      // A failed cleanup must not hide the result or the error that is already on its way out.
      await this.#removeDrafts().catch(() => {})
    }
  }

  async #audioInputs(): Promise<AudioInputs | undefined> {
    const { session, hasAudio, multiEpoch, videoStart, audioOffsetSeconds } = this.#contents
    if (!hasAudio) return undefined
    const folder = inputFolder(this.#root, session)
    const timeline = multiEpoch ? await readRecoveryTimeline(folder, session) : undefined
    // With several epochs the distance is measured from the video's start to the timeline's: video
    // at 10.0 s and sound at 10.4 s give 0.4, sound that begins later.
    const offsetSeconds = timeline && videoStart !== undefined ? secondsBetween(videoStart, timeline.audioStart) : audioOffsetSeconds
    return { paths: WAV_FILES.map((name) => join(folder, name)), timeline, offsetSeconds }
  }

  async #makePlayback(audio: AudioInputs | undefined, draft: string): Promise<VideoRecord> {
    const { format, videoSegments: segments, session } = this.#contents
    // The inputs' total size stands in for the size of the output, which is not known yet.
    await this.#requireRoom(await totalBytes([...segments.map(({ path }) => path), ...(audio?.paths ?? [])]))
    const copy = (): Promise<void> =>
      this.#runFfmpeg(playbackArguments({ format, segments, audio, keepsAllSound: declaredSegments(session).length > 1 }, draft))
    // Counts what a copy leaves out: three segments give 2, while one or none gives undefined and
    // so leads straight to the copy below.
    const droppedSegments = segments.length > 1 ? segments.length - 1 : undefined
    const encoder = droppedSegments && (format === 'mp4' ? STITCH_VIDEO_ENCODERS[process.platform] : 'libvpx')
    if (!encoder) {
      await copy()
      return { mode: 'copy', droppedSegments }
    }
    // Built outside the `try`: arguments that cannot be built end the export and do not lead to a
    // copy.
    const stitching = playbackArguments({ format, segments, audio, stitch: { encoder, size: session.videoCapture?.outputTarget } }, draft)
    try {
      await this.#runFfmpeg(stitching)
      return { mode: 'stitched', encoder, segments: segments.length, fps: PLAYBACK_VIDEO_FPS, gop: PLAYBACK_VIDEO_GOP }
    } catch (error) {
      // A playback is never made again, so one of the first segment alone is the last resort.
      if (error instanceof FfmpegError && error.isPassing) throw error
      // Writes over whatever the failed stitch left in the same draft.
      await copy()
      return { mode: 'copy', fallbackFrom: encoder, droppedSegments, fallbackReason: redactedExportReason(error, this.#root).slice(0, 512) }
    }
  }

  /** The playback is good without them, so their failure is only noted. */
  async #makeSourceTracks(audio: AudioInputs): Promise<SourceTracks> {
    const paths = [MICROPHONE_TRACK, SYSTEM_TRACK].map((file) => join(this.#root, file))
    const finished = (): Promise<boolean[]> => Promise.all(paths.map(isFinished))
    // One run makes both tracks, but only a missing one is moved into place; a finished one stays
    // untouched.
    const before = await finished()
    let status: SourceTracks['status'] = 'complete'
    if (before.includes(false)) {
      try {
        const drafts = await Promise.all(SOURCE_TRACK_ROLES.map(({ name }) => this.#makeDraft(name, 'm4a')))
        // Scales the WAV size by the bit rates: two files of 1,920,000 bytes, a minute each, need
        // 3,840,000 × 32,000 / 256,000 = 480,000 bytes.
        await this.#requireRoom(((await totalBytes(audio.paths)) * PLAYBACK_SOURCE_TRACK_BITRATE) / WAV_BITRATE)
        await this.#runFfmpeg(sourceTrackArguments(audio, drafts))
        for (const [index, path] of paths.entries()) if (!before[index]) await atomicMove(drafts[index]!, path)
      } catch {
        status = 'failed'
      }
    }
    // Asked again even after a failure, since one track may be there without the other.
    const [hasMicrophone, hasSystem] = await finished()
    return {
      status,
      alignment: 'playback-timeline',
      codec: 'aac',
      bitrate: PLAYBACK_SOURCE_TRACK_BITRATE,
      sampleRate: SAMPLE_RATE,
      channels: 1,
      ...(hasMicrophone && { microphoneFile: MICROPHONE_TRACK }),
      ...(hasSystem && { systemFile: SYSTEM_TRACK })
    }
  }

  #manifest(video: VideoRecord, sourceTracks: SourceTracks | undefined): SessionManifest {
    const { session, format, recovered, hasAudio, hasVideo } = this.#contents
    const manifest: SessionManifest = { ...session, compressedAudio: undefined }
    // Without a reason for a new entry, the `recovery` that came with the session stays as it is.
    if (recovered || !hasAudio || !hasVideo) {
      const audio = recovered ? 'rebuilt-from-journal' : hasAudio ? undefined : 'missing'
      manifest.recovery = { at: new Date().toISOString(), audio, video: hasVideo ? undefined : 'missing' }
    }
    // Only ever adds the mark; a record taken over from an earlier run keeps the one it has.
    if (this.#isDamaged) video = { ...video, damaged: true }
    manifest.playbackExport = { file: playbackFile(session, format), alignment: 'estimated', uncertainty: 'unknown', video }
    return { ...manifest, ...(sourceTracks && { sourceTracks }) }
  }

  async #runFfmpeg(args: string[]): Promise<void> {
    const { session, videoSegments } = this.#contents
    const videoBytes = await totalBytes(videoSegments.map(({ path }) => path))
    // The longer guess counts, and missing frames count as 0. An hour of sound, 57,600,000 frames,
    // allows 1,800 seconds plus `timeoutMs`.
    const mediaSeconds = Math.max(Number(session.audio?.frames) / SAMPLE_RATE || 0, videoBytes / VIDEO_BYTES_PER_SECOND)
    const { hasComplained } = await spawnFfmpeg(
      this.#settings.ffmpegPath,
      args,
      Math.ceil((mediaSeconds * 1000) / 2) + this.#settings.timeoutMs
    )
    this.#isDamaged ||= hasComplained
  }

  async #requireRoom(bytes: number): Promise<void> {
    // Free space that cannot be read counts as endless, so it does not stop the export.
    if ((await freeBytes(this.#root).catch(() => Infinity)) < bytes + DEFAULT_FREE_GUARD_BYTES) throw exportError(NO_ROOM)
  }

  /** An empty file, since FFmpeg would make one that everybody may read. */
  async #makeDraft(name: string, extension: string): Promise<string> {
    // Lies beside the output, so the move stays within one folder, and must keep a name that
    // `DRAFT` matches.
    const path = join(dirname(this.#output), `.${name}-${this.#token}.${extension}`)
    await withFile(path, 'w', async () => {})
    return path
  }

  async #removeDrafts(): Promise<void> {
    const folder = dirname(this.#output)
    // Takes the drafts of other runs as well, so two runs must not work in one folder at the same
    // time.
    for (const name of await readdir(folder)) if (DRAFT.test(name)) await rm(join(folder, name), { force: true })
  }
}
