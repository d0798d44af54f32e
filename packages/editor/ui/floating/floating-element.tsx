import { flip, offset, shift, useMergeRefs } from '@floating-ui/react'
import type { Editor } from '@tiptap/core'
import { useEffect, useEffectEvent, useRef, useState, type ComponentProps } from 'react'
import { createPortal } from 'react-dom'
import { caretBehindText } from '../../document/move-selection.ts'
import { useContextEditor } from '../use-editor-instance.ts'
import { belongingTo, hasFocusWithin } from './editor-focus.ts'
import { getSelectionRect, isInsideEditorContainer, isToolbarSelectionValid } from './toolbar-selection.ts'
import { useFloatingPopup, type FloatingPopupOptions } from './use-floating-popup.ts'

const GAP = 8

interface FloatingElementProps extends ComponentProps<'div'> {
  editor?: Editor | null
  /** When given, it decides in place of the test of the selection. */
  shouldShow?: boolean
  floatingOptions?: FloatingPopupOptions
  zIndex?: number
  onOpenChange?: (open: boolean) => void
  onRectChange?: (rect: DOMRect) => void
  getBoundingClientRect?: (editor: Editor) => DOMRect | null
  updateOnScroll?: boolean
  closeOnEscape?: boolean
}

/** Floats above the selection and follows it. It stays away while the pointer is still selecting. */
export function FloatingElement({
  editor: given,
  shouldShow,
  floatingOptions,
  zIndex = 90,
  onOpenChange,
  onRectChange,
  getBoundingClientRect = getSelectionRect,
  updateOnScroll = true,
  closeOnEscape = true,
  style,
  ref,
  ...props
}: FloatingElementProps) {
  const editor = useContextEditor(given)
  const [open, setOpen] = useState(false)
  const [rect, setRect] = useState<DOMRect | null>(null)
  const isPointerDown = useRef(false)
  const element = useRef<HTMLDivElement>(null)

  function decide(next: boolean) {
    setOpen(next)
    onOpenChange?.(next)
  }

  const popup = useFloatingPopup(open, rect, zIndex, {
    placement: 'top',
    strategy: 'fixed',
    middleware: [offset(GAP), flip(), shift({ padding: GAP })],
    dismissOptions: {
      outsidePress: ({ target }) =>
        target instanceof Element && !isInsideEditorContainer(editor, target) && !target.closest('[data-popover-child]')
    },
    onOpenChange(next, event) {
      // Escape in the document is answered below, and keeps the selection.
      if (!editor || isInsideEditorContainer(editor, event?.target ?? null)) return
      if (!next) {
        // What is typed next would replace a text that stayed selected.
        editor.view.dispatch(editor.state.tr.setSelection(caretBehindText(editor.state.selection.$to)))
        // The focused button goes with the toolbar, and its writer types on.
        if (hasFocusWithin(editor)) editor.view.focus()
      }
      decide(next)
    },
    ...floatingOptions
  })
  const mergedRef = useMergeRefs([popup.ref, ref, element])

  const close = useEffectEvent(() => {
    if (open) decide(false)
  })

  const reconsider = useEffectEvent(() => {
    if (!editor || editor.isDestroyed) return
    // Decided before anything is measured, since this runs at every key.
    if (isPointerDown.current || !(shouldShow ?? isToolbarSelectionValid(editor))) return decide(false)
    // A colleague's edit moves the selection too, while the user may be typing somewhere else.
    if (!open && !hasFocusWithin(editor)) return
    const nextRect = getBoundingClientRect(editor)
    if (!nextRect) return
    setRect(nextRect)
    onRectChange?.(nextRect)
    decide(true)
  })

  // oxlint-disable-next-line react/set-state-in-effect -- The selection can only be measured once it is drawn.
  useEffect(() => reconsider(), [editor, shouldShow])

  useEffect(() => {
    if (!editor || editor.isDestroyed) return
    const { view } = editor
    const listening = new AbortController()

    // What a press does to the selection is left to the editor, which also knows of Shift and of dragging selected text.
    const press = (event: MouseEvent) => {
      if (event.button !== 0) return
      isPointerDown.current = true
      close()
    }
    const release = () => {
      if (!isPointerDown.current) return
      isPointerDown.current = false
      reconsider()
    }
    const blur = ({ relatedTarget }: FocusEvent) => {
      const staysNear = isInsideEditorContainer(editor, relatedTarget) || element.current?.contains(relatedTarget as Node)
      if (relatedTarget && !staysNear) close()
    }
    const follow = () => reconsider()

    view.dom.addEventListener('mousedown', press, listening)
    view.dom.ownerDocument.addEventListener('mouseup', release, listening)
    // A press that became a drag is never released.
    view.dom.ownerDocument.addEventListener('dragend', release, listening)
    view.dom.addEventListener('blur', blur, listening)
    view.dom.addEventListener('focus', follow, listening)
    view.dom.addEventListener('dragstart', () => close(), listening)
    view.dom.addEventListener('dragover', () => close(), listening)
    view.dom.addEventListener('keydown', ({ key }) => closeOnEscape && key === 'Escape' && close(), listening)
    editor.on('selectionUpdate', follow)
    return () => {
      listening.abort()
      editor.off('selectionUpdate', follow)
    }
  }, [editor, closeOnEscape])

  useEffect(() => {
    if (!open) return
    const listening = new AbortController()
    window.addEventListener('resize', () => reconsider(), listening)
    if (updateOnScroll) document.addEventListener('scroll', () => reconsider(), { capture: true, signal: listening.signal })
    // An editor that is hidden loses its size, and takes its toolbar along.
    const hiding = new ResizeObserver(([entry]) => entry?.contentRect.width === 0 && close())
    if (editor && !editor.isDestroyed) hiding.observe(editor.view.dom)
    return () => {
      listening.abort()
      hiding.disconnect()
    }
  }, [editor, open, updateOnScroll])

  if (!editor || !open || !popup.isMounted) return null
  const ownStyle = style && Object.keys(style).length > 0 ? style : popup.style
  // In the body no panel cuts it off. A modal dialog turns the pointer off there, so it is turned on again.
  return createPortal(
    <div ref={mergedRef} style={{ ...ownStyle, pointerEvents: 'auto' }} {...belongingTo(editor)} {...popup.getFloatingProps(props)} />,
    document.body
  )
}
