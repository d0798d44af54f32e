import type { SettingsStore } from '#native/settings-store/settings-store.ts'
import type { LocalNoteDraftKey, LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'
import { settings } from '../storage.ts'
import { isDraft, isLocalNoteDraftKey, isLocalNoteDraftRecord } from './local-note-draft.ts'
import { pruneDrafts } from './prune-drafts.ts'

export const STORE_KEY = 'notes.localDrafts.v1'

/** The note drafts kept on this device, those of all accounts in one list. */
export class NoteDraftRepository {
  readonly #store: SettingsStore

  constructor(store: SettingsStore) {
    this.#store = store
  }

  load(key: LocalNoteDraftKey): LocalNoteDraftRecord | undefined {
    if (!isLocalNoteDraftKey(key)) return undefined
    const draft = this.#store.getPart(STORE_KEY, (stored) => listOf(stored).find((entry) => isDraft(entry, key)))
    if (draft === undefined) return undefined
    if (!isLocalNoteDraftRecord(draft)) throw new Error('Stored local note draft is corrupted')
    return draft
  }

  /** The readable drafts whose text or title the backend has not confirmed. */
  listUnsent(isWanted: (key: LocalNoteDraftKey) => boolean): LocalNoteDraftRecord[] {
    const isUnsent = ({ syncedAt, title, syncedTitle = title }: LocalNoteDraftRecord) => syncedAt === undefined || title !== syncedTitle
    const drafts = this.#store.getPart(STORE_KEY, (stored) =>
      listOf(stored).filter(isLocalNoteDraftRecord).filter(isWanted).filter(isUnsent)
    )
    // Reading a long text from its own file can still fail.
    return listOf(drafts).filter(isLocalNoteDraftRecord)
  }

  /** Settles when the draft is on the disk. What is damaged stays as it is, so that no write of the app makes it worse. */
  async save(draft: LocalNoteDraftRecord): Promise<void> {
    if (!isLocalNoteDraftRecord(draft)) throw new Error('Invalid local note draft')
    this.#store.changeEntries(STORE_KEY, (stored) => {
      const { same, others } = splitByIdentity(stored, draft)
      if (same.length > 1) throw new Error('Duplicate stored local note draft identity')
      return pruneDrafts([...others, draft], draft, Date.now())
    })
    await this.#store.whenSaved()
  }

  async delete(key: LocalNoteDraftKey): Promise<void> {
    if (!isLocalNoteDraftKey(key)) return
    this.#store.changeEntries(STORE_KEY, (stored) => splitByIdentity(stored, key).others)
    await this.#store.whenSaved()
  }
}

/** Parts the entries of one draft, none of which may be damaged, from all the others. */
function splitByIdentity(stored: unknown, key: LocalNoteDraftKey): { same: unknown[]; others: unknown[] } {
  const entries = listOf(stored)
  const same = entries.filter((entry) => isDraft(entry, key))
  if (!same.every(isLocalNoteDraftRecord)) throw new Error('Stored local note draft is corrupted')
  return { same, others: entries.filter((entry) => !isDraft(entry, key)) }
}

function listOf(stored: unknown): readonly unknown[] {
  if (stored === undefined) return []
  if (!Array.isArray(stored)) throw new Error('Local note draft store is corrupted')
  return stored
}

let repository: NoteDraftRepository | undefined

export function getNoteDraftRepository(): NoteDraftRepository {
  repository ??= new NoteDraftRepository(settings())
  return repository
}
