import { accountMap } from '../account.ts'

const PROMPT_SNOOZE_MS = 24 * 60 * 60_000

/** When each contact may be asked about again. */
const snoozes = accountMap('imessage.prompt_snoozes')

export function snoozeContact(contactId: string): void {
  snoozes.write({ ...snoozes.read(), [contactId]: new Date(Date.now() + PROMPT_SNOOZE_MS).toISOString() })
}

/** Forgets a snooze that has ended. */
export function isContactSnoozed(contactId: string, now = Date.now()): boolean {
  const { [contactId]: endsAt, ...others } = snoozes.read()
  if (endsAt === undefined) return false
  if (Date.parse(endsAt) > now) return true
  snoozes.write(others)
  return false
}
