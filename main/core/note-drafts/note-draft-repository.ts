import type { SettingsStore } from '#native/settings-store/settings-store.ts'
import type { LocalNoteDraftKey, LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'
import { settings } from '../storage.ts'
import { isDraft, isLocalNoteDraftKey, isLocalNoteDraftRecord } from './local-note-draft.ts'
import { pruneDrafts } from './prune-drafts.ts'

export const STORE_KEY = 'notes.localDrafts.v1'

/** The note drafts kept on this device, those of all accounts in one list. */
export class NoteDraftRepository {
  readonly #store: SettingsStore
  /** The list as it is stored. Asking the store for it each time would read every draft's text from the disk. */
  #drafts: readonly unknown[] | undefined

  constructor(store: SettingsStore) {
    this.#store = store
  }

  load(key: LocalNoteDraftKey): LocalNoteDraftRecord | undefined {
    if (!isLocalNoteDraftKey(key)) return undefined
    const draft = this.#read().find((entry) => isDraft(entry, key))
    if (draft === undefined) return undefined
    if (!isLocalNoteDraftRecord(draft)) throw new Error('Stored local note draft is corrupted')
    return draft
  }

  /**
   * Settles when the draft is on the disk. It takes the place of a damaged one: a page saves only a note whose text it has,
   * and would otherwise have nowhere to put it.
   */
  async save(draft: LocalNoteDraftRecord): Promise<void> {
    if (!isLocalNoteDraftRecord(draft)) throw new Error('Invalid local note draft')
    const drafts = this.#read()
    if (drafts.filter((entry) => isDraft(entry, draft) && isLocalNoteDraftRecord(entry)).length > 1)
      throw new Error('Duplicate stored local note draft identity')
    await this.#write(pruneDrafts([...drafts.filter((entry) => !isDraft(entry, draft)), draft], draft, Date.now()))
  }

  async delete(key: LocalNoteDraftKey): Promise<void> {
    if (!isLocalNoteDraftKey(key)) return
    const drafts = this.#read()
    const others = drafts.filter((entry) => !isDraft(entry, key))
    if (others.length < drafts.length) await this.#write(others)
  }

  #read(): readonly unknown[] {
    if (this.#drafts) return this.#drafts
    const stored = this.#store.get(STORE_KEY) ?? []
    if (!Array.isArray(stored)) throw new Error('Local note draft store is corrupted')
    return (this.#drafts = stored)
  }

  #write(drafts: readonly unknown[]): Promise<void> {
    this.#store.set(STORE_KEY, drafts)
    this.#drafts = drafts
    return this.#store.whenSaved()
  }
}

let repository: NoteDraftRepository | undefined

export function getNoteDraftRepository(): NoteDraftRepository {
  repository ??= new NoteDraftRepository(settings())
  return repository
}
