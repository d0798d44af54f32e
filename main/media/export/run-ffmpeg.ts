import { spawn, type ChildProcess } from 'node:child_process'
import { errorCode } from '../session/disk.ts'

const FAILED = 'FFmpeg playback export failed'
const KEPT_COMPLAINT_BYTES = 4096

export class FfmpegError extends Error {
  get isProgramMissing(): boolean {
    return errorCode(this.cause) === 'ENOENT'
  }
}

const running = new Set<ChildProcess>()
let isQuitting = false

export function spawnFfmpeg(program: string, args: readonly string[], timeoutMs: number): Promise<void> {
  return new Promise((resolve, reject) => {
    if (isQuitting) throw new FfmpegError(`${FAILED}: the app is quitting`)
    const child = spawn(program, args, { stdio: ['ignore', 'ignore', 'pipe'], windowsHide: true })
    running.add(child)
    let complaints = Buffer.alloc(0)
    child.stderr.on('data', (more: Buffer) => (complaints = Buffer.concat([complaints, more]).subarray(0, KEPT_COMPLAINT_BYTES)))
    const failure = (otherwise: string): string =>
      String(complaints).trim() ? `${FAILED}: ${String(complaints).trim()}` : FAILED + otherwise
    const settle = (message?: string, cause?: unknown): void => {
      clearTimeout(timer)
      running.delete(child)
      if (message) reject(new FfmpegError(message, { cause }))
      else resolve()
    }
    const timer = setTimeout(() => {
      child.kill('SIGKILL')
      settle('FFmpeg playback export timed out')
    }, timeoutMs)
    child.on('error', (error) => {
      const isMissing = errorCode(error) === 'ENOENT'
      settle(isMissing ? 'Playback processing component is unavailable; reinstall Kiroa Desktop and try again' : failure(''), error)
    })
    child.on('close', (code, signal) => settle(code === 0 ? undefined : failure(` (exit ${code ?? signal})`)))
  })
}

/** When the app quits: the runs fail, and no other one begins. */
export function endFfmpegRuns(): void {
  isQuitting = true
  for (const child of running) child.kill('SIGKILL')
}
