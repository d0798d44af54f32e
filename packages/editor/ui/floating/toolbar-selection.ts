import { isNodeSelection, isTextSelection, posToDOMRect, type Editor } from '@tiptap/core'

/** Whether there is something selected that a toolbar could format. */
export function isToolbarSelectionValid(
  editor: Editor | null,
  selection = editor?.state.selection,
  excludedNodeTypes: readonly string[] = ['imageUpload', 'horizontalRule', 'citationRef']
): boolean {
  if (!editor || !selection || selection.empty || selection.$from.parent.type.spec.code) return false
  if (isNodeSelection(selection)) return !selection.node.type.spec.code && !excludedNodeTypes.includes(selection.node.type.name)
  return !isTextSelection(selection) || editor.state.doc.textBetween(selection.from, selection.to) !== ''
}

/** The part of the viewport that the selection covers. */
export function getSelectionRect({ state: { selection }, view }: Editor): DOMRect {
  const from = Math.min(...selection.ranges.map(({ $from }) => $from.pos))
  const to = Math.max(...selection.ranges.map(({ $to }) => $to.pos))
  const element = isNodeSelection(selection) ? view.nodeDOM(from) : null
  if (!(element instanceof Element)) return posToDOMRect(view, from, to)
  // A picture's block is as wide as the note, however small the picture.
  return (element.querySelector(':scope > .editor-image > .editor-image-container') ?? element).getBoundingClientRect()
}

/** Whether an element lies in the document or in what is drawn beside it. */
export function isInsideEditorContainer(editor: Editor | null, element: EventTarget | null): boolean {
  if (!editor || editor.isDestroyed || !(element instanceof Node)) return false
  return editor.view.dom.parentElement?.contains(element) ?? false
}
