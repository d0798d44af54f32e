/*
 * Fills a message database in a temporary folder, points the app's modules at it and at a local
 * backend, and times them from outside. Listing is measured first. Only then does the benchmark
 * sign in, store a sync policy, connect and start the sync, so that ticks have something to look
 * for. Each measured round also feeds one shared record of the longest pause. The figures are
 * printed only after a new text has proved that ticks work.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as wait } from 'node:timers/promises'
import { MessagesFile } from '#native/messages/test-support/messages-file.ts'
import { HANDLES } from '#native/messages/test-support/sample-messages.ts'
import { app } from '#native/shell/app.ts'
import { startBackend } from '../backend/start-backend.ts'
import { median } from './support/median.ts'

// Text sync on a Mac with years of conversations: listing them, looking for new texts, and the longest pause that either causes.

const CHATS = 2000
const MESSAGES = 200_000
const ROUNDS = 21

const home = mkdtempSync(join(tmpdir(), 'bench-texts-'))
const path = join(home, 'chat.db')
const file = new MessagesFile(path)
file.inOneGo(() => {
  for (let index = 0; index < MESSAGES; index++) {
    // 7 and 2000 share no factor, so the texts go round all chats before one comes again: each
    // gets 100, well mixed in time.
    const chat = (index * 7) % CHATS
    // Ten minutes apart and oldest first: the first text is nearly four years old, the last ten
    // minutes.
    const at = new Date(Date.now() - (MESSAGES - index) * 10 * 60_000)
    // Adding 1000 keeps the ending at four digits, from 1001 to 2999.
    const handle = chat === 0 ? HANDLES.dana : `+1303555${1000 + chat}`
    file.addMessage(handle, `Text ${index}, about as long as most of them are.`, { at, isFromMe: index % 3 === 0, isRead: index % 97 > 0 })
  }
})

const backend = await startBackend()
// The app's modules read these as they load.
Object.assign(process.env, { KIROA_HOST_PLATFORM: 'darwin', KIROA_MESSAGES_DB: path, KIROA_WEBAPP_URL: backend.origin })
app.setPath('userData', home)
/**
 * Imported here and not at the top, since static imports load before any statement runs, and so
 * before the environment is set.
 */
const { storeSession } = await import('#main/core/session/stored-session.ts')
const { settings } = await import('#main/core/storage.ts')
const { connectImessage, disposeConnectionLifecycle } = await import('#main/texts/connection/connection-lifecycle.ts')
const { verifyImessageDevice } = await import('#main/texts/connection/device-verification.ts')
const { startImessageSync } = await import('#main/texts/connection/sync-consent.ts')
const { tick } = await import('#main/texts/live/live-ingest-watcher.ts')
const { listEligibleConversations } = await import('#main/texts/messages/local-conversations.ts')

let longestPauseMs = 0

/** The time of each round, during which pauses are watched. */
async function measure(rounds: number, work: () => Promise<void>): Promise<number[]> {
  const times: number[] = []
  const watch = monitorEventLoopDelay({ resolution: 1 })
  watch.enable()
  for (let round = 0; round < rounds; round++) {
    await wait(20)
    const start = performance.now()
    await work()
    times.push(performance.now() - start)
  }
  // A pause is noted only when the watch's timer next fires, so the loop must turn once more
  // before the watch stops.
  await wait(20)
  watch.disable()
  // The watch counts in nanoseconds: 35,000,000 become 35 ms.
  longestPauseMs = Math.max(longestPauseMs, watch.max / 1e6)
  return times
}

async function listFullPage(offset: number): Promise<void> {
  const page = await listEligibleConversations({ offset })
  // A short or failed page would be quick and flatter the figures.
  if (!page.ok || page.conversations.length !== 100) throw new Error('The page of conversations is not full')
}

const firstPages = await measure(ROUNDS, () => listFullPage(0))
const lastPages = await measure(3, () => listFullPage(CHATS - 100))

const user = backend.records.of('user').all()[0]!
const { token, organization_id: orgId } = backend.signIns.signIn(user.id)!
storeSession({ token, userId: user.id, orgId, userEmail: user.email })
/**
 * Dana's chat alone is synced, and from this moment on. The check for exactly one new text rests
 * on her 100 earlier ones staying out.
 */
const policy = { revision: 1, auto_sync_since: null, exclusions: [], dismissed_chats: [] }
backend.records
  .of('imessage_policy')
  .put({ ...policy, id: user.id, synced_chats: [{ handle: HANDLES.dana, enabled_at: new Date().toISOString() }] })
await connectImessage()
await verifyImessageDevice()
await startImessageSync()
/**
 * The first tick after the start is kept apart, which leaves 21 for the median.
 */
const [baseline = 0, ...ticks] = await measure(1 + ROUNDS, tick)

// A tick keeps its failures to itself, and one that fails is quick.
file.addMessage(HANDLES.dana, 'Something new')
await tick()
if (backend.texts.messagesOf(user.id).length !== 1) throw new Error('The ticks did not find exactly the one new text')

const ms = (time: number) => `${time.toFixed(0)} ms`
console.log(`Text sync with ${CHATS} chats and ${MESSAGES} messages`)
console.log(`  first page of conversations: ${ms(median(firstPages))}, ${ms(firstPages[0]!)} the first time (aim: under 200 ms)`)
console.log(`  last page: ${ms(median(lastPages))}`)
console.log(`  a tick with nothing new: ${ms(median(ticks))} (aim: under 20 ms); the first after the start ${ms(baseline)}`)
console.log(`  longest pause of the main process: ${ms(longestPauseMs)} (aim: under 50 ms)`)

disposeConnectionLifecycle()
file.close()
// The folder may go only when nothing is still being saved.
await Promise.all([backend.close(), settings().whenSaved()])
rmSync(home, { recursive: true })
