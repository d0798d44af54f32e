import type { LocalNoteDraftRecord } from '#shared/notes/local-note-draft-record.ts'

export const DEFAULT_LOCAL_NOTE_TITLE = 'Untitled meeting'

/** The meeting's title as the backend has it, and when the meeting changed last, in milliseconds. */
export interface ServerTitle {
  title: string | null | undefined
  updatedAt: number | null
}

export type SendTitle = (title: string) => Promise<{ serverUpdatedAt: number | null }>

/** The title of a draft, beside the one that the backend confirmed last. */
export class DraftTitle {
  text = DEFAULT_LOCAL_NOTE_TITLE
  #synced: string | null = null
  #syncedAt: number | null = null
  #titlePushChain: Promise<unknown> = Promise.resolve()
  #waitingPush: Promise<void> | undefined
  readonly #onEdit: () => void
  readonly #onConfirmed: () => void

  constructor(onEdit: () => void, onConfirmed: () => void) {
    this.#onEdit = onEdit
    this.#onConfirmed = onConfirmed
  }

  get isUnsynced(): boolean {
    return this.text !== (this.#synced ?? DEFAULT_LOCAL_NOTE_TITLE)
  }

  /** Takes the title that the user gives. */
  set(text: string): void {
    this.text = text
    this.#onEdit()
  }

  markSynced(title: string, serverUpdatedAt: number | null): void {
    if (this.#isStale(serverUpdatedAt)) return
    this.#synced = title
    this.#syncedAt = serverUpdatedAt ?? this.#syncedAt
    this.#onConfirmed()
  }

  /**
   * Sends the title unless the backend has it already. One push at a time, each with the title of the moment when its turn comes. Until
   * then it serves for all that are asked for.
   */
  push(send: SendTitle): Promise<void> {
    if (this.#waitingPush) return this.#waitingPush
    const push = this.#titlePushChain.then(async () => {
      this.#waitingPush = undefined
      if (!this.isUnsynced) return
      const title = this.text
      this.markSynced(title, (await send(title)).serverUpdatedAt)
    })
    this.#titlePushChain = Promise.allSettled([push])
    return (this.#waitingPush = push)
  }

  /** Decides between this title and the one just read from the backend. On "push-local" the caller pushes. */
  reconcile(server: ServerTitle): 'push-local' | 'unchanged' | 'adopted' {
    if (this.isUnsynced) return 'push-local'
    const title = server.title?.trim()
    const { updatedAt } = server
    if (!title || this.#isStale(updatedAt)) return 'unchanged'

    const isNewer = updatedAt !== null && updatedAt > (this.#syncedAt ?? 0)
    if (title === this.text) {
      if (this.#synced !== title || isNewer) this.markSynced(title, updatedAt)
      return 'unchanged'
    }
    // The default title may be an answer from before the user's own arrived.
    if (title === DEFAULT_LOCAL_NOTE_TITLE && !(isNewer && this.#syncedAt !== null)) return 'unchanged'
    this.text = title
    this.markSynced(title, updatedAt)
    return 'adopted'
  }

  toRecord(): Pick<LocalNoteDraftRecord, 'title' | 'syncedTitle' | 'syncedTitleServerUpdatedAt'> {
    return {
      title: this.text,
      ...(this.#synced !== null && { syncedTitle: this.#synced }),
      ...(this.#syncedAt !== null && { syncedTitleServerUpdatedAt: this.#syncedAt })
    }
  }

  restore({ title, syncedTitle, syncedTitleServerUpdatedAt, meetingId }: LocalNoteDraftRecord): void {
    // Older records know no confirmations: their meeting was created with their title.
    const isOlder = syncedTitle === undefined && meetingId !== undefined
    this.text = title
    this.#synced = isOlder ? title : (syncedTitle ?? null)
    this.#syncedAt = isOlder ? 0 : (syncedTitleServerUpdatedAt ?? null)
  }

  #isStale(serverUpdatedAt: number | null): boolean {
    return serverUpdatedAt !== null && this.#syncedAt !== null && serverUpdatedAt < this.#syncedAt
  }
}
