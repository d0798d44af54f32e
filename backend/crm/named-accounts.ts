import type { AccountRecord } from '../storage/object-records.ts'
import type { Records } from '../storage/records.ts'

/** The customers that a text names, by the first word of their name. A recogniser may write that as two. */
export function accountsNamedIn(records: Records, text: string): AccountRecord[] {
  const words = text.toLowerCase().split(/[^\p{L}]+/u)
  const names = new Set([...words, ...words.slice(1).map((word, index) => `${words[index]}${word}`)])
  return records
    .of('account')
    .all()
    .filter(({ display_name }) => names.has(display_name.toLowerCase().split(' ')[0] ?? ''))
}
