/*
 * Keeps the signed-in account's recordings in memory, in front of the index on disk. Callers go
 * through ensureRecordingIndexLoaded, which picks the object for the current identity and waits
 * until its index has been read. The memory and the index are changed by separate calls: add and
 * drop touch the maps, persistRecording and forgetRecording the files. The index object itself is
 * shared by all accounts and takes the account as an argument.
 */
import { app } from '#native/shell/app.ts'
import type { MeetingMediaPlayback, RecordingIndexEntry } from '#shared/media/meeting-recording.ts'
import { getIdentity, type Identity } from '../../core/session/stored-session.ts'
import { log } from '../media-state.ts'
import { PreviewTokens } from '../preview/preview-tokens.ts'
import { measureVideoBytes } from './recording-folders.ts'
import { RecordingIndex, UNREADABLE } from './recording-index.ts'

let recordingIndex: RecordingIndex | undefined
let current: AccountRecordings | undefined

/** All that this run of the app knows of one account's recordings. Another account gets a new one, so nothing can pass over. */
export class AccountRecordings {
  readonly scope: Identity | undefined
  /** By session id, in the order of the index and then of their ends. */
  readonly completedRecordings = new Map<string, RecordingIndexEntry>()
  readonly previewTokens = new PreviewTokens()
  readonly playbackExports = new Map<string, Promise<MeetingMediaPlayback>>()
  readonly beingDeleted = new Set<string>()
  /**
   * The root of the entry added last. Dropping an entry with that root clears it instead of going
   * back to the one before.
   */
  lastOutputRoot: string | undefined
  #loading: Promise<void> | undefined

  constructor(scope: Identity | undefined) {
    this.scope = scope
  }

  get all(): RecordingIndexEntry[] {
    return [...this.completedRecordings.values()]
  }

  /**
   * Callers that arrive during the read share its promise, so the index is read once.
   */
  load(): Promise<void> {
    return (this.#loading ??= this.#readIndex())
  }

  /**
   * An id that is already there gets the new entry but keeps its place, as a Map does on a
   * repeated set.
   */
  add(entry: RecordingIndexEntry): void {
    this.completedRecordings.set(entry.sessionId, entry)
    this.lastOutputRoot = entry.root
  }

  /**
   * Revoking the token along with the entry stops the preview address from resolving.
   */
  drop({ sessionId, root }: RecordingIndexEntry): void {
    this.completedRecordings.delete(sessionId)
    this.previewTokens.revoke(sessionId)
    if (this.lastOutputRoot === root) this.lastOutputRoot = undefined
  }

  meetingHasRecordedVideo(meetingId: string): boolean {
    return this.all.some((entry) => entry.meetingId === meetingId && hasRecordedVideo(entry))
  }

  meetingsWithVideo(): string[] {
    // An entry without a meeting yields an empty array, which flatMap leaves out. The Set keeps
    // one of each meeting.
    return [...new Set(this.all.filter(hasRecordedVideo).flatMap(({ meetingId }) => meetingId ?? []))]
  }

  /** Both answer with what went wrong, and do nothing while nobody is signed in. */
  async persistRecording(entry: RecordingIndexEntry): Promise<Error | undefined> {
    return this.scope && (await getRecordingIndex().save(this.scope, entry))
  }

  async forgetRecording(...sessionIds: string[]): Promise<Error | undefined> {
    return this.scope && (await getRecordingIndex().remove(this.scope, new Set(sessionIds)))
  }

  async #readIndex(): Promise<void> {
    if (!this.scope) return
    const { recordings, error } = await getRecordingIndex().load(this.scope)
    // An error doesn't end the load: whatever could be read is still added below.
    if (error) log.warn(error.message)
    for (const entry of recordings) {
      entry.videoBytes ??= await measureVideoBytes(entry.root)
      // The measuring above waits on the disk, and a recording may be added meanwhile. That entry
      // is the newer one and must not be overwritten by the stored one.
      if (!this.completedRecordings.has(entry.sessionId)) this.add(entry)
    }
    // The next reader tries again.
    if (error?.message === UNREADABLE) this.#loading = undefined
  }
}

/** The recordings of the signed-in user, as far as they are loaded. */
export function accountRecordings(): AccountRecordings {
  const scope = getIdentity()
  // Compares the ids, not the objects, so a new identity object for the same user keeps the loaded
  // state. Signed out, both sides are undefined and also match.
  if (!current || current.scope?.orgId !== scope?.orgId || current.scope?.userId !== scope?.userId) current = new AccountRecordings(scope)
  return current
}

export async function ensureRecordingIndexLoaded(): Promise<AccountRecordings> {
  const account = accountRecordings()
  await account.load()
  // The account may change or be forgotten during the wait. Then the result belongs to the wrong
  // object, and loading starts over for the present one.
  return account === accountRecordings() ? account : await ensureRecordingIndexLoaded()
}

export function forgetAccountRecordings(): void {
  current = undefined
}

function getRecordingIndex(): RecordingIndex {
  return (recordingIndex ??= new RecordingIndex(app.getPath('userData')))
}

/**
 * An unknown size counts as video unless the recording is partial; a known size of 0 counts as
 * none, even for a complete recording.
 */
function hasRecordedVideo({ videoBytes, partial }: RecordingIndexEntry): boolean {
  return videoBytes === undefined ? !partial : videoBytes > 0
}
