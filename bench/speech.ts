/*
 * Plays recorded sentences through the backend's own cutter and recogniser and compares the words
 * read with the known text. Every sentence is padded with silence, changed to suit the condition,
 * cut into utterances and recognised; errorRate adds up the errors over all sentences. That is
 * repeated for both efforts, both speakers and every condition.
 */
import { AUDIO_SAMPLE_RATE_HZ } from '#packages/transcription-protocol/index.ts'
import { Recogniser } from '../backend/gateway/recogniser.ts'
import { wordErrors } from '../backend/gateway/test-support/word-errors.ts'
import { UtteranceCutter } from '../backend/gateway/utterance-cutter.ts'
import { readBook, readPrompts, type Sentence } from './support/recorded-speech.ts'

// How many words the development backend gets wrong when people speak: as recorded, over a noise, and far from the microphone.

const conditions: Record<string, (samples: Int16Array) => Int16Array> = {
  // A tenth of the loudness is 20 dB less, and a sixteenth about 24 dB. Each change gets the sound
  // already padded, so the noise fills the silence too.
  clean: (samples) => samples,
  'noise 20 dB below': (samples) => withNoise(samples, loudnessOf(samples) / 10),
  '24 dB quieter': (samples) => samples.map((sample) => Math.round(sample / 16))
}

/** With a second of silence on either side. */
function padded(samples: Int16Array): Int16Array {
  const sound = new Int16Array(samples.length + 2 * AUDIO_SAMPLE_RATE_HZ)
  sound.set(samples, AUDIO_SAMPLE_RATE_HZ)
  return sound
}

function loudnessOf(samples: Int16Array): number {
  // The root mean square: samples of 3 and -4 give about 3.5.
  return Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length)
}

/** A hiss that is the same in every run. */
function withNoise(samples: Int16Array, loudness: number): Int16Array {
  let seed = 1
  return samples.map((sample) => {
    seed = (seed * 48_271) % 0x7fff_ffff
    // Even noise between -0.5 and 0.5 has a root mean square of 1/√12, so the factor brings it to
    // the loudness asked for: 100 gives values between about -173 and 173.
    const noise = (seed / 0x7fff_ffff - 0.5) * Math.sqrt(12) * loudness
    // Without the limits an Int16Array would wrap around: 32,800 would become -32,736, a loud
    // click.
    return Math.max(-32_768, Math.min(32_767, sample + noise))
  })
}

async function errorRate(recogniser: Recogniser, sentences: Sentence[], change: (samples: Int16Array) => Int16Array): Promise<number> {
  const cutter = new UtteranceCutter(0)
  const total = { errors: 0, words: 0 }
  for (const { text, samples } of sentences) {
    const read: string[] = []
    // end hands out what the cutter still holds, so that no sentence runs into the next.
    for (const utterance of [...cutter.push(change(padded(samples))), ...cutter.end()]) {
      for (const word of await recogniser.recognise(utterance.samples, new AbortController().signal)) read.push(word.text)
    }
    const { errors, words } = wordErrors(read.join(' '), text)
    total.errors += errors
    total.words += words
  }
  return total.errors / total.words
}

const speakers = { 'a man reads a book': readBook(), 'a woman speaks prompts': readPrompts() }
console.log('Word error rate of the development backend on human speech')
for (const [effort, use] of [
  ['careful', 'finals'],
  ['quick', 'drafts']
] as const) {
  for (const [speaker, sentences] of Object.entries(speakers)) {
    const rates = Object.entries(conditions).map(async ([condition, change]) => {
      // The conditions run at the same time, each with its own recogniser, which is closed even if
      // recognising fails.
      const recogniser = new Recogniser(effort)
      const rate = await errorRate(recogniser, sentences, change).finally(() => recogniser.close())
      return `${condition} ${(rate * 100).toFixed(0)} %`
    })
    console.log(`  ${use}, ${speaker}: ${(await Promise.all(rates)).join(', ')}`)
  }
}
