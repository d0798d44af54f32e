import { Journal, type Change } from './journal.ts'
import type { ObjectName, ObjectRecords } from './object-records.ts'

/** The records of one kind, by their ids, in the order in which they were made. */
export class Table<Row extends { id: string }> {
  readonly #rows: Map<string, Row>
  readonly #changed: (id: string, row?: Row) => void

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

  put(row: Row): Row {
    this.#rows.set(row.id, row)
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
    if (this.#rows.delete(id)) this.#changed(id)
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
