/*
 * Writes a small capture folder holding two stretches of sound, has the recovery timeline read it
 * back, and checks where the second stretch lands. One tally writes the journal lines, the WAV
 * lengths and the manifest's audio metadata, so the three agree and the anchors alone decide the
 * outcome.
 */
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { SAMPLE_RATE } from '../../core/sound/pcm16.ts'
import { AUDIO_JOURNAL, parseJournalEntry, type JournalEntry } from '../session/audio-journal.ts'
import { AudioTally } from '../session/audio-tally.ts'
import { WAV_FILES, writeWavHeader } from '../session/wav.ts'
import { clockAt } from '../test-support/recorded-session.ts'
import { temporaryFolder } from '../test-support/temporary-folder.ts'
import { readRecoveryTimeline } from './recovery-timeline.ts'

/** Where a second stretch of sound is put that seems to begin at some time. The WAV files are holes, and take no room. */
async function placeAfter(firstSeconds: number, secondBegins: number): Promise<number> {
  const folder = temporaryFolder()
  const tally = new AudioTally()
  const lines = [
    [0, firstSeconds],
    [secondBegins, 1]
  ].map(([begins = 0, seconds = 0], epoch) => {
    const line = JSON.stringify({
      ...{ sequence: epoch, epoch, sample_start: tally.frames, frame_count: seconds * SAMPLE_RATE, channels: 2, sample_rate: SAMPLE_RATE },
      ...{ arrival_monotonic_ns: clockAt(begins + seconds), estimated_start_monotonic_ns: clockAt(begins) }
    })
    // Must run before the next line is built, whose sample_start is the frame count so far.
    tally.add(parseJournalEntry(line) as JournalEntry)
    return line
  })
  await writeFile(join(folder, AUDIO_JOURNAL), lines.join('\n'))
  for (const name of WAV_FILES) {
    await writeFile(join(folder, name), '')
    await writeWavHeader(join(folder, name), tally.frames)
  }
  return (await readRecoveryTimeline(folder, { audio: tally.metadata() })).groups[1]!.targetStartSample / SAMPLE_RATE
}

it('forgives an overlap of half a second and a thousandth of the sound before it, and no more', async () => {
  // After 10 s the leeway is 0.5 + 0.01 s, so 9.5 passes the limit of 9.49 and is moved to 10.
  // After 7200 s it is 7.7 s, so 7192.4 passes and 7192.2 does not.
  expect([await placeAfter(10, 12.5), await placeAfter(10, 9.5), await placeAfter(7200, 7192.4)]).toEqual([12.5, 10, 7200])
  await expect(placeAfter(10, 9)).rejects.toThrow('timing anchors overlap')
  await expect(placeAfter(7200, 7192.2)).rejects.toThrow('timing anchors overlap')
})
