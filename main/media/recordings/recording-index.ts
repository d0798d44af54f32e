/*
 * Stores each account's recordings in two JSON files, a recent one with a limit and an older one
 * without. Public calls go through one queue, so the read, the decision and the write of a change
 * don't mix with those of another call on the same object. Nothing is cached: each call reads the
 * files again and asks the disk which recordings are present. That presence decides whether an
 * entry is listed, only kept, or dropped at the next change.
 */
import { createHash, randomUUID } from 'node:crypto'
import { readFile, rename, stat } from 'node:fs/promises'
import { isAbsolute, join, normalize, sep } from 'node:path'
import { replaceFile } from '#native/settings-store/replace-file.ts'
import type { RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import type { Identity } from '../../core/session/stored-session.ts'
import { SerialQueue } from '../serial-queue.ts'
import { errorCode } from '../session/disk.ts'
import { MANIFEST } from '../session/session-folder.ts'
import { isPlainObject, validFormat, validIdentifier, validVideoBytes } from '../value-checks.ts'

const INDEX_VERSION = 1
const MAX_RECORDINGS = 200
const MAX_ROOT_LENGTH = 4096

const INVALID_SCOPE = 'invalid recording index scope'
/**
 * Exported because the loader of an account compares the message with it to decide whether to read
 * again.
 */
export const UNREADABLE = 'recording index is unreadable'

/** The second file takes what the first would lose: recordings beyond its limit, and those on a disk that is not plugged in. */
type Shelf = 'recent' | 'older'
/**
 * "here" is listed, "out-of-reach" is hidden but kept in the older file, and "gone" is dropped by
 * the next save or remove.
 */
type Presence = 'here' | 'out-of-reach' | 'gone'

interface Loaded {
  recordings: RecordingIndexEntry[]
  error?: Error
}

/** The files that list each account's session folders. Failures are answered, not thrown. */
export class RecordingIndex {
  readonly #folder: string
  readonly #queue = new SerialQueue()

  constructor(folder: string) {
    this.#folder = folder
  }

  /**
   * The hash gives a file name of fixed length without characters from the ids.
   */
  pathFor(scope: Identity, shelf: Shelf = 'recent'): string {
    return join(this.#folder, `meeting-media-recordings-${scopeHash(scope)}${shelf === 'older' ? '.older' : ''}.json`)
  }

  /** The recordings that can be reached, the one saved last at the end. */
  load(scope: Identity): Promise<Loaded> {
    return this.#queue.run(async () => {
      if (!validScope(scope)) return { recordings: [], error: new Error(INVALID_SCOPE) }
      const { older, recent, error } = await this.#readBoth(scope)
      const all = [...older, ...recent]
      const presence = await Promise.all(all.map((entry) => this.#presenceOf(entry)))
      // The error comes along with what the other file still gave, so one bad file doesn't hide
      // both.
      return { recordings: all.filter((_, index) => presence[index] === 'here'), error }
    })
  }

  save(scope: Identity, entry: RecordingIndexEntry): Promise<Error | undefined> {
    return this.#queue.run(async () => {
      if (!validScope(scope) || !isEntry(entry) || (await this.#presenceOf(entry)) !== 'here')
        return new Error('invalid recording index entry')
      // The entry's own id is among the removed, so saving again replaces it and puts it at the
      // end.
      return await this.#change(scope, new Set([entry.sessionId]), entry)
    })
  }

  remove(scope: Identity, sessionIds: ReadonlySet<string>): Promise<Error | undefined> {
    return this.#queue.run(() => (validScope(scope) ? this.#change(scope, sessionIds) : new Error(INVALID_SCOPE)))
  }

  async #change(scope: Identity, removed: ReadonlySet<string>, added?: RecordingIndexEntry): Promise<Error | undefined> {
    const { older, recent, error } = await this.#readBoth(scope)
    // Writing after a failed read would replace the stored list with one that lacks the unread
    // entries.
    if (error) return error
    const staying = [...older, ...recent].filter(({ sessionId }) => !removed.has(sessionId))
    // Keyed by the entry objects, which the filters below look up again, so the disk is asked once
    // for each.
    const presence = new Map(await Promise.all(staying.map(async (entry) => [entry, await this.#presenceOf(entry)] as const)))
    // A removed entry has no presence here and falls out too. With 201 reachable entries and one
    // added, the last 200 stay and the first two pass to the older file.
    const newRecent = [...recent.filter((entry) => presence.get(entry) === 'here'), ...(added ? [added] : [])].slice(-MAX_RECORDINGS)
    const newOlder = staying.filter((entry) => presence.get(entry) !== 'gone' && !newRecent.includes(entry))
    // The older file is written even when it becomes empty, or its former entries would come back.
    // If it had none and gets none, it isn't touched.
    try {
      // In this order a crash leaves an entry in both files, never in neither.
      if (older.length + newOlder.length > 0) await this.#write(this.pathFor(scope, 'older'), newOlder)
      await this.#write(this.pathFor(scope), newRecent)
      return undefined
    } catch (cause) {
      return new Error('recording index could not be saved', { cause })
    }
  }

  /** Only in the app's own folder is a missing recording gone. Any other may be on a disk whose place something else has taken. */
  async #presenceOf({ root }: RecordingIndexEntry): Promise<Presence> {
    try {
      return (await stat(join(root, MANIFEST))).isFile() ? 'here' : 'gone'
    } catch (error) {
      // The separator keeps a sibling such as "data2" from matching "data". Errors other than a
      // missing file, such as denied access, count as out of reach even inside the own folder.
      return errorCode(error) === 'ENOENT' && root.startsWith(this.#folder + sep) ? 'gone' : 'out-of-reach'
    }
  }

  async #readBoth(scope: Identity): Promise<Record<Shelf, RecordingIndexEntry[]> & { error?: Error }> {
    // An id in both files, as after a crash between the two writes, is taken from the recent one.
    const [older, recent] = [await this.#read(this.pathFor(scope, 'older')), await this.#read(this.pathFor(scope))]
    const recentIds = new Set(recent.recordings.map(({ sessionId }) => sessionId))
    return {
      older: older.recordings.filter(({ sessionId }) => !recentIds.has(sessionId)),
      recent: recent.recordings,
      error: recent.error ?? older.error
    }
  }

  async #read(path: string): Promise<Loaded> {
    let stored: unknown
    try {
      stored = JSON.parse(await readFile(path, 'utf8'))
    } catch (cause) {
      // Broken JSON won't improve by itself, so the file is moved out of the way and the next save
      // can start a new one.
      if (cause instanceof SyntaxError) return await quarantine(path, UNREADABLE)
      // The file may be sound, and be read at the next try.
      return { recordings: [], error: errorCode(cause) === 'ENOENT' ? undefined : new Error(UNREADABLE, { cause }) }
    }
    if (!isStoredIndex(stored)) return await quarantine(path, 'recording index is malformed')
    // Single entries that fail the check are skipped without an error, and are missing from the
    // file after the next write.
    return { recordings: stored.recordings.filter(isEntry).map(storedForm) }
  }

  #write(path: string, recordings: RecordingIndexEntry[]): Promise<void> {
    return replaceFile(path, JSON.stringify({ version: INDEX_VERSION, recordings: recordings.map(storedForm) }))
  }
}

/**
 * The old file is renamed under a random name, so earlier ones aren't overwritten. The reason goes
 * into the cause and not the message, so the result doesn't equal UNREADABLE and the loader
 * doesn't try again.
 */
async function quarantine(path: string, cause: string): Promise<Loaded> {
  const message = await rename(path, `${path}.${randomUUID()}.corrupt`).then(
    () => 'Local recording index was damaged and preserved for recovery; existing media files are unchanged.',
    () => 'Local recording index could not be read or preserved for recovery.'
  )
  return { recordings: [], error: new Error(message, { cause }) }
}

/**
 * The zero character keeps the pairs "ab", "c" and "a", "bc" from giving the same hash.
 */
function scopeHash({ orgId, userId }: Identity): string {
  return createHash('sha256').update(`${orgId}\0${userId}`).digest('hex')
}

function validScope({ orgId, userId }: Identity): boolean {
  return validIdentifier(orgId) && validIdentifier(userId)
}

function isStoredIndex(value: unknown): value is { recordings: unknown[] } {
  return isPlainObject(value) && value.version === INDEX_VERSION && Array.isArray(value.recordings)
}

/**
 * Used both before saving and on what was read. A partial recording needs a known size above 0:
 * partial with 0 bytes is refused, complete with 0 bytes passes this rule.
 */
function isEntry(value: unknown): value is RecordingIndexEntry {
  if (!isPlainObject(value)) return false
  const { root, sessionId, recordingId, createdAt, partial, videoBytes, meetingId, format } = value
  return (
    validIdentifier(root, MAX_ROOT_LENGTH) &&
    isAbsolute(root) &&
    normalize(root) === root &&
    [sessionId, recordingId, createdAt].every((id) => validIdentifier(id)) &&
    validVideoBytes(videoBytes) &&
    (partial === false || (partial === true && (videoBytes ?? 0) > 0)) &&
    (meetingId === undefined || validIdentifier(meetingId)) &&
    validFormat(format)
  )
}

/**
 * Copies the stored fields by name, so extras such as the status stay out of the file. Undefined
 * ones vanish in JSON.stringify.
 */
function storedForm({
  root,
  sessionId,
  recordingId,
  createdAt,
  partial,
  videoBytes,
  meetingId,
  format
}: RecordingIndexEntry): RecordingIndexEntry {
  return { root, sessionId, recordingId, createdAt, partial, videoBytes, meetingId, format }
}
