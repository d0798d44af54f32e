import type { FieldReference } from '#packages/list-filter/index.ts'
import { invalid } from '../http/problem.ts'
import type { ObjectName, ObjectRecords, UserRecord } from '../storage/object-records.ts'
import type { ListParts } from './list-parts.ts'
import type { FieldContent } from './matches-filter.ts'
import { objectType, type Relationship } from './object-types.ts'

/** A record with all its fields, those that aren't stored too. */
export type Data = Record<string, unknown> & { id: string }

/** The records as one person sees them. */
export class VisibleRecords {
  readonly #parts: ListParts
  readonly #user: UserRecord

  constructor(parts: ListParts, user: UserRecord) {
    this.#parts = parts
    this.#user = user
  }

  all(name: ObjectName): Data[] {
    const rows = this.#parts.records.of<ObjectName>(name).all()
    return rows.flatMap((row) => this.#view(name, row))
  }

  /** The records at the other end of a relationship. */
  related(name: ObjectName, data: Data, relationshipId: string): Data[] {
    const { to, ids } = relationshipOf(name, relationshipId)
    const table = this.#parts.records.of<ObjectName>(to)
    return ids(data as never, this.#parts.records).flatMap((id) => this.#view(to, table.get(id)))
  }

  /** Reads a field of a record, or that field of all the records related to it. */
  read(name: ObjectName, data: Data, field: FieldReference): FieldContent {
    if ('path' in field) return readPath(name, data, field.path)
    const { to } = relationshipOf(name, field.relationship_id)
    const contents = this.related(name, data, field.relationship_id).map((row) => this.read(to, row, field.field))
    return { values: contents.flatMap(({ values }) => values), isList: contents.some(({ isList }) => isList) }
  }

  /** One record in a list, which is empty where it is missing or hidden. */
  #view(name: ObjectName, row: ObjectRecords[ObjectName] | undefined): Data[] {
    const { isVisible, present } = objectType<ObjectName>(name)
    if (!row || isVisible?.(row, this.#user, this.#parts.records) === false) return []
    return [{ ...row, ...present?.(row, this.#parts, this.#user) }]
  }
}

function relationshipOf(name: ObjectName, id: string): Relationship<ObjectRecords[ObjectName]> {
  const relationship = objectType<ObjectName>(name).relationships?.[id]
  if (!relationship) throw invalid(`${name} has no relationship "${id}"`)
  return relationship
}

function readPath(name: ObjectName, data: Data, [first = '', ...rest]: string[]): FieldContent {
  if (!(first in data)) throw invalid(`${name} has no field "${first}"`)
  const value = rest.reduce<unknown>((outer, key) => (outer as Record<string, unknown> | null | undefined)?.[key], data[first])
  return Array.isArray(value) ? { values: value, isList: true } : { values: [value], isList: false }
}
