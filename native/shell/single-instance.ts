import { randomBytes } from 'node:crypto'
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { connect, type Server } from 'node:net'
import { join } from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { claimInstanceSocket } from '#packages/instance-socket/instance-socket.ts'

const MAX_MESSAGE_BYTES = 64 * 1024
const ANSWER_TIMEOUT_MS = 5000
/** As long as an app may take to quit. */
const PATIENCE_MS = 30_000
const RETRY_MS = 200

/** Takes the command line of a later start, or answers false if the app is ending: then that start waits and takes its place. */
type SecondInstanceListener = (argv: string[]) => boolean

/**
 * Lets one process at a time run on a user-data folder. The first one listens; a later one hands over its command line
 * and is told to leave. Where other users can reach the socket, on Windows, a key that only this user can read keeps them from speaking.
 */
export async function becomeSingleInstance(userData: string, argv: string[], onSecondInstance: SecondInstanceListener): Promise<boolean> {
  const keyFile = join(userData, 'instance-key')
  for (const end = Date.now() + PATIENCE_MS; Date.now() < end; await delay(RETRY_MS)) {
    const claim = await claimInstanceSocket(userData)
    if ('server' in claim) {
      const key = randomBytes(32).toString('hex')
      rmSync(keyFile, { force: true })
      writeFileSync(keyFile, key, { mode: 0o600 })
      answerLaterInstances(claim.server, key, onSecondInstance)
      return true
    }
    // A holder that does not take it is just starting or just ending.
    if (await handOver(claim.holder, keyFile, argv)) return false
  }
  // Somebody holds the folder and does not answer; two processes must not write there.
  return false
}

function answerLaterInstances(server: Server, key: string, onSecondInstance: SecondInstanceListener): void {
  server.on('connection', (socket) => {
    let text = ''
    socket.setEncoding('utf8').setTimeout(ANSWER_TIMEOUT_MS, () => socket.destroy())
    socket.on('error', () => {})
    socket.on('data', (part: string) => {
      text += part
      if (text.length > MAX_MESSAGE_BYTES) socket.destroy()
      if (!text.endsWith('\n')) return
      const argv = readCommandLine(text, key)
      socket.end(argv && onSecondInstance(argv) ? 'taken\n' : 'refused\n')
    })
  })
}

function readCommandLine(text: string, key: string): string[] | undefined {
  try {
    const message = JSON.parse(text) as { key?: unknown; argv?: unknown }
    if (message.key !== key || !Array.isArray(message.argv)) return undefined
    return message.argv.filter((argument) => typeof argument === 'string')
  } catch {
    return undefined
  }
}

function handOver(address: string, keyFile: string, argv: string[]): Promise<boolean> {
  let key: string
  try {
    key = readFileSync(keyFile, 'utf8')
  } catch {
    return Promise.resolve(false)
  }
  return new Promise((resolve) => {
    const socket = connect(address)
    let answer = ''
    socket.setEncoding('utf8').setTimeout(ANSWER_TIMEOUT_MS, () => socket.destroy())
    socket.on('connect', () => socket.write(JSON.stringify({ key, argv }) + '\n'))
    socket.on('data', (part: string) => (answer += part))
    socket.on('error', () => {})
    socket.on('close', () => resolve(answer === 'taken\n'))
  })
}
