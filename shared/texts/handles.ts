import type { ImessageHandle } from './conversations.ts'

const HANDLE_SEPARATOR = ';-;'
/** A number without its country code has this many digits; fewer in common say nothing. */
const NATIONAL_NUMBER_DIGITS = 10

/** The other person of a one-to-one chat, as the chat's id spells them. */
export function handleFromChatId(chatId: string): string | null {
  const at = chatId.lastIndexOf(HANDLE_SEPARATOR)
  return at < 0 ? null : chatId.slice(at + HANDLE_SEPARATOR.length).trim() || null
}

/** Phone numbers keep their spelling: only the backend knows how to read them. */
export function normalizeImportHandle(handle: string): string {
  return classifyHandleKind(handle) === 'email' ? handle.trim().toLowerCase() : handle.trim()
}

export function classifyHandleKind(handle: string): ImessageHandle['kind'] {
  return handle.includes('@') ? 'email' : 'phone'
}

/** A handle as requests carry it, with its text unchanged. */
export function rawHandle(value: string): ImessageHandle {
  return { kind: classifyHandleKind(value), value }
}

/** Whether two handles are spelled alike, but for blanks around them and the case of an address. */
export function isSpelledAlike(a: string, b: string): boolean {
  return normalizeImportHandle(a) === normalizeImportHandle(b)
}

/** Whether two handles name the same person: a number matches itself with punctuation and with its country code. */
export function isSamePerson(a: string, b: string): boolean {
  if (isSpelledAlike(a, b)) return true
  const [first, second] = [phoneDigits(a), phoneDigits(b)]
  if (!first || !second) return false
  const [shorter, longer] = first.length <= second.length ? [first, second] : [second, first]
  return shorter === longer || (shorter.length >= NATIONAL_NUMBER_DIGITS && longer.endsWith(shorter))
}

function phoneDigits(handle: string): string | null {
  return classifyHandleKind(handle) === 'email' ? null : handle.replace(/\D/g, '')
}
