import { isRecord } from '../../base/storage/json.ts'
import { readStoredJson, storeText } from '../../base/storage/page-storage.ts'

export const MEETING_CHAT_AFFINITY_STORAGE_KEY = 'ask-kiroa.meeting-chat-affinity'

/** Holds what earlier versions stored, which did not say whose it was. */
const LEGACY_IDENTITY = '__legacy__'

/** The agent that answers quick questions while a meeting is being recorded. A full chat has none. */
export const FAST_MEETING_QA_AGENT = 'fastMeetingQAChat'
export type ChatAgent = typeof FAST_MEETING_QA_AGENT

export const PREVIOUS_CHAT_TITLE = 'Previous chat'

/** A chat that was held about a meeting. */
export interface ThreadDescriptor {
  chatId: string
  title: string
  /** ISO 8601. */
  lastMessagedAt: string | null
  agent?: ChatAgent
}

export interface MeetingChatEntry {
  lastChatId: string | null
  /** The newest first. */
  threads: ThreadDescriptor[]
}

/** By meeting id. */
export type MeetingChats = Record<string, MeetingChatEntry>

interface StoredMeetingChatIndex {
  version: 2
  identities: Record<string, { meetings: MeetingChats }>
}

/** One user's meetings. The first user without any adopts those of an earlier version. */
export function loadIdentity(identityKey: string): MeetingChats {
  const index = readStoredIndex()
  const { [LEGACY_IDENTITY]: legacy, ...identities } = index.identities
  const own = identities[identityKey]
  if (own || !legacy) return own?.meetings ?? {}
  writeStoredIndex({ ...index, identities: { ...identities, [identityKey]: legacy } })
  return legacy.meetings
}

/** Stores one user's meetings beside those of the others. */
export function updateCurrentIdentity(identityKey: string, meetings: MeetingChats): void {
  const index = readStoredIndex()
  writeStoredIndex({ ...index, identities: { ...index.identities, [identityKey]: { meetings } } })
}

/** The newest first, those without a time last. */
export function sortThreads(threads: ThreadDescriptor[]): ThreadDescriptor[] {
  return threads.toSorted((a, b) => (b.lastMessagedAt ?? '').localeCompare(a.lastMessagedAt ?? ''))
}

/** What is sound of the stored index. */
function readStoredIndex(): StoredMeetingChatIndex {
  const stored = readStoredJson(localStorage, MEETING_CHAT_AFFINITY_STORAGE_KEY)
  if (!isRecord(stored)) return emptyStoredIndex()
  if (stored.version !== 2 || !isRecord(stored.identities)) return readEarlierForm(stored)
  return { version: 2, identities: mapRecords(stored.identities, ({ meetings }) => ({ meetings: sanitizeMeetings(meetings) })) }
}

function writeStoredIndex(index: StoredMeetingChatIndex): void {
  storeText(localStorage, MEETING_CHAT_AFFINITY_STORAGE_KEY, JSON.stringify(index))
}

function emptyStoredIndex(): StoredMeetingChatIndex {
  return { version: 2, identities: {} }
}

/** One chat id for each meeting id. */
function readEarlierForm(stored: Record<string, unknown>): StoredMeetingChatIndex {
  const meetings = Object.entries(stored).flatMap(([meetingId, chatId]): [string, MeetingChatEntry][] => {
    if (!meetingId || !chatId || typeof chatId !== 'string') return []
    return [[meetingId, { lastChatId: chatId, threads: [{ chatId, title: PREVIOUS_CHAT_TITLE, lastMessagedAt: null }] }]]
  })
  if (meetings.length === 0) return emptyStoredIndex()
  return { version: 2, identities: { [LEGACY_IDENTITY]: { meetings: Object.fromEntries(meetings) } } }
}

function sanitizeMeetings(value: unknown): MeetingChats {
  return mapRecords(value, (entry) => {
    const valid = (Array.isArray(entry.threads) ? entry.threads : []).map(withPresentAgentName).filter(isThreadDescriptor)
    const threads = sortThreads([...new Map(valid.map((thread) => [thread.chatId, thread])).values()])
    const last = threads.find(({ chatId }) => chatId === entry.lastChatId) ?? threads[0]
    return { lastChatId: last?.chatId ?? null, threads }
  })
}

function withPresentAgentName(thread: unknown): unknown {
  return isRecord(thread) && thread.agent === 'meeting-qa' ? { ...thread, agent: FAST_MEETING_QA_AGENT } : thread
}

function isThreadDescriptor(value: unknown): value is ThreadDescriptor {
  if (!isRecord(value)) return false
  const { chatId, title, agent, lastMessagedAt } = value
  return (
    typeof chatId === 'string' &&
    chatId !== '' &&
    typeof title === 'string' &&
    (agent === undefined || agent === FAST_MEETING_QA_AGENT) &&
    (lastMessagedAt === null || typeof lastMessagedAt === 'string')
  )
}

/** Converts the members that have a name and are objects, and drops the others. */
function mapRecords<Result>(value: unknown, convert: (member: Record<string, unknown>) => Result): Record<string, Result> {
  const members = isRecord(value) ? Object.entries(value) : []
  return Object.fromEntries(members.flatMap(([name, member]) => (name && isRecord(member) ? [[name, convert(member)] as const] : [])))
}
