import { translate } from '#packages/i18n/index.ts'
import type { CustomWord } from '#packages/openapi-client/operations/index.ts'

/** One thing done to the list. It is done twice: to the list on the screen, and to the one that the backend holds by then. */
export type CustomWordsChange = (words: CustomWord[]) => CustomWord[]

/** The word cannot stand in the list; the message tells the user why. */
export class InvalidCustomWordError extends Error {}

/** Somebody has changed or deleted the word that was being edited. */
export class CustomWordGoneError extends Error {}

export function adding(draft: string, userId: string): CustomWordsChange {
  return (words) => [...words, { word: checked(draft, words), description: null, created_user_id: userId }]
}

export function editing(target: CustomWord, draft: string): CustomWordsChange {
  return (words) => {
    const position = positionOf(target, words)
    const edited = words[position]
    if (!edited) throw new CustomWordGoneError()
    const { description = null, created_user_id } = edited
    return words.with(position, { word: checked(draft, words, position), description, created_user_id })
  }
}

export function deleting(target: CustomWord): CustomWordsChange {
  return (words) => {
    const position = positionOf(target, words)
    return words.filter((_, index) => index !== position)
  }
}

/** Entries have no id, and their places shift: one is known by its word and by who added it. */
export function positionOf(target: CustomWord, words: CustomWord[]): number {
  return words.findIndex(({ word, created_user_id }) => word === target.word && created_user_id === target.created_user_id)
}

export function normalizeCustomWord(word: string): string {
  return word.trim().normalize('NFC')
}

/** Why the word cannot be saved, if there is a reason. The position is that of the entry which it replaces. */
export function validateCustomWord(word: string, words: CustomWord[], position?: number): string | undefined {
  const normalized = normalizeCustomWord(word)
  if (!normalized) return translate('desktop:settings.customWords.required', 'Enter a word or phrase.')
  if (!/^[\p{L}\s]+$/u.test(normalized)) return translate('desktop:settings.customWords.lettersOnly', 'Use letters and spaces only.')
  const isSame = (other: CustomWord) => normalizeCustomWord(other.word).toLocaleLowerCase() === normalized.toLocaleLowerCase()
  if (words.some((other, index) => index !== position && isSame(other)))
    return translate('desktop:settings.customWords.duplicate', 'That word or phrase is already on the list.')
  return undefined
}

function checked(draft: string, words: CustomWord[], position?: number): string {
  const message = validateCustomWord(draft, words, position)
  if (message) throw new InvalidCustomWordError(message)
  return normalizeCustomWord(draft)
}
