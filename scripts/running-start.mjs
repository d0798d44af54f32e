import { createHash } from 'node:crypto'
import { rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { homedir } from 'node:os'

// Whoever has another home has another app.
const { XDG_CONFIG_HOME: settingsFolder = '' } = process.env
const home = createHash('sha256').update(`${homedir()} ${settingsFolder}`).digest('hex').slice(0, 12)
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
 * Has later starts wait while this one's app is not up yet or is ending. Their own app could take its place then, and this start ends with
 * it, along with the backend.
 */
export function answerLaterStarts() {
  rmSync(address, { force: true })
  /** @type {Record<string, string> | undefined} */
  let environment
  /** @type {import('node:net').Socket[]} */
  const waiting = []
  const answer = () => {
    if (environment) for (const socket of waiting.splice(0)) socket.end(JSON.stringify(environment))
  }
  const server = createServer((socket) => {
    // Whoever hangs up early has no use for the answer, and whoever waits does not keep a start that failed from ending.
    waiting.push(socket.on('error', () => socket.destroy()).unref())
    answer()
  }).listen(address)
  return {
    /** @param {Record<string, string> | undefined} ofApp that of an app that can be joined */
    setEnvironment(ofApp) {
      environment = ofApp
      answer()
    },
    stop: () => void server.close()
  }
}
