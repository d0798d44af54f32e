import * as Y from 'yjs'
import {
  NOTE_FRAGMENT,
  noteContentFromMarkdown,
  noteContentToMarkdown,
  readNoteContent,
  writeNoteContent
} from '#packages/editor/schema/index.ts'
import type { Records } from '../storage/records.ts'
import { unattended } from '../unattended.ts'
import { bringBack, lineIdsIn, settleReturned, writeAround, type SourceOf } from './write-around.ts'

/** Rendering takes the whole document, so a burst of typing shares one. */
const RENDER_DELAY_MS = 300

const NOTHING = Y.encodeStateAsUpdate(new Y.Doc())

type UpdateTable = 'note_update' | 'note_past'

/** The shared document of one note view. Each of its changes is stored, and the view's `content` follows it. */
export class ViewDocument {
  readonly doc = new Y.Doc()
  readonly #records: Records
  readonly #viewId: string
  /** The lines that stood when the text was last written. Their references' numbers still hold, also when an undo brings one back. */
  #numbered: Set<string>
  #rendered: string
  #renderTimer: NodeJS.Timeout | undefined

  /** A view that was never opened begins with its `content`. */
  constructor(records: Records, viewId: string) {
    this.#records = records
    this.#viewId = viewId
    const stored = storedUpdates(records, viewId)
    const content = records.of('note_view').get(viewId)?.content
    this.doc.transact(() => {
      for (const { update } of stored) Y.applyUpdate(this.doc, Buffer.from(update, 'base64'))
    })
    if (stored.length === 0 && content) this.doc.transact(() => writeAround(this.doc, noteFrom(content)))
    this.#numbered = lineIdsIn(this.doc)

    this.mergeUpdates()

    this.#rendered = this.#toMarkdown()
    this.doc.on('update', (update) => {
      this.#store('note_update', update)
      this.#renderTimer ??= setTimeout(() => this.render(), RENDER_DELAY_MS).unref()
    })
  }

  /**
   * Writes the text anew around what people have written, for everybody who has it open too. Answers with the numbers that its references
   * had, which count from 1 then.
   */
  write(markdown: string, sourceOf?: SourceOf): number[] {
    this.#store('note_past', Y.encodeStateAsUpdate(this.doc))
    const numbers = this.doc.transact(() => writeAround(this.doc, noteFrom(markdown), sourceOf))
    this.#numbered = lineIdsIn(this.doc)
    this.#rendered = this.#toMarkdown()
    reviseView(this.#records, this.#viewId, this.#rendered)
    return numbers
  }

  /** Takes in a change of somebody's, of whom everybody else hears. */
  takeIn(update: Uint8Array, sender: unknown): void {
    settleReturned(this.doc, this.#numbered, () => Y.applyUpdate(this.doc, update, sender))
  }

  /** Takes in what somebody has written without a connection. It can belong to a line that is gone since. */
  catchUp(late: Uint8Array, sender: unknown): void {
    // A page that was just opened brings nothing.
    if (late.length <= NOTHING.length) return
    this.takeIn(late, sender)
    const former = storedUpdates(this.#records, this.#viewId, 'note_past').map(({ update }) => Buffer.from(update, 'base64'))
    // The change itself is taken. Whoever sent it would be refused for ever if this failed.
    unattended('bring lines of a note back', () => this.doc.transact(() => bringBack(this.doc, former, late)))
  }

  /** Adds a text at the end. What people write meanwhile stays as it is. */
  append(markdown: string): void {
    const blocks = noteFrom(markdown).toArray() as Y.XmlElement[]
    this.doc.getXmlFragment(NOTE_FRAGMENT).push(blocks.map((block) => block.clone()))
  }

  /** Has one record take the place of the many that typing leaves, which take long to read. */
  mergeUpdates(): void {
    const stored = storedUpdates(this.#records, this.#viewId)
    if (stored.length === 1 || !this.#records.of('note_view').get(this.#viewId)) return
    this.#store('note_update', Y.encodeStateAsUpdate(this.doc))
    for (const { id } of stored) this.#records.of('note_update').delete(id)
  }

  /** Brings the view's `content` up to date. A change that leaves the text as it was makes no new revision. */
  render(): void {
    if (!this.#renderTimer) return
    clearTimeout(this.#renderTimer)
    this.#renderTimer = undefined
    const markdown = this.#toMarkdown()
    if (markdown === this.#rendered) return
    this.#rendered = markdown
    if (this.#records.of('note_view').get(this.#viewId)) reviseView(this.#records, this.#viewId, markdown)
  }

  #toMarkdown(): string {
    try {
      return noteContentToMarkdown(readNoteContent(this.doc))
    } catch (error) {
      // Whatever a client has put into the document, the room goes on.
      console.error(`The note view ${this.#viewId} cannot be rendered:`, error)
      return this.#rendered
    }
  }

  #store(table: UpdateTable, update: Uint8Array): void {
    this.#records.of(table).put({ id: crypto.randomUUID(), view_id: this.#viewId, update: Buffer.from(update).toString('base64') })
  }
}

function noteFrom(markdown: string): Y.XmlFragment {
  const doc = new Y.Doc()
  writeNoteContent(doc, noteContentFromMarkdown(markdown))
  return doc.getXmlFragment(NOTE_FRAGMENT)
}

export function storedUpdates(records: Records, viewId: string, table: UpdateTable = 'note_update') {
  return records.of(table).having('view_id', viewId)
}

export function reviseView(records: Records, viewId: string, content: string): void {
  const now = new Date().toISOString()
  records.of('note_view').change(viewId, { content, content_updated_at: now, updated_at: now, current_history_id: crypto.randomUUID() })
}
