import { createServer, type AddressInfo } from 'node:net'

const server = createServer((socket) => socket.on('error', () => {}).resume())
server
  .on('error', () => {})
  .listen(0, '127.0.0.1')
  .unref()

/** An address on this machine that takes every call and never says a word. Where it could not be opened, calls fail at once. */
export function silentPort(): string {
  const address = server.address() as AddressInfo | null
  return address ? `127.0.0.1:${address.port}` : '~NOTFOUND'
}
