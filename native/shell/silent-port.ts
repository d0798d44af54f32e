import { createServer, type AddressInfo } from 'node:net'

const server = createServer((socket) => socket.on('error', () => {}).resume())
server
  .on('error', () => {})
  .listen(0, '127.0.0.1')
  .unref()

/** A port of this machine that takes every call and never says a word. Where none could be opened, calls fail at once. */
export function silentPort(): number {
  return (server.address() as AddressInfo | null)?.port ?? 1
}
