/*
 * Takes two measurements of one running app. First it joins three calls in turn and watches the
 * screen's pixels until the notification's button is drawn, counting from the time in the app's
 * own log. Then it clicks that button in the last call, which is still going on, closes the main
 * window and compares the processor seconds of all processes before and after a stretch of
 * recorded speech.
 */
import { rmSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { answerOf, X11Display } from '#native/shell/x11-display.ts'
import { startBackend } from '../backend/start-backend.ts'
import { closeWindow } from '../e2e/support/desktop.ts'
import { addressesOf } from '../e2e/support/environment-of.ts'
import { floatingBounds, NUB, xdotool } from '../e2e/support/floating-windows.ts'
import { eventually, RunningApp } from '../e2e/support/running-app.ts'
import { signedInHome } from '../e2e/support/signed-in-home.ts'
import { processesOf, sum } from './support/process-usage.ts'

// How soon the offer to take notes can be seen, and what the whole app, browser included, costs while it records behind its nub.

const CALLS = 3
const SETTLING_MS = 20_000
const RECORDING_MS = 40_000
/** On the card's button. The desktop behind it is black. */
const BUTTON = { x: 1320, y: 104, width: 60, height: 24 }

const backend = await startBackend()
const sound = await VirtualSound.start()
// Else the question what to film would stand beside the nub.
const { id } = backend.records.of('user').all()[0]!
// Stored under the user's id and before the app starts, so that the app finds it from the
// beginning.
backend.records.of('desktop_preferences').put({ id, meeting: { record_meeting_video: false } })
const display = await X11Display.connect(() => {})
const environment = { ...addressesOf(backend), ...sound.environment }
const app = new RunningApp({ home: signedInHome(backend), environment })

/** Dark letters on a light ground: an empty window would not do. */
async function isCardDrawn(): Promise<boolean> {
  const { x, y, width, height } = BUTTON
  // Format 2 is X11's ZPixmap, whole pixels; the filter below takes the second of every four
  // bytes.
  const { data } = await answerOf<{ data: Buffer }>((done) => display.client.GetImage(2, display.root, x, y, width, height, 0xffffff, done))
  const greens = data.filter((_, index) => index % 4 === 1)
  // Black desktop fails the first test and a blank white window the second, since it has no dark
  // pixel.
  return greens.filter((green) => green > 200).length > greens.length / 2 && greens.some((green) => green < 100)
}

const delays: number[] = []
let leaveCall = (): void => {}
for (let call = 1; call <= CALLS; call++) {
  leaveCall()
  // Splitting gives one part more than there are matches, so this waits for at least as many ready
  // windows as the number of this call, and for the previous card to be gone.
  await eventually(() => app.output.split('A window is ready').length > call && !floatingBounds('Notification'))
  leaveCall = await sound.runApp('zoom', 'records', 'microphone')
  const giveUpAt = Date.now() + 30_000
  // After 30 s the loop gives up and the long delay goes into the result, so the run does not
  // hang.
  while (!(await isCardDrawn()) && Date.now() < giveUpAt) await wait(2)
  const drawnAt = Date.now()
  await wait(500)
  // The digits at the end of the latest such line are the starting time in milliseconds. The half
  // second above does not count, as drawnAt was taken before it.
  delays.push(drawnAt - Number([...app.output.matchAll(/received: meeting-detected-(\d+)/g)].at(-1)?.[1]))
}
console.log(`From a notice's record to its card on the screen: ${delays.join(', ')} ms (aim: 150 ms)`)

xdotool('mousemove', BUTTON.x, BUTTON.y, 'sleep', 0.2, 'click', 1, 'mousemove', 1439, 899, 'sleep', 3)
closeWindow('Kiroa')
await eventually(() => floatingBounds(NUB))
const speech = await sound.speech('We would like to begin with a small team in spring, and decide about the rest after the summer.')
const call = { isOn: true }
const talking = (async () => {
  // Looks at the flag between sentences, so the awaited end comes after the current one has been
  // played.
  while (call.isOn) await sound.play(speech, 'speakers')
})()
await wait(SETTLING_MS)
const before = processesOf(app.pid)
await wait(RECORDING_MS)
/**
 * Matched by pid: a process that started in between counts from zero, and one that ended in
 * between is left out. 2 s of work in the 40 s make 5 %.
 */
const shares = processesOf(app.pid).map(({ pid, name, ownSeconds }) => ({
  name,
  share: ((ownSeconds - (before.find((earlier) => earlier.pid === pid)?.ownSeconds ?? 0)) / RECORDING_MS) * 1000 * 100
}))
console.log(`Recording with only the nub showing: ${sum(shares.map(({ share }) => share)).toFixed(1)} % of a core (aim: under 8 %)`)
console.log(`  ${shares.flatMap(({ name, share }) => (share < 0.1 ? [] : `${name} ${share.toFixed(1)} %`)).join(', ')}`)

call.isOn = false
await talking
leaveCall()
await app.quit()
display.close()
await Promise.all([backend.close(), sound.stop()])
rmSync(app.home, { recursive: true })
