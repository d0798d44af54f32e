/* oxlint-disable vitest/valid-expect -- the second argument names the cuts of the round that failed */
import { expect, test } from 'vitest'
import { getToolName, isToolUIPart } from '#packages/chat-core/index.ts'
import type { Assistant } from './assistant-turn.ts'
import type { Trouble } from './chat-trouble.ts'
import { lines, openChat, openQuickQuestions, say, startChatBackend } from './test-support/chat-page.ts'

const WORDS = 150
const ROUNDS = 12
const TROUBLES: Trouble[] = ['drop', 'skip', 'stall', 'expire', 'resync']

const words = (prefix: string) => Array.from({ length: WORDS }, (_, index) => `${prefix}${index} `).join('')

/** The same numbers on every run, so that a failure can be looked into. */
function randomNumbers(seed: number): (below: number) => number {
  return (below) => (seed = (seed * 48_271) % 2_147_483_647) % below
}

/** Two cuts in one stream. The first rounds cut at its very beginning and end, where the races are. */
function cutsFor(round: number, troubles: Trouble[], random: (below: number) => number) {
  const first = [0, 1, WORDS + 3][round] ?? random(WORDS)
  return [first, 2 + random(WORDS)].map((atSeq) => {
    const trouble = troubles[random(troubles.length)] ?? 'drop'
    // The first frame that a page gets may have any number, so the loss of frame 0 can't be seen.
    return { trouble, atSeq: trouble === 'skip' ? Math.max(atSeq, 1) : atSeq }
  })
}

const ways = [...TROUBLES.map((trouble) => [trouble, [trouble]] as [string, Trouble[]]), ['all mixed', TROUBLES] as [string, Trouble[]]]

test.each(ways)('a long answer that is cut (%s) arrives whole and once, and its approved change is made once', async (name, troubles) => {
  const backend = await startChatBackend()
  const random = randomNumbers(name.charCodeAt(1) * 7919)
  let changes = 0
  let cutsMade = 0
  const assistant: Assistant = function* ({ answered }) {
    if (answered.length > 0) {
      yield { type: 'tool-output-available', toolCallId: 'call', output: ++changes }
      return yield* say(words('after'))
    }
    yield* say(words('before'))
    yield { type: 'tool-input-available', toolCallId: 'call', toolName: 'update', input: {} }
    yield { type: 'data-tool-approvals-request', data: { toolRequests: [{ toolCallId: 'call', toolName: 'update' }] } }
  }
  backend.chatRooms.assistant = assistant

  for (let round = 0; round < ROUNDS; round++) {
    const page = openChat(backend)
    const cut = async (action: () => Promise<void>) => {
      const cuts = cutsFor(round, troubles, random)
      backend.chatRooms.misbehave({ cuts })
      // Slowly, the reply is still running when the page comes back; at full speed it has ended by then.
      backend.chatRooms.chunkDelayMs = round % 2
      await action()
      cutsMade += cuts.length - backend.chatRooms.cutsLeft
      expect(page.chat.error, JSON.stringify(cuts)).toBeUndefined()
      return JSON.stringify(cuts)
    }

    let cuts = await cut(() => page.ask('Change it'))
    expect(lines(page.chat), cuts).toEqual(['user: Change it', `assistant: ${words('before')}`])

    // Mostly the decision is made in a page that knows the first half only from the history.
    const reopened = round % 3 === 0 ? page : openChat(backend, { chatId: page.chatId() })
    if (reopened !== page) {
      page.transport.dispose()
      await reopened.load()
    }
    cuts = await cut(() => reopened.approve('call'))
    expect(reopened.chat.error, cuts).toBeUndefined()
    expect(lines(reopened.chat), cuts).toEqual(['user: Change it', `assistant: ${words('before')}${words('after')}`])
    const calls = reopened.chat.messages.flatMap(({ parts }) => parts.filter(isToolUIPart))
    expect(
      calls.map((call) => [getToolName(call), call.output]),
      cuts
    ).toEqual([['update', round + 1]])
    expect(changes).toBe(round + 1)
    reopened.transport.dispose()
  }
  expect(cutsMade).toBeGreaterThanOrEqual(2 * ROUNDS)
})

test.each<Trouble>(['drop', 'skip', 'stall', 'resync'])('a quick answer that is cut (%s) arrives whole and once', async (trouble) => {
  const backend = await startChatBackend()
  const random = randomNumbers(4711)
  backend.chatRooms.assistant = ({ question }) => say(words(question))
  const meeting = backend.records.of('meeting').find(({ is_private }) => !is_private)

  for (let round = 0; round < ROUNDS / 2; round++) {
    const page = openQuickQuestions(backend, meeting?.id ?? '')
    backend.chatRooms.chunkDelayMs = round % 2
    for (const question of ['a', 'b']) {
      backend.chatRooms.misbehave({ cuts: cutsFor(round, [trouble], random).slice(0, 1) })
      await page.post(question)
      await page.chat.resumeStream()
    }
    expect(lines(page.chat)).toEqual(['user: a', `assistant: ${words('a')}`, 'user: b', `assistant: ${words('b')}`])
    page.transport.dispose()
  }
})
