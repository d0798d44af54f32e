import { create } from 'zustand'
import { omitKeys } from '../../base/lists/omit-keys.ts'
import { membersOf, readStoredJson, storeText } from '../../base/storage/page-storage.ts'
import { findFastMeetingQAChatThread } from './meeting-chat-index-store.ts'
import type { ChatAgent } from './stored-meeting-chat-index.ts'

const STORAGE_KEY = 'kiroa-desktop.unsent-words'
const QUESTIONS_STORAGE_KEY = 'kiroa-desktop.unsettled-questions'
/** What nobody has come back to for so long goes. */
const MAX_FIELDS = 200
/** The field of any chat that is about no meeting and not yet the backend's. */
const NEW_CHAT = 'new-chat'
/** Begins the field of a chat that the backend has, be it about a meeting or not. */
const CHAT_PREFIX = 'chat:'
/** Ends the field of what was written to a new chat before another new one took its place. */
const ASIDE = ':aside'

/** By the field that they belong in, the last written last. */
type Words = Readonly<Record<string, string>>

/** Words that have left their field, and of which nobody has heard yet that they arrived. */
interface Question {
  text: string
  /** The chat whose history has the question if it has arrived. Unknown until it is asked, and as long as the backend lacks that chat. */
  chatId?: string
  /** How many questions that chat had before it, which can have been the same words. */
  after?: number
  /** The question stands first in its field again: it has failed, or the chat or form that asked it is gone. */
  isBack?: boolean
  /** The next words stood there already when the question came back. */
  hasNext?: boolean
}

interface UnsentWords {
  /** Whose words these are. Until that is known, none are stored. */
  identityKey: string | null
  written: Words
  /** The last question of each field. */
  asked: Readonly<Record<string, Question>>
}

/**
 * What the user has written to the assistant and the backend does not have. Chats and forms come and go, and may be gone for good by the
 * time their user is back; so the words lie here and on the device, for this user alone, until they are sent or deleted. A question is in
 * its field, or under way, or has arrived: that is known from whoever asked it, and after them from the chat's history.
 */
export const useUnsentWords = create<UnsentWords>(() => ({ identityKey: null, written: {}, asked: {} }))

useUnsentWords.subscribe(({ identityKey, written, asked }) => {
  if (identityKey === null) return
  const underWay = Object.entries(asked).filter(([, { isBack }]) => !isBack)
  const fields = underWay.reduce((all, [field, { text }]) => withWords(all, field, text), written)
  storeText(localStorage, `${STORAGE_KEY}:${identityKey}`, JSON.stringify(Object.fromEntries(Object.entries(fields).slice(-MAX_FIELDS))))
  storeText(localStorage, `${QUESTIONS_STORAGE_KEY}:${identityKey}`, JSON.stringify(asked))
})

/** Brings a user's words back. Those that were under way when the last page or dock went are in their fields again. */
export function loadUnsentWords(identityKey: string): void {
  const storedUnder = (key: string) => Object.entries(membersOf(readStoredJson(localStorage, `${key}:${identityKey}`)))
  const written = Object.fromEntries(storedUnder(STORAGE_KEY).filter((entry): entry is [string, string] => typeof entry[1] === 'string'))
  const asked = storedUnder(QUESTIONS_STORAGE_KEY).flatMap(([field, question]): [string, Question][] => {
    const { text, chatId, after } = membersOf(question)
    const isKnown = typeof text === 'string' && typeof chatId === 'string' && typeof after === 'number'
    return isKnown ? [[field, { text, chatId, after, isBack: true }]] : []
  })
  useUnsentWords.setState({ identityKey, written, asked: Object.fromEntries(asked) })
}

interface Chat {
  meetingId?: string | null
  chatId: string | null
  agent?: ChatAgent | undefined
}

/** Each chat has its own field. One in which nothing has been asked has that of its page; quick questions have an id before that. */
export function composerField({ meetingId, chatId, agent }: Chat): string {
  const isNew = !chatId || (agent && !findFastMeetingQAChatThread(chatId))
  return isNew ? (meetingId ?? NEW_CHAT) : CHAT_PREFIX + chatId
}

export function asideField(field: string): string {
  return field + ASIDE
}

/** The chat with the user's last unsent words: one of those that are meant, or null for the page's new one. Undefined if there is none. */
export function lastWrittenChat(meetingId: string | null, isMeant: (chatId: string) => boolean): string | null | undefined {
  const newChat = composerField({ meetingId, chatId: null })
  const chatIds = Object.keys(useUnsentWords.getState().written).flatMap((field) => {
    if (field === newChat) return null
    const chatId = field.startsWith(CHAT_PREFIX) ? field.slice(CHAT_PREFIX.length) : ''
    return chatId && isMeant(chatId) ? chatId : []
  })
  return chatIds.at(-1)
}

export function readWords(field: string): string {
  return useUnsentWords.getState().written[field] ?? ''
}

export function writeWords(field: string, text: string): void {
  useUnsentWords.setState(({ written, asked }) => {
    const isGone = asked[field]?.isBack && !standsFirst(asked[field], text)
    return { written: withField(written, field, text), asked: isGone ? omitKeys(asked, [field]) : asked }
  })
}

/** A field goes for good, with what is written in it and with the question from it that is under way. */
export function forgetWords(field: string): void {
  useUnsentWords.setState(({ written, asked }) => ({ written: omitKeys(written, [field]), asked: omitKeys(asked, [field]) }))
}

/** Empties a field whose words are being sent, and answers with them. */
export function sendWords(field: string): string {
  return takeWords(field, readWords(field))
}

/** Sends what was not taken, as it stands in its field by now. What was written there meanwhile is the next question, and stays. */
export function sendWordsAgain(field: string): string {
  const text = readWords(field)
  const question = useUnsentWords.getState().asked[field]
  return takeWords(field, question?.hasNext && standsFirst(question, text) ? question.text : text)
}

/** Words go to the backend, from their field or from elsewhere, in a chat that has had so many questions. */
export function wordsAsked(field: string, text: string, chatId: string | null, after: number): void {
  useUnsentWords.setState(({ asked }) => ({ asked: { ...asked, [field]: { text, chatId: chatId ?? undefined, after } } }))
}

/** The backend has the question. If it is in its field once more, it goes from there. */
export function wordsArrived(field: string, text: string): void {
  useUnsentWords.setState(({ written, asked }) => {
    if (asked[field]?.text !== text) return {}
    const words = readWords(field)
    const isInField = asked[field].isBack && standsFirst(asked[field], words)
    return { asked: omitKeys(asked, [field]), written: isInField ? withField(written, field, words.slice(text.length + 1)) : written }
  })
}

/** A chat's history holds these questions, the oldest first: also the one of this field, if it is among those that came later. */
export function wordsStored(field: string, chatId: string | null, questions: string[]): void {
  const question = useUnsentWords.getState().asked[field]
  if (question?.chatId === chatId && questions.slice(question.after).includes(question.text)) wordsArrived(field, question.text)
}

/** Puts words that were not taken back into their field, before what has been written there since. */
export function returnWords(field: string, text: string): void {
  useUnsentWords.setState(({ written, asked }) => {
    const question = asked[field]?.text === text ? asked[field] : { text }
    return {
      written: withWords(written, field, text),
      asked: { ...asked, [field]: { ...question, isBack: true, hasNext: Boolean(written[field]) } }
    }
  })
}

/** A chat has got another field. What is written stays if the chat on screen is another one with the same field, as new ones have. */
export function moveWords(from: string, to: string, isOfShown: boolean): void {
  if (from === to) return
  useUnsentWords.setState(({ written, asked }) => {
    const { [from]: words, ...othersWritten } = written
    const { [from]: question, ...othersAsked } = asked
    return {
      written: words && !isOfShown ? withWords(othersWritten, to, words) : written,
      asked: question && !(isOfShown && question.isBack) ? { ...othersAsked, [to]: question } : asked
    }
  })
}

/** What is written in one field goes to another, before what is written there. */
export function passWordsOn(from: string, to: string): void {
  const words = readWords(from)
  writeWords(from, '')
  if (words) useUnsentWords.setState(({ written }) => ({ written: withWords(written, to, words) }))
}

/** Takes words from the beginning of their field, with the line break behind them. */
function takeWords(field: string, text: string): string {
  const question = { text: text.trim() }
  useUnsentWords.setState(({ written, asked }) => ({
    written: withField(written, field, readWords(field).slice(text.length + 1)),
    asked: { ...asked, [field]: question }
  }))
  return question.text
}

function standsFirst({ text }: Question, words: string): boolean {
  return `${words}\n`.startsWith(`${text}\n`)
}

function withField(fields: Words, field: string, text: string): Words {
  const others = omitKeys(fields, [field])
  return text ? { ...others, [field]: text } : others
}

function withWords(fields: Words, field: string, text: string): Words {
  return withField(fields, field, [text, fields[field]].filter(Boolean).join('\n'))
}
