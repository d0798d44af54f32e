import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { homedir } from 'node:os'

// Whoever has another home has another app.
const home = createHash('sha256').update(`${homedir()} ${process.env.XDG_CONFIG_HOME}`).digest('hex').slice(0, 12)
const address = process.platform === 'win32' ? String.raw`\\.\pipe\kiroa-npm-start-${home}` : `dist/npm-start-${home}.sock`

/**
 * Asks an `npm start` that is still running for the environment that it gave its app. A second start joins it there, so
 * that the app comes back on the same display.
 * @returns {Promise<Record<string, string> | undefined>}
 */
export function environmentOfRunningStart() {
  return new Promise((resolve) => {
    let answer = ''
    connect(address)
      .on('data', (text) => (answer += text))
      .on('end', () => resolve(answer ? JSON.parse(answer) : undefined))
      .on('error', () => resolve(undefined))
  })
}

/**
 * Has later starts wait for this one, and join it once its app is up. Earlier, their own app could take the place of the one that
 * this start ends with.
 */
export function answerLaterStarts() {
  rmSync(address, { force: true })
  /** @type {(environment: Record<string, string>) => void} */
  let letThrough = () => {}
  /** @type {Promise<Record<string, string>>} */
  const isUp = new Promise((resolve) => (letThrough = resolve))
  const server = createServer((socket) => {
    // Whoever hangs up early has no use for the answer, and whoever waits does not keep a start that failed from ending.
    socket.on('error', () => socket.destroy()).unref()
    void isUp.then((environment) => socket.end(JSON.stringify(environment)))
  }).listen(address)
  return { letThrough, stop: () => void server.close() }
}
