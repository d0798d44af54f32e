import { constants, copyFile, rename, rm, type FileHandle } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { BYTES_PER_SAMPLE, SAMPLE_RATE } from '../../core/sound/pcm16.ts'
import { AUDIO_JOURNAL, parseJournalEntry, readJournal, type JournalEntry } from '../session/audio-journal.ts'
import { AudioTally, type AudioMetadata } from '../session/audio-tally.ts'
import { capturedBytes, errorCode, withFile } from '../session/disk.ts'
import { ownWavDataBytes, WAV_FILES, writeWavHeader } from '../session/wav.ts'

/** A crash leaves a packet or two without their lines. Whatever is more than this is sound that somebody may want back. */
const MOST_FRAMES_CUT = SAMPLE_RATE

/**
 * Repairs the sound of a session that was not finished: the journal is kept as far as it makes sense and both WAV files cover
 * it, and their headers are made to say so. Nothing when there is nothing to save, and then no file is changed. Of more than `mostFrames`
 * the end is cut off.
 */
export async function salvageAudio(folder: string, mostFrames = Infinity): Promise<AudioMetadata | undefined> {
  const journal = join(folder, AUDIO_JOURNAL)
  const wavs = WAV_FILES.map((name) => join(folder, name))
  const [micBytes, systemBytes] = await Promise.all(wavs.map(ownWavDataBytes))
  if (micBytes === undefined || systemBytes === undefined || (await capturedBytes(journal)) === 0) return undefined
  const wavFrames = Math.min(mostFrames, Math.floor(Math.min(micBytes, systemBytes) / BYTES_PER_SAMPLE))

  const draft = `${journal}.${process.pid}-${Date.now()}.tmp`
  try {
    const tally = await withFile(draft, 'w', (file) => copySoundPart(journal, file, wavFrames))
    if (tally.frames === 0) return undefined
    const keepsRest = tally.frames < mostFrames && Math.max(micBytes, systemBytes) / BYTES_PER_SAMPLE - tally.frames > MOST_FRAMES_CUT
    if (keepsRest) await keepOnce(journal)
    await rename(draft, journal)
    for (const wav of wavs) await writeWavHeader(wav, tally.frames, { keepsRest })
    return tally.metadata({ folder: basename(folder) === 'raw' ? 'raw' : '' })
  } finally {
    await rm(draft, { force: true })
  }
}

async function copySoundPart(journal: string, copy: FileHandle, wavFrames: number): Promise<AudioTally> {
  const [walked, kept] = [new AudioTally(), new AudioTally()]
  /** Entries without frames are kept only when sound follows them. */
  const undecided: JournalEntry[] = []
  for await (const lines of readJournal(journal)) {
    let text = ''
    const goesOn = lines.every((line) => {
      const entry = parseJournalEntry(line.text)
      if (typeof entry !== 'object' || !walked.isNext(entry)) return false
      const { fields } = entry
      if (fields.epoch < walked.lastEpoch || fields.sample_start >= wavFrames) return false
      fields.frame_count = Math.min(fields.frame_count, wavFrames - fields.sample_start)
      walked.add(entry)
      undecided.push(entry)
      for (const sound of fields.frame_count > 0 ? undecided.splice(0) : []) {
        kept.add(sound)
        text += `${JSON.stringify(sound.fields)}\n`
      }
      return true
    })
    await copy.appendFile(text)
    if (!goesOn) break
  }
  return kept
}

/** A second salvage finds the short journal, which must not take the place of the one that was kept. */
async function keepOnce(journal: string): Promise<void> {
  try {
    await copyFile(journal, `${journal}.damaged`, constants.COPYFILE_EXCL)
  } catch (error) {
    if (errorCode(error) !== 'EEXIST') throw error
  }
}
