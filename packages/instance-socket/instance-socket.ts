import { createHash, randomUUID } from 'node:crypto'
import { chmodSync, linkSync, mkdirSync, openSync, readdirSync, rmSync } from 'node:fs'
import { connect, createServer, type Server } from 'node:net'
import { join } from 'node:path'

/** The folder, in that of the data, where the sockets lie. */
export const SOCKET_FOLDER = 'instance'

/** The socket on which later starts will call, or else the address of the process that has it. */
export type Claim = { server: Server } | { holder: string }

/** Tries to become the one process that listens for a user-data folder. */
export async function claimInstanceSocket(userData: string): Promise<Claim> {
  if (process.platform === 'win32') return await claimPipe(userData)
  const folder = join(userData, SOCKET_FOLDER)
  mkdirSync(folder, { recursive: true })
  // The address of a socket has room for about a hundred letters, and the folder's name may have more.
  return await claimIn(process.platform === 'linux' ? `/proc/self/fd/${openSync(folder, 'r')}` : folder)
}

/**
 * The sockets are numbered, and the latest counts. One whose process has ended is never replaced but followed by the next number,
 * which only one of several starts can take.
 */
async function claimIn(folder: string): Promise<Claim> {
  const numbers = readdirSync(folder).map(Number).filter(Number.isInteger)
  const latest = Math.max(0, ...numbers)
  const socket = (number: number): string => join(folder, String(number))
  if (await answers(socket(latest))) return { holder: socket(latest) }
  // Only this user can listen here, or call. A start that only calls may come from a browser that lets it write nothing.
  chmodSync(folder, 0o700)
  // The new socket gets its number once it listens, or another start could take its process for ended.
  const unnumbered = join(folder, `new-${randomUUID().slice(0, 8)}`)
  const server = await listen(unnumbered)
  try {
    linkSync(unnumbered, socket(latest + 1))
  } catch (error) {
    server.close()
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return { holder: socket(latest + 1) }
    throw error
  }
  for (const path of [unnumbered, ...numbers.map(socket)]) rmSync(path, { force: true })
  return { server }
}

/** A pipe ends with its process. */
async function claimPipe(userData: string): Promise<Claim> {
  const pipe = `\\\\.\\pipe\\kiroa-${createHash('sha256').update(userData).digest('hex').slice(0, 24)}`
  try {
    return { server: await listen(pipe) }
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EADDRINUSE') return { holder: pipe }
    throw error
  }
}

function listen(address: string): Promise<Server> {
  return new Promise((resolve, reject) => {
    const server = createServer().once('error', reject)
    server.listen(address, () => resolve(server.unref()))
  })
}

function answers(address: string): Promise<boolean> {
  return new Promise((resolve) => {
    const socket = connect(address, () => socket.end(() => resolve(true)))
    socket.on('error', () => resolve(false))
  })
}
