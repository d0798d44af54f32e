import { Journal, type Change } from './journal.ts'
import type { ObjectName, ObjectRecords } from './object-records.ts'

/** The records of one kind, by their ids, in the order in which they were made. */
export class Table<Row extends { id: string }> {
  readonly #rows: Map<string, Row>
  readonly #changed: (id: string, row?: Row) => void
  /** The rows by the value of each field that was asked for with `having`. */
  readonly #groups = new Map<keyof Row, Map<unknown, Map<string, Row>>>()

  constructor(rows: Map<string, Row>, changed: (id: string, row?: Row) => void) {
    this.#rows = rows
    this.#changed = changed
  }

  get(id: string): Row | undefined {
    return this.#rows.get(id)
  }

  all(): Row[] {
    return [...this.#rows.values()]
  }

  find(isMeant: (row: Row) => boolean): Row | undefined {
    return this.all().find(isMeant)
  }

  /** The records with this value in a field, found without a look at all the others. */
  having<Field extends keyof Row>(field: Field, value: Row[Field]): Row[] {
    if (!this.#groups.has(field)) {
      this.#groups.set(field, new Map())
      for (const row of this.#rows.values()) this.#addToGroup(field, row)
    }
    return [...(this.#groups.get(field)!.get(value)?.values() ?? [])]
  }

  put(row: Row): Row {
    const former = this.#rows.get(row.id)
    this.#rows.set(row.id, row)
    for (const [field, groups] of this.#groups) {
      if (former && former[field] !== row[field]) groups.get(former[field])?.delete(row.id)
      this.#addToGroup(field, row)
    }
    this.#changed(row.id, row)
    return row
  }

  /** Replaces some fields of a record that is there. */
  change(id: string, fields: Partial<Row>): Row {
    const row = this.#rows.get(id)
    if (!row) throw new Error(`There is no record ${id} to change`)
    return this.put({ ...row, ...fields })
  }

  delete(id: string): void {
    const row = this.#rows.get(id)
    if (!row) return
    this.#rows.delete(id)
    for (const [field, groups] of this.#groups) groups.get(row[field])?.delete(id)
    this.#changed(id)
  }

  #addToGroup(field: keyof Row, row: Row): void {
    const groups = this.#groups.get(field)!
    const group = groups.get(row[field]) ?? new Map<string, Row>()
    groups.set(row[field], group.set(row.id, row))
  }
}

/** All that the backend knows. */
export class Records {
  readonly #tables = new Map<string, Table<{ id: string }>>()
  readonly #journal: Journal | undefined

  private constructor(journal?: Journal, stored: Change[] = []) {
    this.#journal = journal
    const rows = new Map<string, Map<string, { id: string }>>()
    for (const [table, id, row] of stored) {
      if (!rows.has(table)) rows.set(table, new Map())
      rows.get(table)?.set(id, { ...row, id })
    }
    for (const [table, ofTable] of rows) this.#addTable(table, ofTable)
  }

  /** Opens the records of a folder. Without a folder they last as long as the program. */
  static async open(folder?: string): Promise<Records> {
    if (!folder) return new Records()
    const { journal, changes } = await Journal.open(folder)
    return new Records(journal, changes)
  }

  of<Name extends ObjectName>(name: Name): Table<ObjectRecords[Name]> {
    return (this.#tables.get(name) ?? this.#addTable(name, new Map())) as unknown as Table<ObjectRecords[Name]>
  }

  /** Waits until every change made so far would survive the end of the program. */
  async saved(): Promise<void> {
    await this.#journal?.written()
  }

  #addTable(name: string, rows: Map<string, { id: string }>): Table<{ id: string }> {
    const table = new Table(rows, (id, row) => this.#journal?.add(row ? [name, id, row] : [name, id]))
    this.#tables.set(name, table)
    return table
  }
}
