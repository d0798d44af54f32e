import { existsSync, readFileSync } from 'node:fs'
import type { Socket } from 'node:net'

const TABLES = ['/proc/net/tcp', '/proc/net/tcp6']

/** Whether a connection from this machine comes from the user who runs this program. Only Linux can tell. */
export function isOwnUser({ remoteAddress, remotePort, localAddress, localPort }: Socket): boolean {
  if (process.platform !== 'linux') return true
  // Both addresses with their ports, the state, the queues, the timer, the retries, the user, the time limit and the inode.
  const ends = `${listed(remoteAddress, remotePort)} \\w*${listed(localAddress, localPort)}`
  const theirEnd = new RegExp(`${ends} \\w+ \\S+ \\S+ \\w+ +(\\d+) +\\d+ (\\d+) `)
  const table = TABLES.map((path) => (existsSync(path) ? readFileSync(path, 'latin1') : '')).join('')
  const [, user, inode] = theirEnd.exec(table) ?? []
  // An end that its program has closed already belongs to nobody, and is listed as root's.
  return Number(user) === process.getuid?.() && inode !== '0'
}

/** An end as the tables have it: the address, its last four bytes turned round, and the port. */
function listed(address = '', port = 0): string {
  const hex = (value: number, length: number) => value.toString(16).toUpperCase().padStart(length, '0')
  const bytes = address
    .replace('::1', '0.0.0.1')
    .split('.')
    .map((byte) => hex(Number(byte), 2))
  return `${bytes.reverse().join('')}:${hex(port, 4)}`
}
