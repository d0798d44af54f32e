/*
 * Derives what a block menu shows from the current selection: flags for its groups of actions, and
 * a label naming the selected node. Both functions accept a missing editor and can be called on
 * their own. The hook merges their results inside a state selector, so a component using it
 * follows the editor's state.
 */
import type { Editor } from '@tiptap/core'
import { CellSelection } from '@tiptap/pm/tables'
import { useEditorState } from '@tiptap/react'
import { translate } from '#packages/i18n/index.ts'
import { getInnermostSelectedNode, getSelectedBlockNode, isImageSelected } from '../../document/read-selection.ts'
import { canApplyHighlight } from '../colors/color-highlight.tsx'
import { canColorText } from '../colors/color-text.tsx'
import { defaultTurnIntoTypes } from '../turn-into/block-types.tsx'
import { PRESERVED_MARKS, resetFormattingAction } from './reset-formatting.tsx'

/** Which groups a block's menu has at the selection. */
export function getBlockActionAvailability(editor: Editor | null) {
  const hasColorActions = canColorText(editor) || canApplyHighlight(editor)
  const hasTransformActions = defaultTurnIntoTypes.includes(getSelectedBlockNode(editor)?.node.type.name ?? '')
  // Passing the preserved marks here means that a selection carrying nothing but a comment thread
  // does not count as formatted.
  const hasResetFormatting = editor !== null && resetFormattingAction(PRESERVED_MARKS).canRun(editor)
  const hasAnyActionGroups = hasColorActions || hasTransformActions || hasResetFormatting
  // The image flag stands apart from the summary flag: an image alone does not make
  // hasAnyActionGroups true.
  return { hasAnyActionGroups, hasColorActions, hasTransformActions, hasResetFormatting, hasImage: isImageSelected(editor) }
}

const NODE_TYPE_LABELS: Record<string, string> = {
  paragraph: translate('pkg-editor:collabUtils.nodeType.paragraph', 'text'),
  codeBlock: translate('pkg-editor:collabUtils.nodeType.codeBlock', 'Codeblock'),
  htmlBlock: translate('pkg-editor:collabUtils.nodeType.htmlBlock', 'HTML')
}

export function getSelectedNodeTypeLabel(editor: Editor | null): string {
  if (!editor) return translate('pkg-editor:collabUtils.nodeFallback', 'Node')
  // A selected table is a selection of all its cells.
  const name = editor.state.selection instanceof CellSelection ? 'table' : getInnermostSelectedNode(editor).type.name
  // A type without an entry shows its schema name in lower case, so bulletList reads as
  // bulletlist.
  return NODE_TYPE_LABELS[name] ?? name.toLowerCase()
}

/** What a block's menu says and offers at the selection. */
export const useBlockOptions = (editor: Editor) =>
  useEditorState({ editor, selector: () => ({ ...getBlockActionAvailability(editor), label: getSelectedNodeTypeLabel(editor) }) })
