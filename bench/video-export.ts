/*
 * Records a small unfinished session, then blows it up to four hours by replacing its journal and
 * lengthening its sound files. The export runs on that folder with a shell script as FFmpeg, so
 * the time and pauses are those of the app's own preparation. The session is read back before
 * anything is printed, to prove that all the sound was taken over.
 */
import { createWriteStream, mkdtempSync, rmSync, statSync, truncateSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { pipeline } from 'node:stream/promises'
import { exportMeetingPlayback } from '#main/media/export/playback-export.ts'
import { AUDIO_JOURNAL, type JournalLine } from '#main/media/session/audio-journal.ts'
import { readSession } from '#main/media/session/session-folder.ts'
import { WAV_FILES, WAV_HEADER_BYTES } from '#main/media/session/wav.ts'
import { clockAt, recordSession } from '#main/media/test-support/recorded-session.ts'

// How long the main process stands still while it prepares the worst kind of session for its export: four hours long, left by a
// killed app, with the sound's capture started anew every half hour. A program that does nothing stands in FFmpeg's place.

const PACKET_SECONDS = 0.02
/**
 * 320 frames a packet, and 720,000 packets in all.
 */
const PACKET_FRAMES = 16_000 * PACKET_SECONDS
const PACKETS = (4 * 3600) / PACKET_SECONDS

/**
 * Yields line by line, so that the journal never has to be in memory as a whole.
 */
function* journalText(): Generator<string> {
  for (let sequence = 0; sequence < PACKETS; sequence++) {
    // Eight captures of 90,000 packets, half an hour each.
    const epoch = Math.floor((sequence * 8) / PACKETS)
    // Every new capture comes one second late: packet 90,000 starts at 1801 s, not 1800. The
    // sample count runs on without that gap.
    const start = sequence * PACKET_SECONDS + epoch
    const line: JournalLine = {
      sequence,
      epoch,
      sample_start: sequence * PACKET_FRAMES,
      frame_count: PACKET_FRAMES,
      channels: 2,
      sample_rate: 16_000,
      arrival_monotonic_ns: clockAt(start + PACKET_SECONDS),
      estimated_start_monotonic_ns: clockAt(start),
      clock: 'main_monotonic_ns',
      uncertainty: 'unknown'
    }
    yield `${JSON.stringify(line)}\n`
  }
}

const folder = mkdtempSync(join(tmpdir(), 'bench-video-export-'))
try {
  const root = await recordSession(folder, { isUnfinished: true })
  const journal = join(root, 'raw', AUDIO_JOURNAL)
  await pipeline(journalText, createWriteStream(journal))
  // Lengthening a file this way fills it with zeros, which are silence. At two bytes a frame that
  // is 460,800,000 bytes after the header.
  for (const name of WAV_FILES) truncateSync(join(root, 'raw', name), WAV_HEADER_BYTES + PACKETS * PACKET_FRAMES * 2)
  const ffmpegPath = join(folder, 'ffmpeg')
  // Writes a word into each file under "processed" that its arguments name, so that the export
  // finds its results. It must be executable to be started.
  writeFileSync(ffmpegPath, '#!/bin/sh\nfor word; do case "$word" in */processed/*) echo made > "$word";; esac; done', { mode: 0o755 })

  const pauses = monitorEventLoopDelay({ resolution: 1 })
  // Read only now, so that writing the journal counts neither as time nor as added memory.
  const [startedAt, memoryBefore] = [performance.now(), process.memoryUsage.rss()]
  pauses.enable()
  await exportMeetingPlayback(root, { ffmpegPath })
  pauses.disable()
  const seconds = (performance.now() - startedAt) / 1000
  // An export that gave up early would look fast. All 230,400,000 frames must be there.
  if ((await readSession(root))?.audio?.frames !== PACKETS * PACKET_FRAMES) throw new Error('Some of the sound was not salvaged')
  const megabytes = (bytes: number): string => `${Math.round(bytes / 1e6)} MB`
  console.log(
    `Preparing four hours for export, with a journal of ${megabytes(statSync(journal).size)}: longest pause ${(pauses.max / 1e6).toFixed(1)} ms (aim: under 50 ms); ` +
      `${seconds.toFixed(1)} s in all, ${megabytes(Math.max(0, process.memoryUsage.rss() - memoryBefore))} more memory`
  )
} finally {
  rmSync(folder, { recursive: true })
}
