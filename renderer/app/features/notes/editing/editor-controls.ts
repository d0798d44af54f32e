// These show nothing. They stand inside the canvas, where the editor can be reached.

import { useCurrentEditor } from '@tiptap/react'
import { useEffect, useEffectEvent, useLayoutEffect } from 'react'
import { isTextField } from '#packages/ui/index.ts'
import { goWhereItWasLeft, keepCaret } from './caret-left.ts'
import { leaveLineToFirstWords } from './first-words.ts'
import { watchWriter } from './own-line.ts'
import { isNewLineAhead, offerNote } from './type-ahead.ts'

const FOCUS_ATTEMPTS = 6
const FOCUS_RETRY_MS = 120

export function EditorWithEditableControl({ editable }: { editable: boolean }): null {
  const { editor } = useCurrentEditor()
  useLayoutEffect(() => {
    if (editor && editor.options.editable !== editable) editor.setEditable(editable)
  }, [editor, editable])
  return null
}

/** Puts the cursor into an empty note. A page that is still settling refuses the focus at first. */
export function RetryFocusOnEmpty({ enabled }: { enabled: boolean }): null {
  const { editor } = useCurrentEditor()
  useEffect(() => {
    if (!enabled || !editor) return
    let timer: ReturnType<typeof setTimeout> | undefined
    const attempt = (count: number) => {
      if (editor.isDestroyed || editor.isFocused) return
      // The rest of a title or a search must not land in a shared note.
      if (isTextField(document.activeElement)) return
      if (editor.isEditable && editor.isEmpty) editor.commands.focus('end')
      if (count < FOCUS_ATTEMPTS) timer = setTimeout(() => attempt(count + 1), FOCUS_RETRY_MS)
    }
    const frame = requestAnimationFrame(() => attempt(1))
    return () => {
      cancelAnimationFrame(frame)
      clearTimeout(timer)
    }
  }, [editor, enabled])
  return null
}

/** Has the note of a draft or a meeting take the keyboard when that is meant for it. */
export function NoteOffer({ noteOf }: { noteOf: string }): null {
  const { editor } = useCurrentEditor()
  useLayoutEffect(() => {
    if (!editor) return undefined
    if (!isNewLineAhead(noteOf)) goWhereItWasLeft(noteOf, editor)
    const stopLeaving = leaveLineToFirstWords(editor)
    const withdraw = offerNote(noteOf, editor)
    return () => {
      withdraw()
      stopLeaving()
      keepCaret(noteOf, editor)
    }
  }, [editor, noteOf])
  return null
}

/** Leaves the page's keys to whoever only reads a text that takes the keyboard in no other way than by a press. */
export function PageKeys(): null {
  const { editor } = useCurrentEditor()
  useLayoutEffect(() => (editor ? watchWriter(editor) : undefined), [editor])
  return null
}

/** Reports, at once and after every change, that the editor is not empty. */
export function ContentPresenceProbe({ onContentPresent }: { onContentPresent: () => void }): null {
  const { editor } = useCurrentEditor()
  const report = useEffectEvent(onContentPresent)
  // Before the page is drawn, so that a note with content never shows as one without.
  useLayoutEffect(() => {
    if (!editor) return
    const probe = () => {
      if (!editor.isEmpty) report()
    }
    probe()
    editor.on('update', probe)
    return () => void editor.off('update', probe)
  }, [editor])
  return null
}
