import { BRIDGE_PROTOCOL_VERSION, type ExtensionMessage, type ExtensionReport } from '#shared/speakers/bridge-protocol.ts'
import { readCall } from './read-call.ts'

/* Runs in Meet's page and reports who speaks there. */

const LOOK_INTERVAL_MS = 250
/** The app stops believing what isn't said again, and a recording may begin at any time. */
const REPEAT_AFTER_MS = 2000

let last: { text: string; atMs: number } | undefined

function look(): void {
  const reports = readCall()
  if (!reports) return leave()
  const text = JSON.stringify(reports)
  if (text === last?.text && Date.now() - last.atMs < REPEAT_AFTER_MS) return
  last = { text, atMs: Date.now() }
  reports.forEach(send)
}

function leave(): void {
  if (last) send({ type: 'meeting-ended' })
  last = undefined
}

function send(report: ExtensionReport): void {
  if (!chrome.runtime.id) return clearInterval(timer)
  const message: ExtensionMessage = { v: BRIDGE_PROTOCOL_VERSION, ...report, observedAtMs: Date.now() }
  // A lost report is made up for by the next.
  chrome.runtime.sendMessage(message).catch(() => undefined)
}

const timer = setInterval(look, LOOK_INTERVAL_MS)
addEventListener('pagehide', leave)
