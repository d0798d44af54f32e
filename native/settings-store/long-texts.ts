import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { replaceFile } from './replace-file.ts'

const LONG_TEXT_LENGTH = 16 * 1024
const REFERENCE_PREFIX = 'long-text:'
const REFERENCES = /long-text:[0-9a-f]{64}/g
const OWN_FILES = /^[0-9a-f]{64}(\.tmp)?$/

/**
 * The long texts of a document, each in a file of its own, so that writing the document stays quick. A file is named
 * after its content and never changes: a crash can leave one too many, but none that the document does not expect.
 */
export class LongTexts {
  readonly #folder: string
  /** Names of the files that are there. */
  readonly #files: Set<string>
  /** Texts that have no file yet, by the name it will get. */
  readonly #unwritten = new Map<string, string>()

  constructor(folder: string) {
    this.#folder = folder
    this.#files = new Set(ownFilesIn(folder))
  }

  /** What the document holds in place of a text: a short one itself, a long one's reference. */
  shorten(text: string): string {
    // A short text that looks like a reference gets a file too, or it would be read as one.
    if (text.length < LONG_TEXT_LENGTH && !text.startsWith(REFERENCE_PREFIX)) return text
    const name = nameOf(text)
    if (!this.#files.has(name)) this.#unwritten.set(name, text)
    return REFERENCE_PREFIX + name
  }

  /** The text that `shorten` took in. Fails when its file is missing or damaged. */
  restore(shortened: string): string {
    if (!shortened.startsWith(REFERENCE_PREFIX)) return shortened
    const name = shortened.slice(REFERENCE_PREFIX.length)
    const unwritten = this.#unwritten.get(name)
    if (unwritten !== undefined) return unwritten
    const text = OWN_FILES.test(name) ? readFileSync(join(this.#folder, name), 'utf8') : ''
    if (nameOf(text) === name) return text
    // Should the same text be stored again, it gets a new file.
    this.#files.delete(name)
    throw new Error(`The file ${name} in ${this.#folder} is damaged`)
  }

  /** Writes the texts that the document refers to and forgets those that it dropped before they had a file. */
  async write(document: string): Promise<void> {
    const references = referencesIn(document)
    for (const name of this.#unwritten.keys()) if (!references.has(name)) this.#unwritten.delete(name)
    // Side by side, since the disk confirms many files in the time of a few. All have to be over before anything is tried again.
    const writes = await Promise.allSettled([...this.#unwritten].map(([name, text]) => this.#writeFile(name, text)))
    for (const write of writes) if (write.status === 'rejected') throw write.reason
  }

  async #writeFile(name: string, text: string): Promise<void> {
    await replaceFile(join(this.#folder, name), text)
    this.#files.add(name)
    this.#unwritten.delete(name)
  }

  /** Removes the files that the document does not refer to, those that a crash left behind included. */
  async removeUnused(document: string): Promise<void> {
    const references = referencesIn(document)
    const unused = [...this.#files].filter((name) => !references.has(name))
    // Forgotten before the first wait: a text that comes back meanwhile is written anew.
    for (const name of unused) this.#files.delete(name)
    // A file that stays only takes room, and the next start tries again.
    await Promise.allSettled(unused.map((name) => rm(join(this.#folder, name), { force: true })))
  }
}

function nameOf(text: string): string {
  return createHash('sha256').update(text).digest('hex')
}

function referencesIn(document: string): Set<string> {
  return new Set(document.match(REFERENCES)?.map((reference) => reference.slice(REFERENCE_PREFIX.length)))
}

function ownFilesIn(folder: string): string[] {
  try {
    return readdirSync(folder).filter((name) => OWN_FILES.test(name))
  } catch {
    return []
  }
}
