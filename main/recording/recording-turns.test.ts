/*
 * Tries RecordingTurns with a scripted recorder whose begin and end hang until the test releases
 * them, so that further requests can come while a start or stop is half done. ScriptedWork parks
 * both kinds of waiting in one queue, oldest first, and counts the recordings that are open. One
 * test plays every order of five steps and compares the outcome with the last wish; the others
 * follow withdrawn starts and the closing.
 */
import { expect, it } from 'vitest'
import { RecordingTurns } from './recording-turns.ts'

type Step = 'start' | 'stop' | 'goOn' | 'endByItself'

/** Plays a recorder whose starts and stops take until the next "goOn", and counts how many recordings it has open. */
class ScriptedWork {
  open = 0
  most = 0
  readonly log: string[] = []
  readonly #waiting: (() => void)[] = []
  readonly turns = new RecordingTurns<string, string>({
    begin: async (request, signal) => {
      this.most = Math.max(this.most, ++this.open)
      await this.#wait()
      // A withdrawn start has to close what it opened before it fails, or the count would stay at
      // one.
      if (signal.aborted) {
        this.open--
        throw new Error('Given up')
      }
      return request
    },
    began: (recording) => this.log.push(`began ${recording}`),
    end: async () => {
      await this.#wait()
      this.open--
    },
    ended: (recording) => this.log.push(`ended ${recording}`)
  })

  async goOn(): Promise<void> {
    this.#waiting.shift()?.()
    // One release can set off a chain: a start fails, the stop is over, the next start begins and
    // waits in turn. All of that has to happen before the next step.
    await settled()
  }

  async goOnToTheEnd(): Promise<void> {
    while (this.#waiting.length > 0) await this.goOn()
  }

  #wait(): Promise<void> {
    return new Promise((resolve) => this.#waiting.push(resolve))
  }
}

/** Everything that only waits for promises has happened. */
function settled(): Promise<void> {
  return new Promise((resolve) => setImmediate(resolve))
}

it('keeps to one recording and to the newest wish, in whatever order things happen', async () => {
  const steps: Step[] = ['start', 'stop', 'goOn', 'endByItself']
  let orders: Step[][] = [[]]
  // Four steps in five places give 4 × 4 × 4 × 4 × 4 = 1024 orders.
  for (let length = 1; length <= 5; length++) orders = orders.flatMap((order) => steps.map((step) => [...order, step]))

  const wrong: string[] = []
  await Promise.all(
    orders.map(async (order) => {
      const work = new ScriptedWork()
      const { turns } = work
      const answers: Promise<unknown>[] = []
      let isWanted = false
      for (const step of order) {
        // Many orders have starts that are refused or withdrawn. Their errors count as answers, so
        // they don't fail the test.
        if (step === 'start') answers.push(turns.start('it').catch((error: unknown) => error))
        else if (step === 'stop') answers.push(turns.stop())
        else if (step === 'goOn') await work.goOn()
        else if (turns.running) {
          // Nobody calls "end" for such a recording, so the count is lowered by hand.
          work.open--
          turns.endedByItself()
          isWanted = false
        }
        if (step === 'start' || step === 'stop') isWanted = step === 'start'
      }
      await work.goOnToTheEnd()
      await Promise.all(answers)

      const isRight = (turns.running !== undefined) === isWanted && work.open === Number(isWanted) && work.most <= 1
      if (!isRight) wrong.push(order.join(', '))
    })
  )
  expect(wrong).toEqual([])
})

it('gives up a start that is stopped, and one that waits for its turn', async () => {
  const work = new ScriptedWork()
  const { turns } = work
  const first = turns.start('first')
  const stopped = turns.stop()
  const second = turns.start('second')
  const stoppedAgain = turns.stop()
  const third = turns.start('third')

  await Promise.all([
    expect(first).rejects.toThrow('The recording was stopped before it had started'),
    expect(second).rejects.toThrow('The recording was stopped before it had started'),
    work.goOnToTheEnd()
  ])
  await Promise.all([stopped, stoppedAgain, third])
  // The first failed within "begin" and the second never got that far, so neither is logged as
  // begun or ended.
  expect(work.log).toEqual(['began third'])
})

it('starts nothing any more once it is closed', async () => {
  const work = new ScriptedWork()
  const start = work.turns.start('it')
  work.turns.close()
  await Promise.all([expect(start).rejects.toThrow('stopped before it had started'), work.goOnToTheEnd()])
  await expect(work.turns.start('another')).rejects.toThrow('The app is about to quit')
  expect(work.log).toEqual([])
})
