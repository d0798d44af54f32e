import { hostPlatform } from '#native/host/host-platform.ts'
import type { ChatActivity, MessagesReader } from '#native/messages/messages-reader.ts'
import { detach } from '../../core/detach.ts'
import { errorName } from '../../core/errors/error-name.ts'
import { AUTH_EVENTS, authEmitter } from '../../core/session/auth-events.ts'
import { closeReader, openReader } from '../messages/open-reader.ts'
import { checkPhotonReadiness } from '../messages/photon-readiness.ts'
import { ChatWatermark, LATE_ARRIVAL_SPAN_MS } from './chat-watermark.ts'
import { getLiveIngestLease } from './live-ingest-lease.ts'
import { log } from './live-ingest-log.ts'
import { uploadNewRows, type Tick } from './upload-new-rows.ts'

const POLL_INTERVAL_MS = 20_000
/** Looked at in any case; further chats only if something may wait in them. */
const MAX_CHATS_PER_TICK = 50
/** In one upload. */
const MAX_MESSAGES_PER_CHAT = 50
/** A longer backlog goes on with the next tick, so that the other chats have their turn. */
const MAX_BACKLOG_PER_TICK = 10 * MAX_MESSAGES_PER_CHAT

/** How far the signed-in account's messages have been handled since the app started or the account signed in. */
class Progress {
  tickInFlight = false
  readonly watermarks = new Map<string, ChatWatermark>()
  readonly automaticBackfillTriggered = new Set<string>()
  /** When the tick began that took note of what was there already. Whatever has come since is new, in a new chat too. */
  baselineAt?: number
  /** When the last tick began that left nothing behind. */
  caughtUpAt?: number
}

let progress = new Progress()
let pollTimer: NodeJS.Timeout | undefined

export function startLiveIngestWatcher(): void {
  if (hostPlatform() === 'darwin') pollTimer ??= setInterval(() => detach(tick(), 'look for new texts'), POLL_INTERVAL_MS)
}

export function stopLiveIngestWatcher(): void {
  clearInterval(pollTimer)
  pollTimer = undefined
}

export function wireLiveIngestWatcherAuthHooks(): void {
  authEmitter.on(AUTH_EVENTS.LOGOUT, clearAccountScopedState)
  authEmitter.on(AUTH_EVENTS.LOGIN_SUCCESS, clearAccountScopedState)
}

/** Looks for new messages once, unless a tick is running. */
export async function tick(): Promise<void> {
  const mine = progress
  if (mine.tickInFlight || !getLiveIngestLease()) return
  mine.tickInFlight = true
  let reader: MessagesReader | undefined
  try {
    const isReady = (await checkPhotonReadiness()).state === 'ready'
    const lease = getLiveIngestLease()
    if (!isReady || !lease) return
    reader = await openReader()
    const isStopped = () => progress !== mine || !getLiveIngestLease()
    await processChats({ lease, isStopped, automaticBackfillTriggered: mine.automaticBackfillTriggered }, reader, mine)
  } catch (error) {
    log.warn('Live-ingest tick failed: %s', errorName(error))
  } finally {
    if (reader) await closeReader(reader, log, 'Live-ingest watcher')
    mine.tickInFlight = false
  }
}

/** A tick that still runs keeps the old progress, which nobody reads again. */
function clearAccountScopedState(): void {
  progress = new Progress()
}

async function processChats(thisTick: Tick, reader: MessagesReader, mine: Progress): Promise<void> {
  const startedAt = Date.now()
  let isCaughtUp = true
  for (const chat of await listActiveChats(reader, (mine.caughtUpAt ?? startedAt) - LATE_ARRIVAL_SPAN_MS)) {
    if (thisTick.isStopped()) return
    try {
      let watermark = mine.watermarks.get(chat.chatId)
      if (!watermark && mine.baselineAt === undefined) {
        mine.watermarks.set(chat.chatId, await takeBaseline(reader, chat, startedAt))
        continue
      }
      mine.watermarks.set(chat.chatId, (watermark ??= new ChatWatermark(chat.chatId, mine.baselineAt!)))
      if (!(await processChat(thisTick, reader, watermark))) isCaughtUp = false
    } catch (error) {
      isCaughtUp = false
      log.warn('Live-ingest chat failed: %s', errorName(error))
    }
  }
  mine.baselineAt ??= startedAt
  if (isCaughtUp || mine.caughtUpAt === undefined) mine.caughtUpAt = startedAt
}

/** The latest chats, and after them every one with a message since that time. */
async function listActiveChats(reader: MessagesReader, since: number): Promise<ChatActivity[]> {
  const isActive = ({ lastMessageAt }: ChatActivity) => lastMessageAt !== null && lastMessageAt.getTime() >= since
  const chats: ChatActivity[] = []
  for (let offset = 0; ; offset += MAX_CHATS_PER_TICK) {
    const page = await reader.listChatActivity({ limit: MAX_CHATS_PER_TICK, offset })
    chats.push(...(offset === 0 ? page : page.filter(isActive)))
    if (page.length < MAX_CHATS_PER_TICK || !page.every(isActive)) return chats
  }
}

/** What a chat holds at the first look is history, which only an import sends. */
async function takeBaseline(reader: MessagesReader, { chatId, lastMessageAt }: ChatActivity, now: number): Promise<ChatWatermark> {
  const watermark = new ChatWatermark(chatId, Math.min(lastMessageAt?.getTime() ?? now, now))
  watermark.advance(await watermark.readNewRows(reader))
  return watermark
}

/** Answers whether nothing is left for the next tick. */
async function processChat(thisTick: Tick, reader: MessagesReader, watermark: ChatWatermark): Promise<boolean> {
  const backlog = await watermark.readNewRows(reader, MAX_BACKLOG_PER_TICK)
  for (let start = 0; start < backlog.length; start += MAX_MESSAGES_PER_CHAT) {
    const rows = backlog.slice(start, start + MAX_MESSAGES_PER_CHAT)
    if ((await uploadNewRows(thisTick, watermark.chatId, rows)) === 'retry') return false
    watermark.advance(rows)
  }
  return backlog.length < MAX_BACKLOG_PER_TICK
}
