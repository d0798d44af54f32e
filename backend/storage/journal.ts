import { appendFile, chmod, mkdir, readFile, rename, writeFile } from 'node:fs/promises'
import { join } from 'node:path'

/** One change of one record; without a record it was deleted. */
export type Change = [table: string, id: string, record?: object]

/**
 * The file in which the records outlive the program: a line for each change, of which a record's last one counts. Adding a
 * line costs the same however much is stored, and a program that is killed in the middle of one loses that line only.
 */
export class Journal {
  readonly #file: string
  #waiting: string[] = []
  #writing: Promise<void> | undefined

  private constructor(file: string) {
    this.#file = file
  }

  /** Reads the journal in a folder, and writes it anew without the changes that later ones replaced. */
  static async open(folder: string): Promise<{ journal: Journal; changes: Change[] }> {
    await mkdir(folder, { recursive: true })
    // Other users of this computer have no business with what was said.
    await chmod(folder, 0o700)
    const file = join(folder, 'records.jsonl')
    const latest = new Map<string, Change>()
    for (const change of readChanges(await readIfThere(file))) latest.set(`${change[0]} ${change[1]}`, change)
    const changes = [...latest.values()].filter(([, , record]) => record)
    await writeFile(`${file}.new`, changes.map(toLine).join(''))
    await rename(`${file}.new`, file)
    return { journal: new Journal(file), changes }
  }

  add(change: Change): void {
    this.#waiting.push(toLine(change))
    // Not every change is made by a request that waits for it.
    if (!this.#writing) this.written().catch((error: unknown) => console.error('The backend could not save its data:', error))
  }

  /** Waits until all changes so far are in the file. */
  async written(): Promise<void> {
    while (this.#writing || this.#waiting.length > 0) {
      this.#writing ??= this.#write().finally(() => (this.#writing = undefined))
      await this.#writing
    }
  }

  async #write(): Promise<void> {
    const lines = this.#waiting
    this.#waiting = []
    try {
      await appendFile(this.#file, lines.join(''))
    } catch (error) {
      // The lines go out with the next change; until then every request that changes something fails.
      this.#waiting = [...lines, ...this.#waiting]
      throw error
    }
  }
}

/** The line end comes first, so that a broken line never takes the next one with it. */
function toLine(change: Change): string {
  return `\n${JSON.stringify(change)}`
}

function* readChanges(text: string): Iterable<Change> {
  for (const line of text.split('\n')) {
    if (!line) continue
    try {
      yield JSON.parse(line) as Change
    } catch {
      console.warn('The backend was ended while it wrote a record; the change before it counts.')
    }
  }
}

async function readIfThere(file: string): Promise<string> {
  try {
    return await readFile(file, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return ''
    throw error
  }
}
