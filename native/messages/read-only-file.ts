import { createRequire } from 'node:module'
import { pathToFileURL } from 'node:url'
import { Worker, type MessagePort } from 'node:worker_threads'
import type Database from 'libsql'

export type BoundValues = Record<string, string | number>

type Task = { file: number } & ({ open: string } | { sql: string; values: BoundValues } | { close: true })
type Outcome = { rows: unknown[]; failure?: undefined } | { failure: string; code: unknown }

/** An SQLite file that is open for reading. Its queries run on another thread, so that none of them pauses this one. */
export class ReadOnlyFile {
  static #opened = 0
  readonly #file = ++ReadOnlyFile.#opened
  readonly #thread: SqliteThread

  private constructor(thread: SqliteThread) {
    this.#thread = thread
  }

  static async open(path: string): Promise<ReadOnlyFile> {
    const file = new ReadOnlyFile(SqliteThread.shared())
    await file.#thread.run({ file: file.#file, open: `${pathToFileURL(path).href}?mode=ro` })
    return file
  }

  async all<Row>(sql: string, values: BoundValues): Promise<Row[]> {
    return (await this.#thread.run({ file: this.#file, sql, values })) as Row[]
  }

  async close(): Promise<void> {
    await this.#thread.run({ file: this.#file, close: true })
  }
}

/** The one thread that all files share: starting it takes longer than most queries. It answers in order. */
class SqliteThread {
  static #shared: SqliteThread | undefined
  readonly #worker: Worker
  readonly #waiting: { resolve: (rows: unknown[]) => void; reject: (error: Error) => void }[] = []
  #end: Error | undefined

  static shared(): SqliteThread {
    if (!this.#shared || this.#shared.#end) this.#shared = new SqliteThread()
    return this.#shared
  }

  private constructor() {
    const script = `const { parentPort, workerData } = require('node:worker_threads'); (${String(serve)})(parentPort, require(workerData))`
    this.#worker = new Worker(script, { eval: true, execArgv: [], workerData: createRequire(import.meta.url).resolve('libsql') })
    this.#worker.on('message', (outcome: Outcome) => this.#settle(outcome))
    this.#worker.on('error', (error: Error) => this.#ended(error))
    this.#worker.on('exit', () => this.#ended(new Error('The SQLite thread has ended')))
  }

  run(task: Task): Promise<unknown[]> {
    if (this.#end) return Promise.reject(this.#end)
    this.#worker.ref()
    this.#worker.postMessage(task)
    return new Promise((resolve, reject) => this.#waiting.push({ resolve, reject }))
  }

  #settle(outcome: Outcome): void {
    const caller = this.#waiting.shift()
    if (this.#waiting.length === 0) this.#worker.unref()
    if (outcome.failure === undefined) caller?.resolve(outcome.rows)
    else caller?.reject(Object.assign(new Error(outcome.failure), { name: 'SqliteError', code: outcome.code }))
  }

  #ended(error: Error): void {
    this.#end ??= error
    for (const { reject } of this.#waiting.splice(0)) reject(this.#end)
  }
}

/**
 * What the thread does. It gets there as text, so it may use nothing from outside itself.
 *
 * The library lets go of a closed connection's file only when its statements are collected as garbage. So a file is attached
 * to a connection without a file of its own and detached again, and the connection waits for the next one.
 */
function serve(port: MessagePort, Sqlite: typeof Database): void {
  type Connection = { database: Database.Database; statements: Map<string, Database.Statement> }
  const inUse = new Map<number, Connection>()
  const idle: Connection[] = []

  const all = ({ database, statements }: Connection, sql: string, values: BoundValues) => {
    const statement = statements.get(sql) ?? database.prepare(sql)
    statements.set(sql, statement)
    return statement.all(values)
  }

  const perform = (task: Task): unknown[] => {
    if ('open' in task) {
      const connection = idle.pop() ?? { database: new Sqlite(':memory:', { timeout: 2000 }), statements: new Map() }
      connection.database.prepare('ATTACH :address AS file').run({ address: task.open })
      inUse.set(task.file, connection)
      return []
    }
    const connection = inUse.get(task.file)
    if ('sql' in task) {
      if (!connection) throw new Error('The file is closed')
      return all(connection, task.sql, task.values)
    }
    if (connection) {
      inUse.delete(task.file)
      connection.database.exec('DETACH file')
      idle.push(connection)
    }
    return []
  }

  port.on('message', (task: Task) => {
    try {
      port.postMessage({ rows: perform(task) } satisfies Outcome)
    } catch (error) {
      const { message, code } = error as { message?: string; code?: unknown }
      port.postMessage({ failure: message ?? 'The query failed', code } satisfies Outcome)
    }
  })
}
