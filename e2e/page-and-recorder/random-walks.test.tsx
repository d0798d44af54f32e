import { screen } from '@testing-library/react'
import fc from 'fast-check'
import { expect, it, vi } from 'vitest'
import type { LocalNoteDraft } from '../../renderer/app/features/notes/drafts/local-note-draft.ts'
import { pass, PlayedComputer } from './played-computer.tsx'
import { microphone } from './scripted-microphone.ts'

vi.mock('#main/transcription/create-recording-provider.ts', () => import('./scripted-microphone.ts'))

const SECOND = 1000
const MINUTE = 60 * SECOND

/** A walk's number always makes the same steps. To look for more faults, name thousands of others. */
const [FIRST = 1, LAST = FIRST] = (process.env.KIROA_WALKS ?? '1-40').split('-').map(Number)

/** What can happen. The names are what a failing walk reports. */
type Steps = Record<string, (walk: Walk) => unknown>

const PRESSES: Steps = {
  'take notes of A': (walk) => walk.takeNotes('A'),
  'take notes of B': (walk) => walk.takeNotes('B'),
  'new note': (walk) => walk.newNote(),
  start: (walk) => walk.start(),
  stop: (walk) => walk.stop()
}
const SPEECH: Steps = {
  say: (walk) => walk.say()
}
const PAUSES: Steps = {
  '0.2 s': () => pass(200),
  '3 s': (walk) => walk.wait(3 * SECOND),
  '10 s': (walk) => walk.wait(10 * SECOND),
  '40 s': (walk) => walk.wait(40 * SECOND),
  // A recording without a word ends after a quarter of an hour.
  '2 min': async (walk) => {
    await walk.say()
    await walk.wait(2 * MINUTE)
  }
}
const TROUBLES: Steps = {
  offline: ({ computer }) => computer.setOnline(false),
  online: ({ computer }) => computer.setOnline(true),
  unplug: () => microphone.unplug(),
  'plug in': () => (microphone.isPluggedIn = true),
  'slow start': ({ computer }) => computer.delays.set('/start', 20 * SECOND),
  'slow new meeting': ({ computer }) => computer.delays.set('/_create_adhoc', 3 * SECOND),
  'slow saving': ({ computer }) => computer.delays.set('/_attach_text', 20 * SECOND),
  'slow end': ({ computer }) => computer.delays.set('/end', 20 * SECOND),
  'fast again': ({ computer }) => computer.delays.clear()
}
const ALL = { ...PRESSES, ...SPEECH, ...PAUSES, ...TROUBLES }

/** What happens while the app stands still is a list of its own. */
type Step = string | string[]

const event = fc.oneof(...[PRESSES, SPEECH, PAUSES, PAUSES, TROUBLES].map((steps) => fc.constantFrom(...Object.keys(steps))))
const standstill = fc.array(event, { minLength: 1, maxLength: 6, size: 'max' })
const step = fc.oneof({ arbitrary: event, weight: 12 }, { arbitrary: standstill, weight: 1 })
const steps = fc.array(step, { maxLength: 40, size: 'max' })

/** Somebody at the computer, who knows what each sentence was for. */
class Walk {
  readonly computer = new PlayedComputer()
  readonly faults: string[] = []
  #isStandingStill = false
  /** The meeting or new note on the page. */
  #page: string | undefined
  /** That of the last press, until its Stop. */
  #wanted: string | undefined
  /** Whether the microphone was there since. */
  #hadMicrophone = false
  readonly #notes: Record<string, LocalNoteDraft | null> = {}
  #sentenceCount = 0
  /** What was heard for each. */
  readonly #heard: Record<string, string[]> = {}

  async play(steps: Step[]): Promise<void> {
    for (const step of steps) {
      if (typeof step === 'string') await ALL[step]!(this)
      else {
        await this.#plugIn()
        this.#isStandingStill = true
        await this.computer.standStill(() => this.play(step))
        this.#isStandingStill = false
      }
    }
  }

  async takeNotes(meeting: string): Promise<void> {
    this.#want(meeting)
    await this.computer.pressTakeNotes(meeting)
  }

  async newNote(): Promise<void> {
    const note = `new note ${Object.keys(this.#notes).length + 1}`
    this.#want(note)
    await this.computer.pressNewNote()
    this.#notes[note] = this.computer.openDraft
  }

  /** The button on the open page, if there is one. */
  async start(): Promise<void> {
    if (!this.#page || this.#wanted) return
    const isNew = this.computer.path.includes('new-note')
    if (isNew && !screen.queryByRole('button', { name: 'Start meeting' })) return
    this.#want(this.#page)
    await (isNew ? this.computer.pressStartMeeting() : this.computer.press('start'))
  }

  async stop(): Promise<void> {
    if (!this.#wanted) return
    this.#wanted = undefined
    await this.computer.press('stop')
  }

  async say(): Promise<void> {
    // What is said right after a Stop may still be heard.
    if (!this.#wanted) await pass(2 * SECOND)
    // Whether this is heard is luck: the app would have closed the microphone if it didn't stand still.
    if (this.#isStandingStill && this.#wanted && microphone.isOpen && !microphone.isInUse) return
    const text = `${++this.#sentenceCount} for ${this.#wanted ?? 'nobody'}`
    if (this.#wanted && microphone.isOpen && microphone.isPluggedIn) (this.#heard[this.#wanted] ??= []).push(text)
    microphone.say(text)
    await pass(700)
  }

  async wait(ms: number): Promise<void> {
    if (ms > 10 * SECOND) await this.#plugIn()
    const { isPluggedIn } = microphone
    await pass(ms)
    if (this.#isStandingStill) return
    this.#hadMicrophone ||= microphone.isOpen && isPluggedIn
    if (microphone.isOpen && !this.#wanted) this.faults.push('The microphone is open, though nobody wants it')
    // One that has failed just as it began is tried again after a quarter of a minute.
    if (!microphone.isOpen && this.#wanted && isPluggedIn && ms > 15 * SECOND) this.faults.push(`${this.#wanted} is not heard`)
  }

  /** All is well again: what is wanted is recorded, each sentence stands where it belongs, and nothing is left open. */
  async end(): Promise<void> {
    const { computer, faults } = this
    computer.delays.clear()
    microphone.isPluggedIn = true
    computer.setOnline(true)
    await this.wait(2 * MINUTE)
    await this.say()
    await this.stop()
    await this.wait(5 * MINUTE)
    for (const meeting of computer.openSessions) faults.push(`The session of ${meeting} is left open`)
    if (computer.waitsFor) faults.push(`Something still waits for "${computer.waitsFor}"`)
    const idOf = (meeting: string) => this.#notes[meeting]?.getSnapshot().meetingId ?? meeting
    const list = (sentences: Record<string, string[]>) =>
      Object.entries(sentences).map(([meeting, texts]) => `${idOf(meeting)}: ${texts.toSorted().join(', ')}`)
    const [written, heard] = [computer.transcripts, this.#heard].map((sentences) => list(sentences).toSorted().join('; '))
    if (written !== heard) faults.push(`Written down is [${written}] in place of [${heard}]`)
  }

  /** Notes that begin without a microphone wait for one no longer than two minutes. */
  async #plugIn(): Promise<void> {
    if (this.#hadMicrophone || microphone.isPluggedIn) return
    microphone.isPluggedIn = true
    await pass(3 * SECOND)
  }

  #want(meeting: string): void {
    this.#page = this.#wanted = meeting
    this.#hadMicrophone = false
  }
}

async function faultsAfter(steps: Step[]): Promise<string[]> {
  const walk = new Walk()
  try {
    await walk.computer.openPage()
    await walk.play(steps)
    await walk.end()
  } finally {
    await walk.computer.end()
  }
  return walk.faults
}

it.each<[string, Step[]]>([
  ['a microphone was away for minutes, in notes begun offline', ['offline', 'take notes of A', '3 s', 'unplug', '2 min', '2 min']],
  ['Stop was pressed while the app stood still', ['take notes of A', ['stop', 'say']]],
  ['the app stood still again right after a Stop', ['take notes of A', ['stop'], ['say', 'take notes of B', 'say']]],
  ['a meeting began and ended while the app stood still', ['take notes of A', ['take notes of B', 'say', 'stop']]],
  ['another meeting was pressed just as a recording began', ['take notes of A', 'stop', ['start'], 'take notes of B']],
  ['a meeting that was still starting was pressed again', ['slow start', 'take notes of A', ['take notes of B', 'take notes of A']]],
  ['a press was taken back while the app stood still', ['take notes of A', ['take notes of B', 'take notes of A', 'take notes of B']]],
  [
    'a microphone was unplugged while its recording gave way to a new note',
    ['take notes of A', ['say', 'new note'], 'unplug', 'offline', 'say', 'take notes of A']
  ],
  [
    'a new note gave way at once to the meeting that was stopped before it',
    [['take notes of A'], ['0.2 s'], 'stop', 'new note', 'take notes of A']
  ],
  ['a new note gave way to a meeting just as it began', ['take notes of A', ['0.2 s'], 'stop', 'new note', 'take notes of B']],
  ['a meeting was stopped and pressed again just as it began', [['take notes of A'], ['new note', 'take notes of A']]],
  [
    'a microphone was unplugged while the app stood still, in notes begun offline',
    ['offline', 'take notes of A', ['say', 'unplug', '10 s']]
  ],
  ['a new note lost its microphone before the app heard of it', ['take notes of A', ['new note', 'offline', 'say', 'unplug']]],
  [
    'a new note was stopped and started again while its meeting was made after an outage',
    ['offline', 'slow new meeting', 'new note', 'online', '0.2 s', 'stop', 'start']
  ]
])('has each sentence in its own meeting after %s', async (_, steps) => {
  expect(await faultsAfter(steps)).toEqual([])
})

it.each(Array.from({ length: LAST - FIRST + 1 }, (_, index) => FIRST + index))(
  'has each sentence in its own meeting after walk %i',
  async (seed) => {
    const isFaultless = fc.asyncProperty(steps, async (steps) => {
      expect(await faultsAfter(steps)).toEqual([])
    })
    await fc.assert(isFaultless, { seed, numRuns: 1, unbiased: true })
  },
  10 * MINUTE
)
