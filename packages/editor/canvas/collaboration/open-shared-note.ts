import { Extension, getSchema, type Extensions } from '@tiptap/core'
import { Plugin } from '@tiptap/pm/state'
import { Editor } from '@tiptap/react'
import { ySyncPluginKey } from '@tiptap/y-tiptap'
import { XmlElement, XmlText, type Doc, type Transaction } from 'yjs'
import { NOTE_FRAGMENT, readNoteContent } from '../../schema/shared-note.ts'
import { FLOATING_TOOLBAR_MIN_WIDTH } from '../selection-toolbar.tsx'
import { isForeign } from './is-foreign.ts'

export interface OpenNote {
  editor: Editor
  /** The note holds content that no editor here could show, so this one has only a copy that cannot be edited. */
  isForeign: boolean
}

/** How much of the page's lower part is covered by what was opened there. The page says it; only a note with the keyboard is scrolled. */
function coveredBelow(): number {
  return Number.parseFloat(getComputedStyle(document.activeElement ?? document.body).getPropertyValue('--covered-below')) || 0
}

/** The line being typed stays clear of what floats over the top and the bottom of a page. */
const CARET_CLEARANCE = {
  // A small window has no more than that line left when it is covered.
  get top() {
    return coveredBelow() ? 0 : 96
  },
  // In a narrow window all of it stands higher, on top of the toolbar.
  get bottom() {
    return (innerWidth < FLOATING_TOOLBAR_MIN_WIDTH ? 112 : 80) + coveredBelow()
  },
  left: 0,
  right: 0
}

const editorProps = {
  scrollThreshold: CARET_CLEARANCE,
  scrollMargin: CARET_CLEARANCE,
  // The three attributes keep the Grammarly browser extension out of the document.
  attributes: {
    class: 'note-canvas-editor',
    'aria-label': 'Note',
    'aria-multiline': 'true',
    'data-gramm': 'false',
    'data-gramm_editor': 'false',
    'data-enable-grammarly': 'false'
  }
}

/** Keeps the editor read-only, also against a caller's `setEditable(true)`. */
const neverEditable = Extension.create({
  name: 'neverEditable',
  addProseMirrorPlugins: () => [new Plugin({ props: { editable: () => false } })]
})

/** The block that a change was in, if it was one of words only. That is most of them, and the rest of a long note needs no new look. */
function changedPart(changed: Transaction['changed']): XmlElement | undefined {
  const [text] = changed.keys()
  return changed.size === 1 && text instanceof XmlText && text.parent instanceof XmlElement ? text.parent : undefined
}

const BINDING_EXTENSIONS = ['collaboration', 'collaborationCaret']

/**
 * Makes the editor of a shared note and answers how to close it.
 * When content that no editor here could show arrives or goes later, `onOpen` is called again with another editor in place of the first.
 */
export function openSharedNote(ydoc: Doc, extensions: Extensions, onOpen: (note: OpenNote) => void): () => void {
  const schema = getSchema(extensions)
  const note = ydoc.getXmlFragment(NOTE_FRAGMENT)
  let editor: Editor

  function bind() {
    editor = new Editor({ extensions, editorProps })
    // This event comes before the binding hears of a change.
    ydoc.on('beforeObserverCalls', inspectChange)
    onOpen({ editor, isForeign: false })
  }

  function inspectChange({ origin, changed }: Transaction) {
    if (origin === ySyncPluginKey || changed.size === 0 || !isForeign(note, schema, changedPart(changed))) return
    close()
    showCopy()
  }

  function showCopy() {
    const unbound = extensions.filter(({ name }) => !BINDING_EXTENSIONS.includes(name))
    editor = new Editor({ extensions: [...unbound, neverEditable], editorProps, content: readNoteContent(ydoc, schema) })
    ydoc.on('update', refreshCopy)
    onOpen({ editor, isForeign: true })
  }

  function refreshCopy() {
    if (isForeign(note, schema)) return void editor.commands.setContent(readNoteContent(ydoc, schema))
    close()
    bind()
  }

  function close() {
    ydoc.off('beforeObserverCalls', inspectChange)
    ydoc.off('update', refreshCopy)
    editor.destroy()
  }

  if (isForeign(note, schema)) showCopy()
  else bind()
  return close
}
