import { create } from 'zustand'
import { omitKeys } from '../../base/lists/omit-keys.ts'
import { membersOf, readStoredJson, storeText } from '../../base/storage/page-storage.ts'

const STORAGE_KEY = 'kiroa-desktop.unsent-words'
/** What nobody has come back to for so long goes. */
const MAX_FIELDS = 200
/** The field of any chat that is about no meeting and not yet the backend's. */
const NEW_CHAT = 'new-chat'

/** By the field that they belong in, the last written last. */
type Words = Readonly<Record<string, string>>

interface UnsentWords {
  /** Whose words these are. Until that is known, none are stored. */
  identityKey: string | null
  written: Words
  /** They have left their field, and are back in it if the backend does not take them. */
  underWay: Words
  /** They came back to a field in which the next words stood already, and are before these. */
  returned: Words
}

/**
 * What the user has written to the assistant and the backend does not have. Chats and forms come and go, and may be gone for good by the
 * time their user is back; so the words lie here and on the device, for this user alone, until they are sent or deleted.
 */
export const useUnsentWords = create<UnsentWords>(() => ({ identityKey: null, written: {}, underWay: {}, returned: {} }))

useUnsentWords.subscribe(({ identityKey, written, underWay }) => {
  if (identityKey === null) return
  const fields = Object.entries(underWay).reduce((all, [field, text]) => withWords(all, field, text), written)
  storeText(localStorage, storageKeyOf(identityKey), JSON.stringify(Object.fromEntries(Object.entries(fields).slice(-MAX_FIELDS))))
})

/** Brings a user's words back. Those that were under way when the last page or dock went are in their fields again. */
export function loadUnsentWords(identityKey: string): void {
  const stored = Object.entries(membersOf(readStoredJson(localStorage, storageKeyOf(identityKey))))
  const written = Object.fromEntries(stored.filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
  useUnsentWords.setState({ identityKey, written, underWay: {}, returned: {} })
}

/** A meeting has one field for all its chats, since the one that is shown changes as a recording begins and ends. */
export function composerField({ meetingId, chatId }: { meetingId?: string | null; chatId: string | null }): string {
  return meetingId ?? chatId ?? NEW_CHAT
}

export function readWords(field: string): string {
  return useUnsentWords.getState().written[field] ?? ''
}

export function writeWords(field: string, text: string): void {
  useUnsentWords.setState(({ written }) => {
    const others = omitKeys(written, [field])
    return { written: text ? { ...others, [field]: text } : others }
  })
}

/** Empties a field whose words are being sent, and answers with them. */
export function sendWords(field: string): string {
  return takeWords(field, readWords(field))
}

/** Sends what was not taken, as it stands in its field by now. What was written there meanwhile is the next question, and stays. */
export function sendWordsAgain(field: string): string {
  const text = readWords(field)
  const returned = useUnsentWords.getState().returned[field]
  return takeWords(field, returned && text.startsWith(`${returned}\n`) ? returned : text)
}

export function wordsArrived(field: string): void {
  useUnsentWords.setState(({ underWay }) => ({ underWay: omitKeys(underWay, [field]) }))
}

/** Puts words that were not taken back into their field, before what has been written there since. */
export function returnWords(field: string, text: string): void {
  useUnsentWords.setState(({ written, underWay, returned }) => ({
    written: withWords(written, field, text),
    underWay: omitKeys(underWay, [field]),
    returned: written[field] ? { ...returned, [field]: text } : omitKeys(returned, [field])
  }))
}

/** A chat has got another field. If it was a new one and another is on screen by now, what is written belongs to that. */
export function moveWords(from: string, to: string, isOnScreen: boolean): void {
  if (from === to) return
  const moved = (words: Words) => (words[from] ? withWords(omitKeys(words, [from]), to, words[from]) : words)
  useUnsentWords.setState(({ written, underWay }) => ({
    written: isOnScreen || from !== NEW_CHAT ? moved(written) : written,
    underWay: moved(underWay)
  }))
}

/** Takes words from the beginning of their field, with the line break behind them. */
function takeWords(field: string, text: string): string {
  const rest = readWords(field).slice(text.length + 1)
  useUnsentWords.setState(({ written, underWay }) => ({
    written: rest ? { ...written, [field]: rest } : omitKeys(written, [field]),
    underWay: { ...underWay, [field]: text }
  }))
  return text.trim()
}

function withWords(fields: Words, field: string, text: string): Words {
  return { ...omitKeys(fields, [field]), [field]: [text, fields[field]].filter(Boolean).join('\n') }
}

function storageKeyOf(identityKey: string): string {
  return `${STORAGE_KEY}:${identityKey}`
}
