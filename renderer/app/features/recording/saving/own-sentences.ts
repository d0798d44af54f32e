import { readStoredText, removeStoredText, storeText } from '../../../base/storage/page-storage.ts'

const KEY_PREFIX = 'kiroa-desktop.own-sentences:'
/** Months of calls, in a tenth of the storage. */
const MAX_MEETINGS = 500

interface Sentence {
  speaker: string | null
  text: string
}

/** This user has said it into this computer's microphone, and the backend has it. */
export function rememberOwnSentence(userId: string, meetingId: string, sentence: Sentence): void {
  const key = keyOf(userId, meetingId)
  const known = readStoredText(localStorage, key)
  if (known === undefined) makeRoom()
  // The time comes first, by which the oldest meeting is found.
  storeText(localStorage, key, `${known ?? Date.now()} ${fingerprintOf(sentence)}`)
}

/**
 * Tells which of a meeting's saved sentences this user has said. The backend tells no more of them than a name, which is "Speaker 1"
 * for the voice of everybody who records. What a colleague has said in the same words could be either's, and so is nobody's.
 */
export function ownSentencesIn(sentences: readonly Sentence[], userId: string, meetingId: string): (sentence: Sentence) => boolean {
  const [, ...own] = readStoredText(localStorage, keyOf(userId, meetingId))?.split(' ') ?? []
  const [said, saved] = [countsOf(own), countsOf(sentences.map(fingerprintOf))]
  return (sentence) => {
    const fingerprint = fingerprintOf(sentence)
    return (said.get(fingerprint) ?? 0) >= (saved.get(fingerprint) ?? 1)
  }
}

function makeRoom(): void {
  const stored = Object.entries<string>(localStorage).filter(([key]) => key.startsWith(KEY_PREFIX))
  const [oldest] = stored.sort(([, one], [, other]) => parseInt(one) - parseInt(other))
  if (oldest && stored.length >= MAX_MEETINGS) removeStoredText(localStorage, oldest[0])
}

function keyOf(userId: string, meetingId: string): string {
  return `${KEY_PREFIX}${userId}/${meetingId}`
}

/** What was said is not to be read in the storage. */
function fingerprintOf({ speaker, text }: Sentence): string {
  let hash = 0
  for (const character of `${speaker}: ${text.trim()}`) hash = (Math.imul(hash, 31) + character.codePointAt(0)!) >>> 0
  return hash.toString(36)
}

function countsOf(fingerprints: readonly string[]): Map<string, number> {
  const counts = new Map<string, number>()
  for (const fingerprint of fingerprints) counts.set(fingerprint, (counts.get(fingerprint) ?? 0) + 1)
  return counts
}
