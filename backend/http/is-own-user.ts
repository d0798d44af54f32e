import { existsSync, readFileSync } from 'node:fs'
import type { Socket } from 'node:net'

const TABLES = ['/proc/net/tcp', '/proc/net/tcp6']

/** Whether a connection from this machine comes from the user who runs this program. Only Linux can tell. */
export function isOwnUser({ remotePort = 0, localPort = 0 }: Socket): boolean {
  if (process.platform !== 'linux') return true
  const [theirs, ours] = [remotePort, localPort].map((port) => port.toString(16).toUpperCase().padStart(4, '0'))
  // Both addresses with their ports, the state, the queues, the timer, the retries, the user, the time limit and the inode.
  const theirEnd = new RegExp(`:${theirs} \\w+:${ours} \\w+ \\S+ \\S+ \\w+ +(\\d+) +\\d+ (\\d+) `, 'g')
  const ends = TABLES.filter((table) => existsSync(table)).flatMap((table) => [...readFileSync(table, 'latin1').matchAll(theirEnd)])
  // An end that its program has closed already belongs to nobody, and is listed as root's.
  return ends.length > 0 && ends.every(([, user, inode]) => Number(user) === process.getuid?.() && inode !== '0')
}
