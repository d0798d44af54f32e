/*
 * Reduces list replies of several shapes to options. recordsToOptions finds the array, unwraps
 * entries that hold their record under 'data' and drops those without a text id; optionLabel then
 * takes the first usable text for the kind.
 */
import { translate } from '#packages/i18n/index.ts'
import { isRecordValue } from '../../model/condition.ts'
import type { FieldOption } from '../../model/filter-field.ts'

/** What names a record best. */
export type LabelKind = 'default' | 'user' | 'event' | 'mailbox'

/** The backend's lists have several shapes. */
const LIST_KEYS = ['list_data', 'data', 'items', 'email_accounts', 'permission_set_groups']

export function recordsToOptions({ data }: { data?: unknown }, kind: LabelKind = 'default'): FieldOption[] {
  // The first key that holds an array wins, even an empty one. A reply that is no record is taken
  // as the list itself.
  const entries = isRecordValue(data) ? LIST_KEYS.map((key) => data[key]).find(Array.isArray) : data
  if (!Array.isArray(entries)) return []
  return entries
    .map((entry: unknown) => (isRecordValue(entry) && 'data' in entry ? entry.data : entry))
    .filter(isRecordValue)
    .flatMap((record) => (typeof record.id === 'string' ? [{ value: record.id, label: optionLabel(record, kind) }] : []))
}

export function optionLabel(record: Record<string, unknown>, kind: LabelKind = 'default'): string {
  const email = textOf(record.email ?? record.primary_email)
  // The trim leaves 'Ann' where there is no last name, and textOf turns the '' of a nameless
  // record into undefined.
  const fullName = textOf(`${textOf(record.first_name) ?? ''} ${textOf(record.last_name) ?? ''}`.trim())
  const best = {
    default: undefined,
    mailbox: email,
    user: fullName && email ? `${fullName} (${email})` : fullName,
    event: record.scheduler_title
  }[kind]
  // Order is preference: a user with nothing but an email has no best label and ends up with the
  // email.
  const candidates = [best, record.display_name, record.name, record.scheduler_title, record.event_title, fullName, email, record.id]
  return candidates.map(textOf).find(Boolean) ?? translate('desktop:filters.unknownRecord', 'Unknown')
}

function textOf(value: unknown): string | undefined {
  return typeof value === 'string' && value.trim() ? value : undefined
}
