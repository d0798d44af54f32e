import { isRecord } from '../../../base/storage/json.ts'
import { isUuid } from '../is-uuid.ts'
import { safeStringify, titleCaseFromSnake } from '../message-text/tool-text.ts'

const PRIMARY_DISPLAY_FIELDS = ['display_name', 'displayName', 'full_name', 'fullName', 'name', 'title', 'label']
const SECONDARY_DISPLAY_FIELDS = ['email', 'phone']

/** The keys and places that lead from a tool's input to something in it. */
export type FieldPath = (string | number)[]

/** One of the records that a tool is to change. */
interface ApprovalEntity {
  value: Record<string, unknown>
  path: FieldPath
}

/** An input that is nothing but a list of records gives these; any other is one record itself. */
export function normalizeDesktopApprovalEntities(input: unknown): { entities: ApprovalEntity[]; isMultiple: boolean } {
  const { object_display_name: _title, ...value } = isRecord(input) ? input : input ? { input } : {}
  const [[key, list] = ['', undefined], ...others] = Object.entries(value)
  const isList = others.length === 0 && Array.isArray(list) && list.length > 0 && list.every(isRecord)
  const entities = isList ? list.map((item, place) => ({ value: item, path: [key, place] })) : [{ value, path: [] }]
  return { entities, isMultiple: entities.length > 1 }
}

export function getDesktopApprovalFields(entity: ApprovalEntity): { key: string; value: unknown; path: FieldPath }[] {
  return partsOf(entity.value).map(([key, value]) => ({ key, value, path: [...entity.path, key] }))
}

export function formatFieldLabel(key: string): string {
  return titleCaseFromSnake(key.replace(/_ids?$/, ''))
}

export function isPrimitive(value: unknown): value is string | number | boolean {
  return ['string', 'number', 'boolean'].includes(typeof value)
}

function formatPrimitive(value: string | number | boolean | null | undefined): string {
  if (typeof value === 'boolean') return value ? 'Yes' : 'No'
  return String(value ?? '') || '—'
}

export function formatValue(value: unknown): string {
  return isPrimitive(value) || value === null || value === undefined ? formatPrimitive(value) : safeStringify(value, 2)
}

/** The parts of an object. Ids, which nobody can read, come last. */
export function partsOf(record: Record<string, unknown>): [string, unknown][] {
  const isId = (value: unknown): boolean => isUuid(value) || (Array.isArray(value) && value.length > 0 && value.every(isId))
  return Object.entries(record).toSorted(([, one], [, other]) => Number(isId(one)) - Number(isId(other)))
}

/** What holds nothing but a name, as that name; all else as it is. */
export function withPlainNames(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withPlainNames)
  return (isRecord(value) && Object.keys(value).length === 1 && pickDisplayLabel(value)) || value
}

/** What only says which record is meant, by its id and a name. */
export function namedRecordOf(value: unknown): { id: string; name: string } | undefined {
  if (!isRecord(value) || !isUuid(value.id)) return undefined
  const { id, ...parts } = value
  const name = Object.keys(parts).length === 1 && pickDisplayLabel(parts)
  return name ? { id, name } : undefined
}

function pickDisplayLabel(record: Record<string, unknown>): string | null {
  const candidates = [...PRIMARY_DISPLAY_FIELDS, ...SECONDARY_DISPLAY_FIELDS].map((field) => record[field])
  return candidates.find((text): text is string => typeof text === 'string' && text.trim() !== '') ?? null
}
