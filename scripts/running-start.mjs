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
 * Answers later starts.
 * @param {Record<string, string>} environment
 * @returns {() => void} stops it
 */
export function answerLaterStarts(environment) {
  rmSync(address, { force: true })
  const server = createServer((socket) => {
    // Whoever hangs up early has no use for the answer.
    socket.on('error', () => socket.destroy()).end(JSON.stringify(environment))
  }).listen(address)
  return () => server.close()
}
