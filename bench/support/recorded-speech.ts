import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { gunzipSync } from 'node:zlib'
import { AUDIO_SAMPLE_RATE_HZ } from '#packages/transcription-protocol/index.ts'

// People who speak: a man reads a book, and a woman prompts of a telephone system.

export interface Sentence {
  text: string
  samples: Int16Array
}

const BOOK = '/usr/share/pocketsphinx/test/data/librivox'
const PROMPTS = '/usr/share/asterisk/sounds/en_US_f_Allison'
const PROMPT_TEXTS = '/usr/share/doc/asterisk-core-sounds-en/core-sounds-en.txt.gz'
const PROMPT_COUNT = 20

export function readBook(): Sentence[] {
  const lines = readFileSync(`${BOOK}/transcription`, 'utf8').matchAll(/<s> (.*) <\/s> \((.*)\)/g)
  return [...lines].map(([, text = '', name]) => ({ text, samples: decode(`${BOOK}/${name}.wav`) }))
}

/** Whole sentences, and none with figures or signs, which are not written as they are spoken. */
export function readPrompts(): Sentence[] {
  const texts = gunzipSync(readFileSync(PROMPT_TEXTS)).toString()
  const lines = [...texts.matchAll(/^([\w-]+): ((?:[A-Za-z][a-z',.]* +){6,20}[a-z]+\.)$/gm)]
  return lines.slice(0, PROMPT_COUNT).map(([, name, text = '']) => ({ text, samples: decode(`${PROMPTS}/${name}.g722`) }))
}

function decode(file: string): Int16Array {
  const format = `-f s16le -ac 1 -ar ${AUDIO_SAMPLE_RATE_HZ}`.split(' ')
  return new Int16Array(Uint8Array.from(execFileSync('ffmpeg', ['-loglevel', 'error', '-i', file, ...format, '-'])).buffer)
}
