/*
 * Builds a Tiptap editor by hand inside an effect: React draws one empty element, and the editor
 * fills it and is destroyed with the effect.
 */
import { Editor } from '@tiptap/core'
import { Collaboration } from '@tiptap/extension-collaboration'
import { CollaborationCaret } from '@tiptap/extension-collaboration-caret'
import { Typography } from '@tiptap/extension-typography'
import { Placeholder, Selection } from '@tiptap/extensions'
import { useEffect, useRef } from 'react'
import { noteSchemaExtensions } from '../schema/note-schema.ts'
import type { Collaborator } from './collaborators.ts'

/** The framework with the same extensions and the same look, and none of the package's views, menus or components. */
export function BareEditor({ ydoc, provider, user }: Collaborator) {
  const host = useRef<HTMLDivElement>(null)

  // The shared document, provider and user go into the extensions when the editor is made, so a
  // change of any of them needs a new editor. Text survives this, because it lives in `ydoc`.
  useEffect(() => {
    const collaboration = [Collaboration.configure({ document: ydoc }), CollaborationCaret.configure({ provider, user })]
    const editor = new Editor({
      element: host.current,
      extensions: [...noteSchemaExtensions, ...collaboration, Placeholder, Selection, Typography],
      editorProps: { attributes: { class: 'note-canvas-editor' } }
    })
    return () => editor.destroy()
  }, [ydoc, provider, user])

  return <div ref={host} className="p-8" />
}
