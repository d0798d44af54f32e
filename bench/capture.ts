/*
 * Measures the processor time that the capture engine and a plain copy spend on the same input, in
 * two phases. Both read the scripts at the paths in `microphone` and `computer`, first with
 * endless haste, then at the pace of a call. As the second phase writes its scripts over those of
 * the first, the four measurements must stay in their order. The folder, the app's paths and PATH
 * are set up before any engine starts. Each measurement is the difference of two readings of this
 * process's own processor time.
 */
import { spawn } from 'node:child_process'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { delimiter, join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { AudioCaptureEngine } from '#main/capture/engine/audio-capture-engine.ts'
import { setSystemAudioEnabled } from '#main/core/permissions/permission-flags.ts'
import { getAudioHelperPath } from '#native/audio/audio-helper.ts'
import { app } from '#native/shell/app.ts'

/*
 * Sound from both sides through the capture engine, beside the same bytes through a plain copy: four hours as fast as it takes
 * them, then a few seconds as they come in a meeting, where each chunk wakes the process. The programs that record are
 * replaced by ones that repeat a minute of noise.
 */

const HOURS = 4
const MINUTE = 60 * 16_000
/**
 * A minute of one side is 960,000 samples. Sixty of them, at two bytes a sample and for two sides,
 * make 230,400,000 bytes.
 */
const HOUR_BYTES = 60 * MINUTE * 2 * 2
const LIVE_SECONDS = 10

const folder = mkdtempSync(join(tmpdir(), 'capture-bench-'))
app.setPath('userData', join(folder, 'user-data'))
app.setPath('resources', join(folder, 'resources'))
setSystemAudioEnabled(true)
// The folder comes first, so a search by name finds the script `parec` there before any installed
// program.
process.env.PATH = folder + delimiter + process.env.PATH

const noise = Int16Array.from({ length: MINUTE }, (_, i) => Math.sin(i / 9) * 6000 * Math.random())
writeFileSync(join(folder, 'noise'), noise)
const [microphone, computer] = [join(folder, 'parec'), getAudioHelperPath()]

// Each script puts out 240 minutes of one side, which together is exactly four times HOUR_BYTES,
// the amount that captureHours waits for. The sleep keeps the programs from ending while their
// last chunks are still being read.
for (const program of [microphone, computer]) {
  writeProgram(program, `for minute in $(seq ${HOURS * 60}); do cat ${folder}/noise; done; exec sleep 60`)
}
const engineHours = await captureHours()
const copyHour = await copySound((bytes) => bytes >= HOUR_BYTES)
// At 32,000 bytes a second for one side, 3200 bytes are 100 ms of sound and 1280 bytes are 40 ms.
writeProgram(microphone, `while :; do head -c 3200 ${folder}/noise; sleep 0.1; done`)
writeProgram(computer, `while :; do head -c 1280 ${folder}/noise; sleep 0.04; done`)
const engineLive = await captureLive()
const copyLive = await copySound(isOver(LIVE_SECONDS))
rmSync(folder, { recursive: true })

const mean = engineHours.reduce((sum, { seconds }) => sum + seconds, 0) / HOURS
const live = [engineLive, copyLive].map((seconds) => ((seconds / LIVE_SECONDS) * 3600).toFixed(0))
console.log(`Capture: ${mean.toFixed(1)} s of processor time for an hour of sound; a plain copy takes ${copyHour.toFixed(1)} s`)
console.log(`Capture: memory at most ${engineHours.map((hour) => `${hour.peakMb} MB`).join(', ')} after each hour`)
console.log(`Capture: ${live[0]} s for an hour that comes as in a meeting; a plain copy takes ${live[1]} s`)

function writeProgram(path: string, script: string): void {
  mkdirSync(join(path, '..'), { recursive: true })
  writeFileSync(path, `#!/bin/sh\n${script}\n`, { mode: 0o755 })
}

/** What each hour of sound cost the engine. */
async function captureHours(): Promise<{ seconds: number; peakMb: number }[]> {
  const engine = new AudioCaptureEngine(() => 'legacy-granted')
  const hours: { seconds: number; peakMb: number }[] = []
  let bytes = 0
  let before = process.cpuUsage()
  await new Promise<void>((resolve) => {
    engine.on('capture:audio', (chunk) => {
      bytes += chunk.length
      // With no hour noted yet the limit is one HOUR_BYTES, with one noted it is two, so each
      // entry stands for one more hour of both sides.
      if (bytes < HOUR_BYTES * (hours.length + 1)) return
      // maxRSS is the highest value since the process began, so these numbers can only stay or
      // rise from hour to hour.
      hours.push({ seconds: secondsSince(before), peakMb: Math.round(process.resourceUsage().maxRSS / 1024) })
      before = process.cpuUsage()
      if (hours.length === HOURS) resolve()
    })
    engine.start('mic-and-speaker')
  })
  engine.stop()
  return hours
}

async function captureLive(): Promise<number> {
  const engine = new AudioCaptureEngine(() => 'legacy-granted')
  engine.start('mic-and-speaker')
  // The first second is left out, so that starting the programs does not count.
  await delay(1000)
  const before = process.cpuUsage()
  await delay(LIVE_SECONDS * 1000)
  const seconds = secondsSince(before)
  engine.stop()
  return seconds
}

/** Reads both recorders until there is enough, and copies each chunk. */
async function copySound(isEnough: (bytes: number) => boolean): Promise<number> {
  const programs = [microphone, computer].map((path) => spawn(path, { stdio: ['ignore', 'pipe', 'ignore'] }))
  const before = process.cpuUsage()
  let bytes = 0
  await new Promise<void>((resolve) => {
    for (const { stdout } of programs) {
      stdout.on('data', (chunk: Buffer) => {
        // The copy is the work that is measured. What the two programs themselves use is not in
        // process.cpuUsage().
        bytes += Buffer.from(chunk).length
        if (isEnough(bytes)) resolve()
      })
    }
  })
  const seconds = secondsSince(before)
  for (const program of programs) program.kill()
  return seconds
}

function isOver(seconds: number): () => boolean {
  // The time runs from this call, before the programs are spawned, and is looked at only when a
  // chunk arrives.
  const end = performance.now() + seconds * 1000
  return () => performance.now() > end
}

function secondsSince(before: NodeJS.CpuUsage): number {
  const { user, system } = process.cpuUsage(before)
  return (user + system) / 1e6
}
