/*
 * Works out where each stretch of recorded sound belongs in the playback when capture was started
 * more than once. The journal is read line by line into a tally and into groups, one for each run
 * of packets with the same epoch. The totals are then held against both WAV files and the
 * manifest, and only after they agree are the groups given their places, in order, from the clock
 * anchors.
 */
import { join } from 'node:path'
import { isDeepStrictEqual } from 'node:util'
import { SAMPLE_RATE } from '../../core/sound/pcm16.ts'
import { AUDIO_JOURNAL, parseJournalEntry, readJournal } from '../session/audio-journal.ts'
import { AudioTally } from '../session/audio-tally.ts'
import { errorCode } from '../session/disk.ts'
import { clockNs, NS_PER_SECOND } from '../session/monotonic-clock.ts'
import type { SessionManifest } from '../session/session-folder.ts'
import { readWavBounds, WAV_FILES } from '../session/wav.ts'
import { exportError } from './export-error.ts'

/** The sound from one start of capture: where it lies in the WAV files, and where it belongs in the playback. */
export interface EpochGroup {
  epoch: number
  startSample: number
  /**
   * Exclusive: the frame count reached after the group's last packet.
   */
  endSample: number
  targetStartSample: number
}

export interface RecoveryTimeline {
  groups: EpochGroup[]
  /**
   * Recorded frames without the gaps, so the playback can be longer: 10 s of sound and 1 s more at
   * 12.5 s make 11 s here, but end at 13.5 s.
   */
  frames: number
  audioStart: bigint
}

const NO_JOURNAL = 'multi-epoch recovery requires a valid timing journal'

/** Finds the gaps in sound whose capture was started more than once. Fails when journal, files and manifest do not agree. */
export async function readRecoveryTimeline(folder: string, { audio = {} }: SessionManifest): Promise<RecoveryTimeline> {
  const { tally, groups } = await readGroups(join(folder, AUDIO_JOURNAL)).catch((cause: unknown) => {
    // A failure with a system error code, such as an absent file, is told as a missing journal;
    // complaints about a line pass unchanged.
    throw errorCode(cause) ? exportError(NO_JOURNAL, { cause }) : cause
  })
  const bounds = await Promise.all(WAV_FILES.map((name) => readWavBounds(join(folder, name))))
  const { frames, segments, epochs } = tally.metadata()
  const [first] = groups
  if (!first) throw exportError('timing journal contains no audio frames')
  if (bounds.some((wav) => wav.frames !== frames)) throw exportError('timing journal exceeds or disagrees with WAV bounds')
  if (audio.frames !== undefined && audio.frames !== frames) throw exportError('timing journal disagrees with audio metadata')
  if (audio.firstEstimatedStartMonotonicNs !== undefined && clockNs(audio.firstEstimatedStartMonotonicNs) !== tally.firstEstimated)
    throw exportError('timing journal disagrees with audio anchor metadata')
  // Unlike the frame count and the anchor, which may be absent from the manifest, segments and
  // epochs are compared even when it lacks them.
  if (!isDeepStrictEqual(audio.segments, segments)) throw exportError('audio segment metadata is inconsistent')
  if (first.startSample !== 0) throw exportError('timing journal does not start at sample zero')
  if (!isDeepStrictEqual(audio.epochs, epochs)) throw exportError('timing journal disagrees with audio epoch metadata')
  place(groups, tally)
  return { groups, frames, audioStart: tally.startOf(first.epoch) }
}

async function readGroups(journal: string): Promise<{ tally: AudioTally; groups: EpochGroup[] }> {
  const tally = new AudioTally()
  const groups: EpochGroup[] = []
  // A line that cannot be read is told of first, wherever it stands.
  let disorder: string | undefined
  for await (const lines of readJournal(journal)) {
    for (const { text, number } of lines) {
      const entry = parseJournalEntry(text)
      if (!entry) throw exportError(`invalid timing journal at line ${number}`)
      if (entry === 'invalid-anchor') throw exportError(`invalid timing anchor at line ${number}`)
      const { sequence, epoch, sample_start, frame_count } = entry.fields
      // Both order checks compare the entry with the tally as it stood before, so they must come
      // ahead of the add.
      if (tally.packets === 0 ? sequence !== 0 : !tally.isNext(entry)) disorder ??= 'timing journal sample offsets are inconsistent'
      if (epoch < tally.lastEpoch) disorder ??= 'timing journal epoch groups are not contiguous'
      tally.add(entry)
      // An entry without frames counts in the tally but opens no group, so no group is empty.
      if (frame_count === 0) continue
      const last = groups.at(-1)
      if (last?.epoch === epoch) last.endSample = tally.frames
      else groups.push({ epoch, startSample: sample_start, endSample: tally.frames, targetStartSample: 0 })
    }
  }
  if (tally.packets === 0) throw exportError(NO_JOURNAL)
  if (disorder) throw exportError(disorder)
  return { tally, groups }
}

function place(groups: EpochGroup[], tally: AudioTally): void {
  const anchor = tally.startOf(groups[0]!.epoch)
  let end = 0
  for (const group of groups) {
    // Nanoseconds times the sample rate can outgrow a safe integer, hence BigInt; half a second's
    // worth of nanoseconds is added to round to the nearest sample.
    const target = Number(((tally.startOf(group.epoch) - anchor) * BigInt(SAMPLE_RATE) + NS_PER_SECOND / 2n) / NS_PER_SECOND)
    // Packets come late, and a sound card's clock runs off: after a quick restart the new sound may seem to begin within the old.
    const leeway = SAMPLE_RATE / 2 + group.startSample / 1000
    if (!Number.isSafeInteger(target) || target < end - leeway) throw exportError('timing anchors overlap or cannot define an audio gap')
    // A start within the leeway is pushed to the end of the sound before it, so groups never
    // overlap; a later start leaves a gap.
    group.targetStartSample = Math.max(target, end)
    end = group.targetStartSample + group.endSample - group.startSample
  }
}
