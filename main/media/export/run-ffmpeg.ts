import { spawn, type ChildProcess } from 'node:child_process'
import { errorCode } from '../session/disk.ts'

const FAILED = 'FFmpeg playback export failed'
const KEPT_COMPLAINT_BYTES = 4096
/** FFmpeg 5 says so, and still ends with code 0, when the disk refuses the end of a file. */
const WRITE_FAILURE = /Error (writing trailer|closing file)/

export class FfmpegError extends Error {
  /** The program is missing or the disk took no more: the same run may well succeed later. */
  isPassing = false
}

const running = new Set<ChildProcess>()
let isQuitting = false

/** A run that succeeds and has complained has met something that it could not read, and has left that out. */
export function spawnFfmpeg(program: string, args: readonly string[], timeoutMs: number): Promise<{ hasComplained: boolean }> {
  return new Promise((resolve, reject) => {
    if (isQuitting) throw new FfmpegError(`${FAILED}: the app is quitting`)
    const child = spawn(program, args, { stdio: ['ignore', 'ignore', 'pipe'], windowsHide: true })
    running.add(child)
    let complaints = Buffer.alloc(0)
    let couldNotWrite = false
    child.stderr.on('data', (more: Buffer) => {
      couldNotWrite ||= WRITE_FAILURE.test(String(more))
      complaints = Buffer.concat([complaints, more]).subarray(0, KEPT_COMPLAINT_BYTES)
    })
    const failure = (otherwise: string): string =>
      String(complaints).trim() ? `${FAILED}: ${String(complaints).trim()}` : FAILED + otherwise
    const settle = (message?: string, cause?: unknown): void => {
      clearTimeout(timer)
      running.delete(child)
      if (message) reject(Object.assign(new FfmpegError(message, { cause }), { isPassing: couldNotWrite || errorCode(cause) === 'ENOENT' }))
      else resolve({ hasComplained: complaints.length > 0 })
    }
    const timer = setTimeout(() => {
      child.kill('SIGKILL')
      settle('FFmpeg playback export timed out')
    }, timeoutMs)
    child.on('error', (error) => {
      const isMissing = errorCode(error) === 'ENOENT'
      settle(isMissing ? 'Playback processing component is unavailable; reinstall Kiroa Desktop and try again' : failure(''), error)
    })
    child.on('close', (code, signal) => settle(code === 0 && !couldNotWrite ? undefined : failure(` (exit ${code ?? signal})`)))
  })
}

/** When the app quits: the runs fail, and no other one begins. */
export function endFfmpegRuns(): void {
  isQuitting = true
  for (const child of running) child.kill('SIGKILL')
}
