import { existsSync, readFileSync, renameSync } from 'node:fs'
import { resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { LongTexts } from './long-texts.ts'
import { replaceFile } from './replace-file.ts'

type Branch = Record<string, unknown>

export interface SettingsStoreOptions {
  /** What `get` answers for a key that holds nothing. */
  defaults?: Branch
  /** Hears in a sentence what went wrong with the files. The store goes on from memory. */
  onProblem?: (message: string, error: unknown) => void
}

/** Changes that follow one another within this time are written together. */
const BURST_MS = 30

/**
 * A document of settings, kept in memory and written to a file after each change. A key is a dotted path into it:
 * `auth.token` lies under `auth`, and deleting `auth` deletes both. Values are whatever JSON can hold; they are
 * copied on their way in and out.
 */
export class SettingsStore {
  readonly #path: string
  readonly #defaults: Branch
  readonly #onProblem: (message: string, error: unknown) => void
  readonly #document: Branch
  readonly #longTexts: LongTexts
  /** Set when the file could neither be read nor moved out of the way: it is not written over. */
  #obstacle: Error | undefined
  #hasUnsavedChanges = false
  /** The save that has not begun yet and will take in every change until it does. */
  #nextSave: Promise<void> | undefined
  #latestSave: Promise<void> = Promise.resolve()

  /** Use `openSettingsStore`: two stores on one file would write over each other's changes. */
  constructor(path: string, { defaults = {}, onProblem = () => undefined }: SettingsStoreOptions) {
    this.#path = path
    this.#defaults = defaults
    this.#onProblem = onProblem
    this.#document = this.#load()
    this.#longTexts = new LongTexts(longTextsFolder(path))
  }

  get(key: string): unknown {
    return this.#copyOut(key, find(this.has(key) ? this.#document : this.#defaults, key))
  }

  /** A part of a value, read without the rest: what `choose` sees has a short stand-in for each long text. */
  getPart(key: string, choose: (value: unknown) => unknown): unknown {
    return this.#copyOut(key, choose(find(this.#document, key)))
  }

  /** Whether the key holds a value of its own; a default does not count. */
  has(key: string): boolean {
    return find(this.#document, key) !== undefined
  }

  /** The value is there for `get` at once and soon on the disk; `whenSaved` tells when. */
  set(key: string, value: NonNullable<unknown> | null): void {
    this.#put(key, this.#copyIn(value))
  }

  /**
   * Changes a list of which most stays as it is. What `change` gives back of the entries that it got is left alone, long texts
   * included; a new entry is stored as `set` would.
   */
  changeEntries(key: string, change: (value: unknown) => readonly unknown[]): void {
    const value = find(this.#document, key)
    const stored = new Set<unknown>(Array.isArray(value) ? value : [])
    const entries = change(value).map((entry) => (stored.has(entry) ? entry : this.#copyIn(entry)))
    this.#put(key, entries)
  }

  /** Deletes the key with everything beneath it. */
  delete(key: string): void {
    if (!this.has(key)) return
    const { parent, name } = this.#locate(key)
    delete parent[name]
    this.#noteChange()
  }

  /** Settles when every change made so far is on the disk, and fails with the reason when one could not be written. */
  whenSaved(): Promise<void> {
    return this.#hasUnsavedChanges ? this.#save() : this.#latestSave
  }

  #put(key: string, copy: unknown): void {
    const { parent, name } = this.#locate(key)
    put(parent, name, copy)
    this.#noteChange()
  }

  /** The branch that holds the key's last name, made where it is missing. */
  #locate(key: string): { parent: Branch; name: string } {
    const names = key.split('.')
    const name = names.pop() ?? ''
    let parent = this.#document
    for (const step of names) {
      const next = child(parent, step)
      parent = isBranch(next) ? next : put(parent, step, {})
    }
    return { parent, name }
  }

  #copyIn(value: unknown): unknown {
    return JSON.parse(JSON.stringify(value, (_, part) => (typeof part === 'string' ? this.#longTexts.shorten(part) : part)))
  }

  #copyOut(key: string, value: unknown): unknown {
    if (typeof value === 'string') return this.#restore(key, value)
    if (typeof value !== 'object' || value === null) return value
    return JSON.parse(JSON.stringify(value), (_, part) => (typeof part === 'string' ? this.#restore(key, part) : part))
  }

  #restore(key: string, text: string): string | undefined {
    try {
      return this.#longTexts.restore(text)
    } catch (error) {
      this.#onProblem(`A text of the setting "${key}" is lost`, error)
      return undefined
    }
  }

  #noteChange(): void {
    this.#hasUnsavedChanges = true
    // Whoever needs to know of a failure asks `whenSaved`; `onProblem` hears of it in any case.
    this.#save().catch(() => undefined)
  }

  #save(): Promise<void> {
    this.#nextSave ??= this.#latestSave = this.#saveAfter(this.#latestSave)
    return this.#nextSave
  }

  async #saveAfter(previous: Promise<void>): Promise<void> {
    await Promise.allSettled([previous, pause(BURST_MS)])
    this.#nextSave = undefined
    this.#hasUnsavedChanges = false
    try {
      await this.#write()
    } catch (error) {
      this.#hasUnsavedChanges = true
      this.#onProblem(`The settings could not be written to ${this.#path}`, error)
      throw error
    }
  }

  async #write(): Promise<void> {
    if (this.#obstacle) throw this.#obstacle
    const document = JSON.stringify(this.#document, undefined, 2)
    await this.#longTexts.write(document)
    await replaceFile(this.#path, document)
    // After a change in the meantime the document may need them again; the save that follows looks anew.
    if (!this.#hasUnsavedChanges) await this.#longTexts.removeUnused(document)
  }

  #load(): Branch {
    if (!existsSync(this.#path)) return {}
    try {
      const document: unknown = JSON.parse(readFileSync(this.#path, 'utf8'))
      if (isBranch(document)) return document
      throw new Error('It holds no JSON object')
    } catch (error) {
      this.#setAside(error)
      return {}
    }
  }

  /** Keeps a file that cannot be read, with its long texts, under another name. */
  #setAside(reason: unknown): void {
    const newPath = `${this.#path}.damaged-${Date.now()}`
    try {
      // The texts first: without their document, the next start would take them for left over.
      if (existsSync(longTextsFolder(this.#path))) renameSync(longTextsFolder(this.#path), longTextsFolder(newPath))
      renameSync(this.#path, newPath)
      this.#onProblem(
        `The settings in ${this.#path} could not be read. They are kept as ${newPath}, and the app starts with new ones`,
        reason
      )
    } catch (error) {
      this.#obstacle = new Error(`${this.#path} can neither be read nor renamed`, { cause: error })
      this.#onProblem(`The settings in ${this.#path} could not be read. Changes will not be kept`, reason)
    }
  }
}

const stores = new Map<string, SettingsStore>()

/** The store on this file. There is one for each file; the options count when it is opened first. */
export function openSettingsStore(path: string, options: SettingsStoreOptions = {}): SettingsStore {
  const fullPath = resolve(path)
  let store = stores.get(fullPath)
  if (!store) stores.set(fullPath, (store = new SettingsStore(fullPath, options)))
  return store
}

/** For the end of the app: waits until each store has written its changes or has reported why it cannot. */
export async function flushSettingsStores(): Promise<void> {
  await Promise.allSettled([...stores.values()].map((store) => store.whenSaved()))
}

function longTextsFolder(path: string): string {
  return `${path}.texts`
}

function isBranch(value: unknown): value is Branch {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
}

function find(document: Branch, key: string): unknown {
  return key.split('.').reduce<unknown>(child, document)
}

/** Only what was stored counts: `constructor` and its like are ordinary names here. */
function child(parent: unknown, name: string): unknown {
  return isBranch(parent) && Object.hasOwn(parent, name) ? parent[name] : undefined
}

/** An assignment to `__proto__` would change the branch's prototype instead of storing the value. */
function put<T>(parent: Branch, name: string, value: T): T {
  Object.defineProperty(parent, name, { value, configurable: true, enumerable: true, writable: true })
  return value
}
