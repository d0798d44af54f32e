import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'

const address = process.platform === 'win32' ? String.raw`\\.\pipe\kiroa-npm-start` : 'dist/npm-start.sock'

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
      .on('end', () => resolve(JSON.parse(answer)))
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
  const server = createServer((socket) => socket.end(JSON.stringify(environment))).listen(address)
  return () => server.close()
}
