import { rmSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import { VirtualSound } from '#native/audio/test-support/virtual-sound.ts'
import { transcriptOf } from '../backend/meetings/transcript.ts'
import { startBackend } from '../backend/start-backend.ts'
import { closeWindow, isMinimized } from '../e2e/support/desktop.ts'
import { addressesOf } from '../e2e/support/environment-of.ts'
import { openHomePage } from '../e2e/support/open-home-page.ts'
import { addLongTalk, openMeeting, planMeeting } from '../e2e/support/planned-meeting.ts'
import { recordSoundOnly } from '../e2e/support/record-sound-only.ts'
import { eventually, RunningApp } from '../e2e/support/running-app.ts'
import { signedInHome } from '../e2e/support/signed-in-home.ts'
import { megabytes, processesOf, secondsOf, sum, type ProcessState } from './support/process-usage.ts'
import { talk } from './support/talk.ts'

// What the whole app takes from the machine during a call in which somebody is always speaking: the main process, its helpers and
// the browser, without the backend. The meeting has four hours of transcript already. With the window hidden, the
// floating nub is on screen. The user wears a headset, but where loudspeakers are named.

/** In the first minute the engines still compile what runs often, for 1 to 2 % of a core. */
const SETTLING_MS = 45_000
const MEASURED_MS = 30_000
const FOUR_HOURS_OF_SENTENCES = 4800

const backend = await startBackend()
const sound = await VirtualSound.start()
const environment = { ...addressesOf(backend), ...sound.environment }

await inMeeting(async (app) => {
  await letGo(app)
  await measure(app, 'Idle on a meeting’s page')
})

await inMeeting(async (app, meetingId) => {
  const page = await app.mainPage()
  await page.getByRole('button', { name: 'Start recording' }).click()
  await recordSoundOnly(page)
  await page.getByRole('button', { name: 'Expand recording widget' }).click()
  await page.getByRole('group', { name: 'Transcript' }).waitFor()
  await letGo(app)

  const call = new AbortController()
  const talking = talk(sound, call.signal)
  await measure(app, 'Recording with the transcript open', 10)
  const closeSpeakers = await sound.openSpeakers()
  await measure(app, 'On loudspeakers with the transcript open', 14)
  closeWindow('Kiroa')
  await eventually(() => isMinimized('Kiroa'))
  await measure(app, 'On loudspeakers with the window hidden', 10)
  await closeSpeakers()
  await measure(app, 'Recording with the window hidden', 6)
  call.abort()
  await talking
  const saved = transcriptOf(backend.records, meetingId).length - FOUR_HOURS_OF_SENTENCES
  console.log(`${saved} sentences were saved meanwhile`)
})

await Promise.all([backend.close(), sound.stop()])

async function inMeeting(use: (app: RunningApp, meetingId: string) => Promise<void>): Promise<void> {
  const meetingId = planMeeting(backend, 'A long call')
  addLongTalk(backend, meetingId, FOUR_HOURS_OF_SENTENCES)
  const app = new RunningApp({ home: signedInHome(backend), environment })
  const page = await app.mainPage()
  await openHomePage(page)
  await openMeeting(page, meetingId)
  await page.getByRole('button', { name: 'Start recording' }).waitFor()
  await use(app, meetingId)
  await app.quit()
  rmSync(app.home, { recursive: true, force: true })
}

/** A page that is being driven costs more, and is told that it is always in sight. */
async function letGo(app: RunningApp): Promise<void> {
  await (await app.mainPage()).context().browser()!.close()
}

async function measure(app: RunningApp, label: string, aimPercent?: number): Promise<void> {
  await wait(SETTLING_MS)
  const before = processesOf(app.pid)
  await wait(MEASURED_MS)
  const after = processesOf(app.pid)
  const shareOf = (counts: (one: ProcessState) => boolean) => {
    const seconds = secondsOf(after.filter(counts)) - secondsOf(before.filter(counts))
    return `${((seconds / MEASURED_MS) * 1000 * 100).toFixed(1)} %`
  }
  const aim = aimPercent ? ` (aim: under ${aimPercent} %)` : ''
  console.log(`${label}: ${shareOf(() => true)} of a core${aim}, ${sum(after.map(megabytes)).toFixed(0)} MB`)
  const names = [...new Set(after.map(({ name }) => name))]
  console.log(`  ${names.map((name) => `${name.trim()} ${shareOf((one) => one.name === name)}`).join(', ')}`)
}
