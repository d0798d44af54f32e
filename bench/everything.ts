/*
 * Runs one long recorded meeting against a backend in this process and measures what gets lost,
 * how slow the keys are and what the processes use. While the main loop types, asks and causes
 * trouble, three logs grow beside it: the finals caught in the patched send, the words noted by
 * typeUntil, and the key times held in the page. After the call has ended and the recording has
 * stopped, the first two are compared with the backend's records. The patch has to be in place
 * before the app starts, or early finals would go uncounted.
 */
import { rmSync } from 'node:fs'
import { loadavg } from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { Connection } from '../backend/gateway/connection.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend } from '../backend/start-backend.ts'
import { addressesOf } from '../e2e/support/environment-of.ts'
import { noteAtBackend } from '../e2e/support/note-at-backend.ts'
import { openHomePage } from '../e2e/support/open-home-page.ts'
import { recordSoundOnly } from '../e2e/support/record-sound-only.ts'
import { eventually, RunningApp } from '../e2e/support/running-app.ts'
import { signedInHome } from '../e2e/support/signed-in-home.ts'
import { heldMemory, INSPECTABLE } from './support/held-memory.ts'
import { dataMegabytes, processesOf, secondsOf, sum } from './support/process-usage.ts'
import { talk } from './support/talk.ts'

// A meeting with everything at once: both sides speak, the user types notes, looks at the live insights and asks a question, and
// every minute another part of the backend fails for a while. The page is being driven, which costs it more than a person would.

const MINUTES = Number(process.env.KIROA_BENCH_MINUTES ?? 20)
const MINUTE_MS = 60_000
const TROUBLE_MS = 15_000
const KEY_PAUSE_MS = 150
const WORDS_A_LINE = 8

/** Runs in the page: for every key in a note, the time from its press to the frame that shows it. */
const STOPWATCH = `{
  const times = []
  addEventListener('keydown', ({ target, timeStamp }) => {
    if (target.closest('.ProseMirror')) requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp)))
  }, true)
  times
}`

const backend = await startBackend()
const sound = await VirtualSound.start()

/**
 * The loop picks by minute % 6, so minute 1 takes the second entry and minute 6 the first. Each is
 * called with true and later with false, and what lasts has to be undone by the false call.
 */
const troubles: ((isOn: boolean) => unknown)[] = [
  (isOn) => backend.requestTrouble.misbehave(isOn ? { _attach_text: { status: 503 } } : {}),
  (isOn) => backend.noteRooms.misbehave(isOn ? { now: 'drop', always: 'drop' } : {}),
  (isOn) => isOn && backend.gateway.misbehave({ now: { kind: 'drop' } }),
  (isOn) => backend.insightRooms.misbehave({ cut: isOn }),
  (isOn) => backend.requestTrouble.misbehave(isOn ? { _attach_text: 'loss' } : {}),
  (isOn) => (backend.latency.ms = isOn ? 3_000 : 0)
]

const finals: string[] = []
/**
 * Taken before the method is replaced, so that the replacement can still call the original.
 */
const { send } = Object.getOwnPropertyDescriptors(Connection.prototype)
// A plain function, because the original needs the connection as its this. The text is noted
// before the frame is passed on, so a final that the connection drops still counts as given.
Connection.prototype.send = function (frame) {
  if (frame.type === 'segment' && frame.is_final && frame.text) finals.push(frame.text)
  send.value!.call(this, frame)
}

const environment = { ...addressesOf(backend), ...sound.environment, ...INSPECTABLE }
const app = new RunningApp({ home: signedInHome(backend), environment })
const page = await app.mainPage()
await openHomePage(page)
await page.getByRole('button', { name: 'New note', exact: true }).click()
const meetingId = await eventually(() => /\/meetings\/([\da-f-]{36})/.exec(page.url())?.[1])
await recordSoundOnly(page)
await page.getByText('Live insights', { exact: true }).waitFor()
/**
 * The handle leaves the list in the page, where it keeps growing; each jsonValue call fetches a
 * copy of it as it is then. A reload of the page would end it.
 */
const keyTimes = await page.evaluateHandle<number[]>(STOPWATCH)

const call = new AbortController()
const talking = talk(sound, call.signal)
const words: string[] = []
const course: string[] = []
let keysSoFar = 0
const [start, secondsAtStart] = [Date.now(), secondsOf(processesOf(app.pid))]
for (let minute = 1; minute <= MINUTES; minute++) {
  const setTrouble = troubles[minute % troubles.length]!
  setTrouble(true)
  await typeUntil(Date.now() + TROUBLE_MS)
  setTrouble(false)
  await page.getByText('Live insights', { exact: true }).click()
  await wait(5_000)
  if (minute % 5 === 2) await askQuestion()
  await page.getByRole('button', { name: 'Notes', exact: true }).click()
  // The deadline counts from the start of the run, so a slow question shortens the typing and does
  // not shift later minutes: minute 3 ends 180 s after the start.
  await typeUntil(start + minute * MINUTE_MS)
  if (minute % 5 === 0) course.push(`After ${minute} minutes`, `  ${await describeLatestKeys()}`, `  ${await describeMemory()}`)
}
/**
 * Processor seconds over elapsed milliseconds, as a percentage of one core: 600 s used in
 * 1,200,000 ms make 50 %. Several busy processes can bring it above 100 %.
 */
const share = ((secondsOf(processesOf(app.pid)) - secondsAtStart) / (Date.now() - start)) * 1000 * 100
call.abort()
await talking
await page.getByRole('button', { name: 'Stop', exact: true }).click()
await page.getByRole('button', { name: 'Generate notes' }).waitFor()
// Gives what is still under way time to reach the records before they are read.
await wait(TROUBLE_MS)

const savedWords = noteAtBackend(backend, meetingId).split(/\s+/)
const savedFinals = transcriptOf(backend.records, meetingId).map(({ text }) => text)
console.log(`${MINUTES} minutes with everything at once`)
console.log(`Finals lost: ${countLost(finals, savedFinals)} of ${finals.length}, ${savedFinals.length} saved (aim: none lost)`)
console.log(`Typed words lost: ${countLost(words, savedWords)} of ${words.length} (aim: none)`)
console.log(`From key to screen: ${describeTimes(await keyTimes.jsonValue())} (aim: 50)`)
console.log(`Processor time: ${share.toFixed(1)} % of a core`)
console.log(['The course of it (aim: flat)', ...course].join('\n  '))

await app.quit()
rmSync(app.home, { recursive: true, force: true })
await Promise.all([backend.close(), sound.stop()])

async function typeUntil(end: number): Promise<void> {
  await page.locator('.ProseMirror:visible').focus()
  await wait(KEY_PAUSE_MS)
  // The visits to the insights take the focus away, so the caret goes back to the end; words typed
  // inside older ones would count as lost.
  await page.keyboard.press('Control+End')
  while (Date.now() < end) {
    // push returns the new length, so the first word is word0 with a count of 1, and the line
    // breaks after word7. The numbers make every word unique, so each can be looked for by itself.
    const count = words.push(`word${words.length}`)
    await page.keyboard.type(`${words.at(-1)}${count % WORDS_A_LINE === 0 ? '\n' : ' '}`, { delay: KEY_PAUSE_MS })
  }
}

async function askQuestion(): Promise<void> {
  const answers = page.locator('[data-role=assistant]')
  await page.getByRole('textbox', { name: 'Ask Kiroa', exact: true }).click()
  await page.keyboard.type('What did I miss?\n')
  // The answer's text comes first: waiting for "Generating…" to be gone would succeed at once if
  // it had not yet appeared.
  await answers.last().filter({ hasText: 'people' }).waitFor()
  await page.getByText('Generating…').waitFor({ state: 'detached' })
  await page.keyboard.press('Escape')
}

function describeTimes(times: number[]): string {
  const sorted = times.toSorted((one, other) => one - other)
  // Of 200 times, rank 50 takes index 100 and rank 99 index 198. There has to be at least one
  // time.
  const percentile = (rank: number) => sorted[Math.floor((sorted.length * rank) / 100)]!.toFixed()
  return `${percentile(50)} ms, 99th percentile ${percentile(99)} ms`
}

async function describeLatestKeys(): Promise<string> {
  const latest = (await keyTimes.jsonValue()).slice(keysSoFar)
  // Moves on by what was read, so keys timed in the meantime fall into the next report.
  keysSoFar += latest.length
  return `the latest keys: ${describeTimes(latest)}, at a load of ${loadavg()[1]!.toFixed(1)}`
}

async function describeMemory(): Promise<string> {
  const inAll = sum(processesOf(app.pid).map(dataMegabytes))
  return `memory: ${inAll.toFixed()} MB of data in all; held after a collection: ${await heldMemory(app, page)}`
}

/** What was given twice has to be there twice. */
function countLost(given: string[], kept: string[]): number {
  // Works on a copy and strikes out one entry for each kept one: a, a, b given and a, b kept
  // leaves one lost. Kept entries that were never given change nothing.
  const lost = [...given]
  for (const one of kept) if (lost.includes(one)) lost.splice(lost.indexOf(one), 1)
  return lost.length
}
