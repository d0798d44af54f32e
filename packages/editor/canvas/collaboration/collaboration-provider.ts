import type { Awareness } from 'y-protocols/awareness'

/** What the editor needs of the connection of a shared document. One that never emits will do: then `synced` decides. */
export interface CollaborationProvider {
  readonly awareness: Awareness
  readonly synced: boolean
  on(event: 'sync' | 'synced', handler: (isSynced: boolean) => void): unknown
  off(event: 'sync' | 'synced', handler: (isSynced: boolean) => void): unknown
}
