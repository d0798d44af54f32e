import { applyUpdate, createRelativePositionFromTypeIndex, encodeStateAsUpdate } from 'yjs'
import { createStore } from 'zustand'
import { writeNoteContent } from '../schema/index.ts'
import { NOTE_FRAGMENT } from '../schema/shared-note.ts'
import { twoCollaborators, type Collaborator } from './collaborators.ts'
import { sampleNote } from './sample-note.ts'

export interface TryOutSettings {
  /** Which note shows. Any name but "sample" is an empty one at first. */
  note: string
  /** A second person has the note open. */
  withBen: boolean
  readOnly: boolean
  /** The grip beside each block, which the app hides. */
  withDragHandle: boolean
  /** The templates and fields in place of the note. */
  showTemplates: boolean
  showCitations: boolean
  autoFocusOnEmpty: boolean
  normalizeLeadingEmptyParagraphs: boolean
  /** Foreign pictures wait for a click, as in a summary. Counts for notes that are opened from then on. */
  asksForPictures: boolean
  /** The framework alone in place of the note editor, for comparing speed. */
  bare: boolean
}

const DEFAULT_SETTINGS: TryOutSettings = {
  note: 'sample',
  withBen: false,
  readOnly: false,
  withDragHandle: false,
  showTemplates: false,
  showCitations: true,
  autoFocusOnEmpty: false,
  normalizeLeadingEmptyParagraphs: false,
  asksForPictures: false,
  bare: false
}

export const settingsStore = createStore<TryOutSettings>(() => ({
  ...DEFAULT_SETTINGS,
  note: new URLSearchParams(location.search).get('note') ?? 'sample'
}))

const notes = new Map<string, [Collaborator, Collaborator]>()

/** Ada's and Ben's copy of a note. They last as long as the page. */
export function collaboratorsOn(note: string): [Collaborator, Collaborator] {
  const known = notes.get(note)
  if (known) return known
  const made = twoCollaborators()
  if (note === 'sample') writeNoteContent(made[0].ydoc, sampleNote())
  notes.set(note, made)
  return made
}

/** Lets a test set the page up, and play the room of its notes. */
export const tryOutControls = {
  change: (settings: Partial<TryOutSettings>) => settingsStore.setState(settings),
  /** Takes the update in base64: of a large one, a list of numbers would take the page seconds to read. */
  deliver: (note: string, update: string) => applyUpdate(collaboratorsOn(note)[0].ydoc, Uint8Array.fromBase64(update), 'room'),
  showBensCaret(note: string) {
    const { ydoc, provider } = collaboratorsOn(note)[1]
    const place = createRelativePositionFromTypeIndex(ydoc.getXmlFragment(NOTE_FRAGMENT).get(0), 0)
    provider.awareness.setLocalStateField('cursor', { anchor: place, head: place })
  },
  /** A list of bytes. */
  stored: (note: string) => Array.from(encodeStateAsUpdate(collaboratorsOn(note)[0].ydoc))
}

declare global {
  interface Window {
    tryOut: typeof tryOutControls
  }
}
