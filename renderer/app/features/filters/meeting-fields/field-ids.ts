import type { FieldReference, OrderedSorter } from '#packages/list-filter/index.ts'
import type { SortField } from '../model/sort-order.ts'

/** A field's id is its address as JSON, so the same field has the same id wherever it comes from. */
export function serializeConversationFieldPath(reference: FieldReference): string {
  return JSON.stringify(normalizeFieldPath(reference))
}

function normalizeFieldPath(reference: FieldReference): FieldReference {
  if (!('relationship_id' in reference)) return { path: reference.path }
  return { relationship_id: reference.relationship_id, field: normalizeFieldPath(reference.field) }
}

/** The id of a field of the meeting itself. */
export function coreFieldId(name: string): string {
  return serializeConversationFieldPath({ path: [name] })
}

export const DEFAULT_CONVERSATION_SORT: SortField[] = [
  { id: `${coreFieldId('starts_at')}-desc`, fieldId: coreFieldId('starts_at'), fieldLabel: 'Starts at', direction: 'desc' }
]

export function conversationSortFieldsToApi(rows: SortField[]): OrderedSorter[] {
  const order = rows.length > 0 ? rows : DEFAULT_CONVERSATION_SORT
  return order.map(({ fieldId, direction }) => ({ field: JSON.parse(fieldId) as FieldReference, order: direction }))
}
