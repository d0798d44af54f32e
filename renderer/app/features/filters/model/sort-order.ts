import type { IconView } from '#packages/ui/index.ts'
import { getAllFieldsFromHierarchy, type FieldNode, type TreeField } from './filter-field.ts'

/** Something that a list can be sorted by. */
export interface SortableField extends TreeField {
  type: 'field'
}

export type SortFieldDefinition = FieldNode<SortableField>

export type SortDirection = 'asc' | 'desc'

/** One entry of a sort order. The first decides; the next ones order what it leaves equal. */
export interface SortField {
  id: string
  fieldId: string
  fieldLabel: string
  direction: SortDirection
  icon?: IconView
}

/** A row of the sorter, which may have no field yet. */
export interface SortRow extends Partial<SortField> {
  id: string
  direction: SortDirection
  isEmpty: boolean
}

export function createEmptySortRow(): SortRow {
  return { id: `empty-${Date.now()}`, direction: 'asc', isEmpty: true }
}

export function valueToInternalRows(value: SortField[]): SortRow[] {
  return value.length === 0 ? [createEmptySortRow()] : value.map((entry) => ({ ...entry, isEmpty: false }))
}

export function internalRowsToValue(rows: SortRow[]): SortField[] {
  return rows.flatMap(({ id, fieldId, fieldLabel = '', direction, icon, isEmpty }) =>
    isEmpty || !fieldId ? [] : [{ id, fieldId, fieldLabel, direction, icon }]
  )
}

export function findSortField(fields: SortFieldDefinition[], fieldId: string): SortableField | undefined {
  return getAllFieldsFromHierarchy<SortableField>(fields).find(({ id }) => id === fieldId)
}

export function getAllSelectableFields(fields: SortFieldDefinition[]): SortableField[] {
  return getAllFieldsFromHierarchy<SortableField>(fields).filter(({ disabled }) => !disabled)
}

/** Puts a row with a field in the place of another. Empty rows come last. Undefined where either is no such row. */
export function moveSortRow(rows: SortRow[], movedId: string, targetId: string): SortRow[] | undefined {
  const filled = rows.filter(({ isEmpty }) => !isEmpty)
  const from = filled.findIndex(({ id }) => id === movedId)
  const to = filled.findIndex(({ id }) => id === targetId)
  if (from < 0 || to < 0 || from === to) return undefined
  return [...filled.toSpliced(from, 1).toSpliced(to, 0, filled[from]!), ...rows.filter(({ isEmpty }) => isEmpty)]
}
