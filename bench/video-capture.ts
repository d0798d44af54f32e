/*
 * Opens a moving test picture and measures three things one after another: plain FFmpeg filming
 * it, the app recording sound only, and the app recording sound and video. FFmpeg has ended before
 * the app starts, so the two never compete for the processor. The video's cost is the app's third
 * figure less its second. Dropped frames are counted afterwards from the timestamps in both files.
 */
import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { eventually } from '../e2e/support/running-app.ts'
import { FilmedMeeting } from '../e2e/support/video/filmed-meeting.ts'
import { megabytes, processesOf, secondsOf, sum } from './support/process-usage.ts'

// What filming a moving window of 1280 by 720 adds to a recording, beside plain FFmpeg recording the same window to H.264.

const TITLE = 'Moving picture'
const FRAME_RATE = 15
const SETTLING_MS = 10_000
const MEASURED_MS = 30_000

const meeting = await FilmedMeeting.prepare()
const picture = spawn('ffplay', ['-v', 'error', '-window_title', TITLE, '-f', 'lavfi', 'testsrc=size=1280x720:rate=30'], {
  stdio: 'ignore'
})
/**
 * The window takes a while to appear. In its line the id comes first and the title last.
 */
const windowId = await eventually(
  () =>
    execFileSync('wmctrl', ['-l'], { encoding: 'utf8' })
      .split('\n')
      .find((line) => line.endsWith(TITLE))
      ?.split(' ')[0]
)

const plainFile = join(meeting.home, 'plain.mp4')
const grab = `-v error -f x11grab -framerate ${FRAME_RATE} -window_id ${windowId} -i ${process.env.DISPLAY}`
/**
 * Passthrough keeps the timestamps as grabbed, so a missed frame leaves a gap that can be counted.
 * The path stays out of the split, as it may contain spaces.
 */
const plain = spawn('ffmpeg', [
  ...`${grab} -c:v libx264 -preset veryfast -b:v 2500k -pix_fmt yuv420p -fps_mode passthrough`.split(' '),
  plainFile
])
await wait(SETTLING_MS)
const plainShare = await shareOfCore(plain.pid!)
// On "q" FFmpeg finishes the file properly. An MP4 cut short could not be read for its frames.
plain.stdin.end('q')
await once(plain, 'exit')

await meeting.startApp()
await meeting.record('A long call')
await meeting.page.getByRole('button', { name: 'Cancel' }).click()
await wait(SETTLING_MS)
const soundShare = await shareOfCore(meeting.app.pid)
await meeting.dockButton('Record video').click()
await meeting.film(TITLE)
await wait(SETTLING_MS)
const memory = [memoryNow()]
/**
 * Taken right before the measured half minute and compared right after it, because the shares by
 * name assume that very span.
 */
const before = processesOf(meeting.app.pid)
const videoShare = (await shareOfCore(meeting.app.pid)) - soundShare
const parts = partsSince(before)
// With the readings before and after this loop that makes five, from 0 to 120 s, since measuring
// the share took the first 30.
for (let round = 0; round < 3; round++) {
  memory.push(memoryNow())
  await wait(MEASURED_MS)
}
memory.push(memoryNow())
await meeting.dockButton('Stop').click()
const file = await meeting.exported()

console.log(`Plain FFmpeg: ${plainShare.toFixed(0)} % of a core, ${droppedFrames(plainFile)}`)
console.log(
  `The app's video: ${videoShare.toFixed(0)} % of a core (${(videoShare / plainShare).toFixed(1)} times that), ${droppedFrames(file)}`
)
console.log(`  with ${soundShare.toFixed(0)} % for the sound: ${parts}`)
console.log(`  memory every ${MEASURED_MS / 1000} s: ${memory.join(', ')} MB (aim: flat)`)

picture.kill()
await meeting.end()
rmSync(meeting.home, { recursive: true, force: true })

async function shareOfCore(pid: number): Promise<number> {
  // Includes children that have ended, so the work of short-lived helpers isn't lost between the
  // two readings.
  const seconds = secondsOf(processesOf(pid))
  await wait(MEASURED_MS)
  return percent(secondsOf(processesOf(pid)) - seconds)
}

function percent(seconds: number): number {
  // 6 s of work in 30 s are 20 %. Several busy cores give more than 100.
  return (seconds / MEASURED_MS) * 100_000
}

function partsSince(earlier: typeof before): string {
  const now = processesOf(meeting.app.pid)
  // A name missing earlier sums to 0, so a process started meanwhile counts in full.
  const secondsIn = (processes: typeof before, name: string) => secondsOf(processes.filter((one) => one.name === name))
  const names = [...new Set(now.map(({ name }) => name))]
  return names.map((name) => `${name.trim()} ${percent(secondsIn(now, name) - secondsIn(earlier, name)).toFixed(0)} %`).join(', ')
}

function memoryNow(): number {
  return Math.round(sum(processesOf(meeting.app.pid).map(megabytes)))
}

function droppedFrames(video: string): string {
  const query = '-v error -select_streams v -show_entries packet=pts_time -of csv=p=0'.split(' ')
  const times = execFileSync('ffprobe', [...query, video], { encoding: 'utf8' })
    .trim()
    .split('\n')
    .map(parseFloat)
  // Packets may be stored out of order, hence the smallest and largest time. Ten seconds at 15
  // frames make 151 due, counting both ends; 148 packets then mean 3 dropped.
  const due = Math.round((Math.max(...times) - Math.min(...times)) * FRAME_RATE) + 1
  return `${Math.max(0, due - times.length)} of ${due} frames dropped`
}
