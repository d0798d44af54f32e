/*
 * Narrows the rows of one object type by id and then by filter, sorts what is left and cuts the
 * page last, so that the page counts describe the whole filtered result. Rows, field values and
 * related records all come from one VisibleRecords made for the user. The lookup of a single
 * record goes to the stored records instead and applies the visibility check of the object type
 * itself.
 */
import type { FieldReference, ListAnswer, ListRequest, ObjectIdentifier, RecordEntry, SortingSpec } from '#packages/list-filter/index.ts'
import { invalid, notFound } from '../http/problem.ts'
import type { ObjectName, ObjectRecords, UserRecord } from '../storage/object-records.ts'
import type { ListParts } from './list-parts.ts'
import { compareValues, matchesFilter, type FieldContent } from './matches-filter.ts'
import { objectType } from './object-types.ts'
import { VisibleRecords, type Data } from './visible-records.ts'

const DEFAULT_PAGE_SIZE = 50

/** Answers a list request for one kind of record: the filter, the order, one page, and the related records that were asked for. */
export function listObjects<Name extends ObjectName>(
  parts: ListParts,
  user: UserRecord,
  name: Name,
  request: ListRequest
): ListAnswer<RecordEntry<ObjectRecords[Name]>> {
  const { record_id: recordId, filter_spec: filterSpec, sorting_spec: sortingSpec } = request
  for (const spec of [filterSpec, sortingSpec]) if (spec) requireObject(spec.primary_object_identifier, name)
  const visible = new VisibleRecords(parts, user)
  let rows = visible.all(name)
  if (recordId !== undefined) rows = rows.filter(({ id }) => id === recordId)
  // Checked before the filter runs: an unknown id is an error, but a record that the filter then
  // drops gives an empty list.
  if (recordId !== undefined && rows.length === 0) throw notFound(`There is no ${name} ${recordId}`)
  // Taken once, so that every row is judged against the same moment.
  const now = new Date()
  if (filterSpec) rows = rows.filter((row) => matchesFilter(filterSpec.filter, (field) => visible.read(name, row, field), now))
  if (sortingSpec) rows = sortRows(rows, sortingSpec, (row, field) => visible.read(name, row, field))

  const { page_index: pageIndex = 1, page_size: pageSize = DEFAULT_PAGE_SIZE } = request.cursor ?? {}
  // Pages count from 1: page 2 of size 50 takes rows 50 to 99, and a page past the end is empty.
  const page = rows.slice((pageIndex - 1) * pageSize, pageIndex * pageSize)
  const relationships = (request.ordered_object_fields ?? []).flatMap((field) =>
    'path' in field ? field.fetch_relationship_ids : field.relationship_id
  )
  return {
    list_data: page.map((row) => {
      const related = relationships.map((id) => [id, visible.related(name, row, id).map((data) => ({ data }))] as const)
      const data = row as unknown as ObjectRecords[Name]
      return { data, related_records: Object.fromEntries(related), is_editable: objectType(name).isEditable?.(data, user) ?? true }
    }),
    cursor: {
      page_index: pageIndex,
      has_more: rows.length > pageIndex * pageSize,
      total_page_number: Math.max(1, Math.ceil(rows.length / pageSize))
    }
  }
}

/** One record as a list would show it, or none that this person may see. */
export function findObject<Name extends ObjectName>(
  parts: ListParts,
  user: UserRecord,
  name: Name,
  id: string
): ObjectRecords[Name] | undefined {
  const row = parts.records.of(name).get(id)
  // A hidden record and a missing one both give undefined, so callers cannot tell them apart. A
  // type without isVisible hides nothing here.
  return row && (objectType(name).isVisible?.(row, user, parts.records) ?? true) ? row : undefined
}

function sortRows(
  rows: Data[],
  { ordered_sorters: sorters }: SortingSpec,
  read: (data: Data, field: FieldReference) => FieldContent
): Data[] {
  // Reads the keys once per row, not at each comparison. Only the first value of a field counts,
  // and none becomes null.
  const keyed = rows.map((row) => ({ row, keys: sorters.map(({ field }) => read(row, field).values[0] ?? null) }))
  keyed.sort((one, other) => {
    for (const [index, { order }] of sorters.entries()) {
      const [first, second] = [one.keys[index], other.keys[index]]
      if (first === second) continue
      // What has no value comes last either way.
      if (first === null || second === null) return first === null ? 1 : -1
      const difference = compareValues(first, second)
      // Only this result is turned round for descending order, which keeps the rule for null above
      // independent of direction.
      if (difference !== 0) return order === 'asc' ? difference : -difference
    }
    // Rows equal in all sorters keep their earlier order, as the sort is stable.
    return 0
  })
  return keyed.map(({ row }) => row)
}

function requireObject(identifier: ObjectIdentifier, name: ObjectName): void {
  if (identifier.object_kind !== 'STANDARD' || identifier.object_name !== name) throw invalid(`This operation lists the object "${name}"`)
}
