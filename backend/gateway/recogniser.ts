import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import type { Writable } from 'node:stream'
import { parseWords, type Word } from './parse-words.ts'

const MODEL = '/usr/share/pocketsphinx/model/en-us'
/** It hears these in "shift", "deck" or "fact", and a customer would read them in the summary. */
const SWEAR_WORDS = [
  '(bull|dip|horse)?shit|(mother)?fuck|(god)?damn|(son-of-a-)?bitch|bastard|asshole|arsehole|cunt|piss|whore|nigger|faggot',
  '((chink|cock|cocksucker|coon|crap|dick|dickhead|dyke|fag|homo|prick|retard|slut|tit)s?|ass|asses|crappy|cum|pussy|retarded|slutty)[ (]'
].join('|')
const ARGUMENTS = [
  `-hmm ${MODEL}/en-us -lm ${MODEL}/en-us.lm.bin -dict decent.dict`,
  '-adcin yes -cepdir . -cepext .raw -ctl /dev/stdin -hypseg /dev/stdout -logfn /dev/null',
  // Cut out silence would move the times of the words behind it.
  '-remove_silence no -remove_noise yes'
]

const EFFORTS = {
  careful: '-topn 8 -maxhmmpf 3000 -maxwpf 10',
  /** Goes through the sound once instead of three times, and mistakes more words. */
  quick: '-topn 2 -maxhmmpf 3000 -maxwpf 5 -fwdflat no -bestpath no'
}

interface Program {
  /** Where it looks for the sound. */
  folder: string
  input: Writable
  lines: AsyncIterator<string>
  /** Resolves to what it complained of. */
  ended: Promise<string>
}

/**
 * Turns speech into words, one piece after the other. The program that does it takes a while to load its model, so it is started
 * when it is first needed and then kept.
 */
export class Recogniser {
  readonly #effort: keyof typeof EFFORTS
  #program: Program | undefined
  #lastTurn: Promise<unknown> = Promise.resolve()

  constructor(effort: keyof typeof EFFORTS) {
    this.#effort = effort
  }

  /** Resolves once it listens. */
  async prepare(): Promise<void> {
    if (!this.#program) await this.recognise(new Int16Array(0), new AbortController().signal)
  }

  /** Answers with the words in the samples of one track; with none if they are no longer wanted when their turn comes. */
  recognise(samples: Int16Array, signal: AbortSignal): Promise<Word[]> {
    const turn = this.#lastTurn.then(() => (signal.aborted ? [] : this.#ask(samples)))
    this.#lastTurn = turn.catch(() => {})
    return turn
  }

  /** Ends the program, after what it was asked before. The next request starts another. */
  async close(): Promise<void> {
    const program = this.#program
    this.#program = undefined
    program?.input.end()
    await program?.ended
  }

  async #ask(samples: Int16Array): Promise<Word[]> {
    const { folder, input, lines, ended } = (this.#program ??= startProgram(this.#effort))
    await writeFile(join(folder, 'speech.raw'), samples)
    input.write('speech\n')
    const line = await lines.next()
    if (!line.done) return parseWords(line.value)
    this.#program = undefined
    input.end()
    throw new Error(`The speech recogniser doesn't run. Are pocketsphinx and pocketsphinx-en-us installed? ${await ended}`)
  }
}

function startProgram(effort: keyof typeof EFFORTS): Program {
  const folder = mkdtempSync(join(tmpdir(), 'kiroa-speech-'))
  const makeDictionary = `grep -vE '^(${SWEAR_WORDS})' ${MODEL}/cmudict-en-us.dict >decent.dict`
  // The recogniser opens its input and output by their names, which works with the pipes of a shell but not with those of Node.
  const recognise = `cat | pocketsphinx_batch ${ARGUMENTS.join(' ')} ${EFFORTS[effort]} | cat`
  const program = spawn('sh', ['-c', `${makeDictionary}; ${recognise}`], {
    cwd: folder,
    // In a group of its own it goes on listening after a Ctrl+C, until the last words are written down.
    detached: true
  })
  let complaints = ''
  program.stderr.on('data', (data) => (complaints += data))
  program.on('error', (error) => (complaints += error.message))
  // A broken pipe shows in the output too, which ends.
  program.stdin.on('error', () => {})
  const ended = new Promise<string>((resolve) => {
    program.once('close', () => {
      rmSync(folder, { recursive: true, force: true })
      resolve(complaints.trim())
    })
  })
  return { folder, input: program.stdin, lines: createInterface({ input: program.stdout })[Symbol.asyncIterator](), ended }
}
