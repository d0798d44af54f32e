/*
 * Fills a chat with messages, lets the backend's assistant stream one long answer into it, and
 * reads the page thread's work time between chunks. The generator that sends the answer also takes
 * the readings, so each one falls at a known chunk. The older messages go straight into the
 * backend's records and reach the page by a reload, which has to come before the long question.
 * Only after the answer has ended and its words are counted are the first and last stretches
 * compared.
 */
import { rmSync } from 'node:fs'
import { newMessage } from '../backend/chat/conversations.ts'
import { startBackend } from '../backend/start-backend.ts'
import { addressesOf } from '../e2e/support/environment-of.ts'
import { openHomePage } from '../e2e/support/open-home-page.ts'
import { openMeeting, planMeeting } from '../e2e/support/planned-meeting.ts'
import { RunningApp } from '../e2e/support/running-app.ts'
import { signedInHome } from '../e2e/support/signed-in-home.ts'

// What a chunk of a long answer costs the page, from the socket to the drawn text, at the answer's start and at its end.

const MESSAGES = 200
const CHUNKS = 5000
const COMPARED_CHUNKS = 500
const WORDS = 'The **pilot** covers two warehouses, and Dana wants the price for twenty people by Monday.'.split(' ')
const WORDS_A_PARAGRAPH = 4 * WORDS.length

const backend = await startBackend()
const environment = addressesOf(backend)
const app = new RunningApp({ home: signedInHome(backend), environment })
const page = await app.mainPage()
const devTools = await page.context().newCDPSession(page)
await devTools.send('Performance.enable', { timeDomain: 'threadTicks' })

/** The milliseconds that the page's thread has worked so far. */
async function workedMs(): Promise<number> {
  // TaskDuration is in seconds, and with the time domain set above it counts the thread's
  // processor time rather than time on the clock.
  const { metrics } = await devTools.send('Performance.getMetrics')
  return metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
}

async function ask(question: string, endOfAnswer: string): Promise<void> {
  await page.getByRole('textbox', { name: 'Ask Kiroa', exact: true }).click()
  await page.keyboard.type(`${question}\n`)
  await page.getByText(endOfAnswer).waitFor({ timeout: 0 })
}

/** Runs in the page: counts the frames, and how often the conversation is changed. */
function countDrawings(): void {
  // The function is sent to the page as text, so it can use nothing from this module. An observer
  // is called once for a batch of changes, so `drawings` counts batches, not single changes.
  // Putting `counts` on the window lets readCounts find it by name.
  const counts = { frames: 0, drawings: 0 }
  const onFrame = () => requestAnimationFrame(() => (counts.frames++, onFrame()))
  onFrame()
  const changes = { subtree: true, childList: true, characterData: true }
  new MutationObserver(() => counts.drawings++).observe(document.querySelector('[data-testid=chat-messages]')!, changes)
  Object.assign(window, { counts })
}

await openHomePage(page)
await openMeeting(page, planMeeting(backend, 'A long chat'))
await page.getByRole('button', { name: 'Start recording' }).first().waitFor()
await ask('What can you do?', 'Which meetings do I have today?')
const chat = backend.records.of('chat').all().at(-1)!
// The first question and its answer are messages 0 and 1, so this adds 198 more. Even numbers are
// the user's and odd ones the assistant's, which keeps the turns alternating up to message 199.
for (let index = 2; index < MESSAGES; index++) {
  const [role, text] = index % 2 ? (['assistant', `${WORDS.join(' ')}\n\n- One\n- Two`] as const) : (['user', 'And then?'] as const)
  backend.records.of('chat_message').put(newMessage(chat.id, role, { content: [{ type: 'TEXT', text }] }))
}
await page.reload()
await page.getByRole('textbox', { name: 'Ask Kiroa', exact: true }).click()
await page
  .locator('[data-role]')
  .nth(MESSAGES - 1)
  .waitFor()

// Nothing looks at the page meanwhile: that would be work of its own, and grow with the answer.
const worked: number[] = []
const readCounts = () => page.evaluate<{ frames: number; drawings: number }>('({ ...counts })')
let counts = { frames: 0, drawings: 0 }
let onEnd = () => {}
/**
 * The executor runs at once, so `onEnd` already resolves the promise before the assistant can be
 * asked.
 */
const ended = new Promise<void>((resolve) => (onEnd = resolve))
backend.chatRooms.chunkDelayMs = 5
backend.chatRooms.assistant = async function* () {
  yield { type: 'text-start', id: 'long' }
  // The pause keeps the work of sending the question out of the first stretch.
  await page.waitForTimeout(1500)
  await page.evaluate(countDrawings)
  for (let index = 0; index < CHUNKS; index++) {
    // Readings are taken before chunks 0, 500 and so on to 4500, and once more after the last
    // chunk: eleven in all, with 500 chunks between neighbours.
    if (index % COMPARED_CHUNKS === 0) worked.push(await workedMs())
    // Each chunk is one word and the white space after it. A paragraph ends after 60 words, as at
    // index 59, where 60 % 60 is 0.
    yield { type: 'text-delta', id: 'long', delta: WORDS[index % WORDS.length] + ((index + 1) % WORDS_A_PARAGRAPH ? ' ' : '\n\n') }
  }
  worked.push(await workedMs())
  counts = await readCounts()
  yield { type: 'text-end', id: 'long' }
  onEnd()
}
await page.keyboard.type('Tell me everything.\n')
await ended
await page.getByText('Generating…').waitFor({ state: 'detached' })
/**
 * A chunk holds exactly one word, so the shown text must split into 5000. Otherwise the times
 * would belong to an answer that was not drawn in full.
 */
const shownWords = (await page.locator('[data-role=assistant]').last().innerText()).trim().split(/\s+/).length
if (shownWords !== CHUNKS) throw new Error(`${shownWords} of the answer's ${CHUNKS} words are shown`)

/**
 * If the thread worked 250 ms over the first 500 chunks, `first` is 0.5 ms a chunk.
 */
const [first, last] = [worked[1]! - worked[0]!, worked.at(-1)! - worked.at(-2)!].map((ms) => ms / COMPARED_CHUNKS) as [number, number]
const ratio = (last / first).toFixed(2)
console.log(`A chunk of an answer in a chat of ${MESSAGES} messages: ${first.toFixed(2)} ms at the start,`)
console.log(`  ${last.toFixed(2)} ms at the end of ${CHUNKS}: ${ratio} times (aim: 1.5)`)
console.log(`  ${counts.drawings} drawings in ${counts.frames} frames (aim: one a frame at most)`)

await app.quit()
await backend.close()
rmSync(app.home, { recursive: true })
