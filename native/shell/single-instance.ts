import { createHash, randomBytes } from 'node:crypto'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

const MAX_MESSAGE_BYTES = 64 * 1024
const ANSWER_TIMEOUT_MS = 5000

/**
 * Lets one process at a time run on a user-data folder. The first one listens; a later one hands over its command line
 * and is told to leave. A key that only this user can read keeps other users' programs from speaking.
 */
export async function becomeSingleInstance(userData: string, argv: string[], onSecondInstance: (argv: string[]) => void): Promise<boolean> {
  const address = socketAddress(userData)
  const keyFile = join(userData, 'instance-key')
  for (let attempt = 0; attempt < 5; attempt++) {
    const server = await listen(address)
    if (server) {
      const key = randomBytes(32).toString('hex')
      mkdirSync(userData, { recursive: true })
      rmSync(keyFile, { force: true })
      writeFileSync(keyFile, key, { mode: 0o600 })
      answerLaterInstances(server, key, onSecondInstance)
      return true
    }
    if (await handOver(address, keyFile, argv)) return false
    // The holder is just starting or just ending: its key is not written yet, or its socket is left behind.
    await new Promise((resolve) => setTimeout(resolve, 100))
    if (process.platform === 'darwin' && !(await answers(address))) rmSync(address, { force: true })
  }
  // Somebody holds the folder and does not answer; two processes must not write there.
  return false
}

function socketAddress(userData: string): string {
  const name = `kiroa-${createHash('sha256').update(userData).digest('hex').slice(0, 24)}`
  if (process.platform === 'win32') return `\\\\.\\pipe\\${name}`
  // A name without a file: it ends with its process, so a crash leaves nothing behind.
  if (process.platform === 'linux') return `\0${name}-${process.getuid?.()}`
  return join(tmpdir(), `${name}.sock`)
}

function listen(address: string): Promise<Server | undefined> {
  return new Promise((resolve, reject) => {
    const server = createServer()
    server.once('error', (error: NodeJS.ErrnoException) => (error.code === 'EADDRINUSE' ? resolve(undefined) : reject(error)))
    server.listen(address, () => resolve(server.unref()))
  })
}

function answerLaterInstances(server: Server, key: string, onSecondInstance: (argv: string[]) => void): void {
  server.on('connection', (socket) => {
    let text = ''
    socket.setEncoding('utf8').setTimeout(ANSWER_TIMEOUT_MS, () => socket.destroy())
    socket.on('error', () => {})
    socket.on('data', (part: string) => {
      text += part
      if (text.length > MAX_MESSAGE_BYTES) socket.destroy()
      if (!text.endsWith('\n')) return
      const argv = readCommandLine(text, key)
      socket.end(argv ? 'taken\n' : 'refused\n')
      if (argv) onSecondInstance(argv)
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

function answers(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.end(() => resolve(true)))
    socket.on('error', () => resolve(false))
  })
}
