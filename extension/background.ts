import { DEV_NATIVE_HOST_NAME, type DesktopMessage } from '#shared/speakers/bridge-protocol.ts'

/* Keeps the connection to the app, and lets what Meet's pages report through only while the app records and wants it. */

const RETRY_AFTER_MS = 5000

let app: NativePort | undefined
let isWanted = false
let triedAt = -Infinity

function connect(): void {
  if (app || Date.now() - triedAt < RETRY_AFTER_MS) return
  triedAt = Date.now()
  app = chrome.runtime.connectNative(NATIVE_HOST_NAME || DEV_NATIVE_HOST_NAME)
  app.onMessage.addListener((message) => (isWanted = wantsSpeakers(message as DesktopMessage)))
  app.onDisconnect.addListener(() => {
    // An app that isn't running is no fault, but the browser shows an error that nobody has looked at.
    console.debug('Kiroa Desktop is not there:', chrome.runtime.lastError)
    app = undefined
    isWanted = false
  })
}

function wantsSpeakers(message: DesktopMessage): boolean {
  if (message.type === 'recording-stopped') return false
  return message.meetIdentification && (message.type === 'recording-started' || message.recording)
}

chrome.runtime.onMessage.addListener((message) => {
  connect()
  if (isWanted) app?.postMessage(message)
})
// The browser ends this script while it has no connection; these wake it.
chrome.runtime.onStartup.addListener(connect)
chrome.alarms.onAlarm.addListener(connect)
chrome.alarms.create('connect', { periodInMinutes: 0.5 }).catch(console.error)
connect()
