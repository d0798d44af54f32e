import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { gunzipSync } from 'node:zlib'
import { AUDIO_SAMPLE_RATE_HZ } from '#packages/transcription-protocol/index.ts'
import { Recogniser } from '../backend/gateway/recogniser.ts'
import { wordErrors } from '../backend/gateway/test-support/word-errors.ts'
import { UtteranceCutter } from '../backend/gateway/utterance-cutter.ts'

// How many words the development backend gets wrong when people speak: as recorded, over a noise, and far from the microphone.

interface Sentence {
  text: string
  samples: Int16Array
}

const BOOK = '/usr/share/pocketsphinx/test/data/librivox'
const PROMPTS = '/usr/share/asterisk/sounds/en_US_f_Allison'
const PROMPT_TEXTS = '/usr/share/doc/asterisk-core-sounds-en/core-sounds-en.txt.gz'
const PROMPT_COUNT = 20

const conditions: Record<string, (samples: Int16Array) => Int16Array> = {
  clean: (samples) => samples,
  'noise 20 dB below': (samples) => withNoise(samples, loudnessOf(samples) / 10),
  '24 dB quieter': (samples) => samples.map((sample) => Math.round(sample / 16))
}

function readBook(): Sentence[] {
  const lines = readFileSync(`${BOOK}/transcription`, 'utf8').matchAll(/<s> (.*) <\/s> \((.*)\)/g)
  return [...lines].map(([, text = '', name]) => ({ text, samples: decode(`${BOOK}/${name}.wav`) }))
}

/** Whole sentences, and none with figures or signs, which are not written as they are spoken. */
function readPrompts(): Sentence[] {
  const texts = gunzipSync(readFileSync(PROMPT_TEXTS)).toString()
  const lines = [...texts.matchAll(/^([\w-]+): ((?:[A-Za-z][a-z',.]* +){6,20}[a-z]+\.)$/gm)]
  return lines.slice(0, PROMPT_COUNT).map(([, name, text = '']) => ({ text, samples: decode(`${PROMPTS}/${name}.g722`) }))
}

/** A sound file's samples, with a second of silence on either side. */
function decode(file: string): Int16Array {
  const format = `-af adelay=1000,apad=pad_dur=1 -f s16le -ac 1 -ar ${AUDIO_SAMPLE_RATE_HZ}`.split(' ')
  return new Int16Array(Uint8Array.from(execFileSync('ffmpeg', ['-loglevel', 'error', '-i', file, ...format, '-'])).buffer)
}

function loudnessOf(samples: Int16Array): number {
  return Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length)
}

/** A hiss that is the same in every run. */
function withNoise(samples: Int16Array, loudness: number): Int16Array {
  let seed = 1
  return samples.map((sample) => {
    seed = (seed * 48_271) % 0x7fff_ffff
    const noise = (seed / 0x7fff_ffff - 0.5) * Math.sqrt(12) * loudness
    return Math.max(-32_768, Math.min(32_767, sample + noise))
  })
}

async function errorRate(recogniser: Recogniser, sentences: Sentence[], change: (samples: Int16Array) => Int16Array): Promise<number> {
  const cutter = new UtteranceCutter(0)
  const total = { errors: 0, words: 0 }
  for (const { text, samples } of sentences) {
    const read: string[] = []
    for (const utterance of [...cutter.push(change(samples)), ...cutter.end()]) {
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
      const recogniser = new Recogniser(effort)
      const rate = await errorRate(recogniser, sentences, change).finally(() => recogniser.close())
      return `${condition} ${(rate * 100).toFixed(0)} %`
    })
    console.log(`  ${use}, ${speaker}: ${(await Promise.all(rates)).join(', ')}`)
  }
}
