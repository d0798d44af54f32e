import { Awareness } from 'y-protocols/awareness'
import type * as Y from 'yjs'

/** What the editor gets in place of a room while it edits a draft: always in step, with nobody else there and nothing to tell. */
export class LocalOnlyEditorProvider {
  readonly synced = true
  readonly awareness: Awareness

  constructor(doc: Y.Doc) {
    this.awareness = new Awareness(doc)
  }

  connect(): void {}
  disconnect(): void {}
  on(): void {}
  off(): void {}
  once(): void {}

  destroy(): void {
    this.awareness.destroy()
  }
}
