import { EditorBrowser, type EditorPage } from '../e2e/support/editor-page.ts'
import { median } from './support/median.ts'

// What a key costs in the middle of a note of 100 KB, beside the bare editor framework with the same extensions. Counted is the
// processor time of the page's thread from the key to the drawn frame, which other programs on the machine hardly change.

const NOTE_BYTES = 100_000
const ROUNDS = 9
const SENTENCE = 'and they asked for a quote by friday '

const section = (number: number) => `## Call ${number}

They want to **grow from 40 to 120 seats** before the summer, if onboarding can be done in two weeks. The security review is the only open point, and their counsel has had the papers since Monday [1].

- One invoice for all three regions, in the currency of each
- Single sign-on, with a way to remove those who leave [2]

> We would rather pay more than explain another outage to the board.

${number % 10 === 0 ? '| Plan | Seats |\n| --- | --- |\n| Today | 40 |\n| Proposed | 120 |' : '- [ ] Draft the order form'}

`

const sections = Array.from({ length: Math.ceil(NOTE_BYTES / section(1).length) }, (_, index) => section(index))
const browser = await EditorBrowser.start()
const ours = await typistIn(await browser.open(sections.join('')))
const bare = await typistIn(await browser.open(sections.join(''), { bare: true }))

const times = { ours: [] as number[], bare: [] as number[] }
for (let round = 0; round < ROUNDS; round++) {
  times.ours.push(await ours())
  times.bare.push(await bare())
}
await browser.close()

const ratio = median(times.ours.map((time, round) => time / times.bare[round]!))
console.log(
  `A key in a note of 100 KB: ${median(times.ours).toFixed(1)} ms, in the bare framework ${median(times.bare).toFixed(1)} ms: ` +
    `ratio ${ratio.toFixed(2)} (aim: at most 1.3)`
)

/** Puts the caret into the middle of the note. Each call then types a sentence, and answers the milliseconds per key. */
async function typistIn(note: EditorPage): Promise<() => Promise<number>> {
  const session = await note.page.context().newCDPSession(note.page)
  await session.send('Performance.enable', { timeDomain: 'threadTicks' })
  const busySeconds = async () => (await session.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value

  async function typeSentence(): Promise<number> {
    const before = await busySeconds()
    for (const key of SENTENCE) {
      await note.page.keyboard.type(key)
      await note.nextFrame()
    }
    return (((await busySeconds()) - before) * 1000) / SENTENCE.length
  }

  await note.ada
    .locator('> p')
    .nth(sections.length >> 1)
    .click({ position: { x: 20, y: 10 } })
  // The first keys also pay for compiling.
  await typeSentence()
  if (!(await note.markdown()).includes(SENTENCE)) throw new Error('The keys did not reach the note.')
  return typeSentence
}
