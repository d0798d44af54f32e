import { execFile, spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { promisify } from 'node:util'
import { getAudioHelperPath } from '#native/audio/audio-helper.ts'
import { captureApps, outputTypeFor } from '#native/audio/linux-sound.ts'
import { hostPlatform } from '#native/host/host-platform.ts'
import { logger } from '../log/logger.ts'
import { SAMPLE_RATE } from './pcm16.ts'

const QUERY_LIMIT_MS = 3000
const LISTENING_LIMIT_MS = 2500
/** 128 ms of sound. */
const ENOUGH_BYTES = 4096

/** Makes the helper program write the computer's own sound, as one channel in the format of the app. */
export const CAPTURE_ARGUMENTS = ['--sample-rate', String(SAMPLE_RATE), '--channels', '1']

const log = logger.child({ service: 'AudioHelper' })
const run = promisify(execFile)

export function isAudioHelperInstalled(): boolean {
  return existsSync(getAudioHelperPath())
}

/** Asks the helper program of the Windows edition a question. It answers in JSON. On Linux the app knows the answers itself. */
export async function queryAudioHelper(question: '--query-output' | '--query-capture', ...details: string[]): Promise<unknown> {
  if (process.platform === 'linux') {
    return question === '--query-capture' ? { captureApps: await captureApps() } : { outputType: await outputTypeFor(details[1]) }
  }
  const { stdout } = await run(getAudioHelperPath(), [question, ...details], { timeout: QUERY_LIMIT_MS, windowsHide: true })
  return JSON.parse(stdout)
}

/** Listens for a moment whether the computer's own sound really arrives. Silence is sound too. */
export function testLoopbackCapture(): Promise<boolean> {
  if (hostPlatform() !== 'win32') return Promise.resolve(false)
  if (!isAudioHelperInstalled()) {
    log.warn('Cannot test system audio — WASAPI helper not built at %s', getAudioHelperPath())
    return Promise.resolve(false)
  }
  return new Promise((resolve) => {
    const helper = spawn(getAudioHelperPath(), CAPTURE_ARGUMENTS, { stdio: ['ignore', 'pipe', 'ignore'], windowsHide: true })
    let bytes = 0
    let isOver = false
    const finish = (): void => {
      if (isOver) return
      isOver = true
      clearTimeout(timer)
      helper.kill()
      const isHeard = bytes >= ENOUGH_BYTES
      log.info('System-audio capability test: %s (%d bytes)', isHeard ? 'pass' : 'fail', bytes)
      resolve(isHeard)
    }
    const timer = setTimeout(finish, LISTENING_LIMIT_MS)
    helper.on('error', finish)
    helper.once('close', finish)
    helper.stdout.on('data', (chunk: Buffer) => {
      bytes += chunk.length
      if (bytes >= ENOUGH_BYTES) finish()
    })
  })
}
