/*
 * Runs the host program as a child process and checks how it carries messages between its standard
 * streams, where each has a length of four bytes in front, and the app's socket, where each is a
 * line. Each test gets a temporary folder for the app data, so that the host finds only the
 * sockets made there.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { buffer, text } from 'node:stream/consumers'
import { expect, it, onTestFinished } from 'vitest'

/**
 * The length counts bytes, not characters: "é" with its quotes is 3 characters but 4 bytes.
 */
function frame(json: string): Buffer {
  const length = Buffer.alloc(4)
  length.writeUInt32LE(Buffer.byteLength(json))
  return Buffer.concat([length, Buffer.from(json)])
}

const newFolder = () => mkdtempSync(join(tmpdir(), 'host-'))
const startHost = (appData: string) =>
  spawn(join(import.meta.dirname, 'kiroa-browser-host'), { env: { ...process.env, XDG_CONFIG_HOME: appData } })

/** A host program and the app's end of its connection, beside what another build has left behind. */
async function connectedHost() {
  const appData = newFolder()
  for (const build of ['Kiroa', 'Kiroa Desktop Dev']) mkdirSync(join(appData, build))
  const server = createServer().listen(join(appData, 'Kiroa', 'kb.sock'))
  onTestFinished(() => void server.close())
  // A plain file on which nobody listens: the host has to get past it to the socket of the other
  // build.
  writeFileSync(join(appData, 'Kiroa Desktop Dev', 'kb.sock'), '')
  const host = startHost(appData)
  const [app] = (await once(server, 'connection')) as [Socket]
  return { host, app }
}

it('makes a line of each message, however it is cut, and ends with the browser', async () => {
  const { host, app } = await connectedHost()
  // Byte by byte, even the length and the two bytes of "ë" arrive in pieces.
  for (const byte of frame('{"name":\n"Zoë"}')) await new Promise((resolve) => host.stdin.write(Buffer.of(byte), resolve))
  host.stdin.end(Buffer.concat([frame('1'), frame('2')]))
  // text() resolves only when the connection ends, so this also checks that the host closes it
  // after its input.
  expect(await text(app)).toBe('{"name": "Zoë"}\n1\n2\n')
})

it('makes a message of each line, and ends with the app', async () => {
  const { host, app } = await connectedHost()
  app.end('"é"\n{}\n')
  expect(await buffer(host.stdout)).toEqual(Buffer.concat([frame('"é"'), frame('{}')]))
})

it('ends at a message without end, and when no app runs', async () => {
  const { host } = await connectedHost()
  // Announces 4,294,967,295 bytes and leaves the input open, so only the length can make the host
  // exit.
  host.stdin.write(Buffer.alloc(4, 0xff))
  expect(await Promise.all([host, startHost(newFolder())].map(async (child) => (await once(child, 'exit'))[0] as number))).toEqual([1, 1])
})
